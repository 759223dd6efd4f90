#pragma once

#include <cstdint>
#include <iosfwd>
#include <utility>

#include "foundation/zn_string.h"

namespace lark {

// A message on the server that is to be fetched or deleted, as the request files "DOWNLOAD.DAT" and
// "TODELETE.DAT" list it.
struct LkDownloadItem {
  LkDownloadItem() = default;
  explicit LkDownloadItem(ZNString identifier) : id(std::move(identifier)) {}

  ZNString id;        // the server's identifier
  uint16_t done = 0;  // 1 once it was handled
};

// A record: the mark with its low byte first, then the identifier behind a 4-byte big-endian length. A record
// that ends early leaves a failed stream.
std::ostream& WriteDownloadItem(std::ostream& stream, const LkDownloadItem& item);
std::istream& ReadDownloadItem(std::istream& stream, LkDownloadItem& item);

}  // namespace lark
