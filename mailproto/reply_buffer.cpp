/*
 * Gives the network block its memory to receive into, and gathers whole lines however the pieces
 * are cut.
 */
#include "mailproto/reply_buffer.h"

namespace lark {

ReplyBuffer::ReplyBuffer(int32_t capacity)
    : CsDataBlock(Kind::kReply), buffer_(static_cast<size_t>(capacity) + 1) {
  SetSendBuffer(buffer_.data(), capacity);
}

bool ReplyBuffer::TakeLine(std::string_view& bytes, std::string& line) {
  // A bare line feed doesn't end a line: "a\nb\r\n" is taken as one.
  for (size_t from = 0;;) {
    const size_t lineFeed = bytes.find('\n', from);
    const size_t taken = lineFeed == bytes.npos ? bytes.size() : lineFeed + 1;
    line += bytes.substr(from, taken - from);
    if (lineFeed == bytes.npos || line.ends_with("\r\n")) {
      bytes.remove_prefix(taken);
      return lineFeed != bytes.npos;
    }
    from = taken;
  }
}

}  // namespace lark
