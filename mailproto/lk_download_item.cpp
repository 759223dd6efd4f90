/*
 * Writes and reads one request record, byte by byte for the mark so that the layout doesn't depend
 * on the machine's byte order.
 */
#include "mailproto/lk_download_item.h"

#include <istream>
#include <ostream>

namespace lark {

std::ostream& WriteDownloadItem(std::ostream& stream, const LkDownloadItem& item) {
  stream.put(static_cast<char>(item.done & 0xFF)).put(static_cast<char>(item.done >> 8));
  return stream.good() ? WriteBaseString(stream, item.id) : stream;
}

std::istream& ReadDownloadItem(std::istream& stream, LkDownloadItem& item) {
  char mark[2];
  if (!stream.read(mark, sizeof(mark))) return stream;
  // Without the inner casts a byte from 0x80 up could turn negative and spoil the other half.
  item.done = static_cast<uint16_t>(static_cast<uint8_t>(mark[0]) | static_cast<uint8_t>(mark[1]) << 8);
  return ReadBaseString(stream, item.id);
}

}  // namespace lark
