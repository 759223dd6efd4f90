/*
 * Rewrites line ends and leading dots and adds prefixes, block by block. input_ remembers what was
 * read last, and atLineStart_ whether the output stands at a new line. Both last from one block to
 * the next, so a CR LF that is split between blocks still makes one line end.
 */
#include "convert/core/crlf_converter.h"

#include <utility>

#include "convert/core/find_byte.h"

namespace lark {
namespace {

// In the order of the LineEnd values, which serve as the index.
constexpr std::string_view kLineEnds[] = {"\r", "\n", "\r\n"};

constexpr auto IsLineEnd = [](auto c) { return (c == '\r') | (c == '\n'); };

}  // namespace

CRLFConverter::CRLFConverter(std::unique_ptr<ByteStream> source, LineEnd lineEnd, DotHandling dots,
                             std::string linePrefix)
    : ByteFilter(std::move(source)), lineEnd_(lineEnd), dots_(dots), linePrefix_(std::move(linePrefix)) {}

void CRLFConverter::Reset() {
  input_ = LineState::kLineStart;
  atLineStart_ = true;
  ByteFilter::Reset();
}

bool CRLFConverter::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock();
  if (in.empty()) return false;
  out.Room(in.size());
  while (!in.empty()) {
    char next = in.front();
    size_t used = 1;
    if (next == '\n' && input_ == LineState::kCr) {
      input_ = LineState::kLineStart;  // the CR has ended the line already
    } else {
      // The prefix waits for the line's first byte, be it a line end. Clearing atLineStart_ also
      // keeps a dot behind the prefix from being doubled.
      if (atLineStart_ && lineEnd_ != LineEnd::kLf && !linePrefix_.empty()) {
        out.Append(linePrefix_);
        atLineStart_ = false;
      }
      if (IsLineEnd(next)) {
        WriteLineEnd(out);
        // After a lone LF the input doesn't count as a line start, so dots there aren't removed.
        input_ = next == '\r' ? LineState::kCr : LineState::kInLine;
      } else {
        used = WriteText(out, in);
      }
    }
    in.remove_prefix(used);
  }
  return true;
}

void CRLFConverter::WriteLineEnd(OutputBlock& out) {
  out.Append(kLineEnds[static_cast<size_t>(lineEnd_)]);
  atLineStart_ = true;
}

size_t CRLFConverter::WriteText(OutputBlock& out, std::string_view in) {
  bool dot = in.front() == '.';
  if (dot && dots_ == DotHandling::kAdd && lineEnd_ == LineEnd::kCrLf && atLineStart_) out.Put('.');
  if (dot && input_ == LineState::kLineStart) {
    out.Put('.');
    input_ = LineState::kFirstDot;
    atLineStart_ = false;
    return 1;
  }
  // Of "...b" at a line start the first dot is already written, the second is dropped here, and
  // the third goes out with the run ".b".
  bool drop = dot && dots_ == DotHandling::kRemove && input_ == LineState::kFirstDot;
  input_ = LineState::kInLine;
  if (drop) return 1;

  atLineStart_ = false;
  // The first byte isn't a line end here, so the length is at least 1 and Convert moves on.
  const size_t length = FindByte(in, IsLineEnd);
  out.Append(in.substr(0, length));
  return length;
}

}  // namespace lark
