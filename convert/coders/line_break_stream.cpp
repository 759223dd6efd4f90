#include "convert/coders/line_break_stream.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "convert/core/line_tools.h"
#include "convert/core/str255.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 2048;
constexpr size_t kLongestOverhang = 2;  // the second byte of a pair, and the line end

// Up to the next line end or byte that may begin a pair.
char* CopySingleBytes(ByteStream& source, char* to, const char* limit) {
  char* const start = to;
  for (uint8_t byte : source.PeekBlock().substr(0, static_cast<size_t>(limit - to))) {
    if (byte == '\r' || IsShiftJisLead(byte)) break;
    *to++ = static_cast<char>(byte);
  }
  source.Consume(static_cast<size_t>(to - start));
  return to;
}

// The next line, up to its end or the limit. Only a pair may pass that.
char* CopyLine(ByteStream& source, char* to, const char* limit) {
  while (to < limit && !source.AtEnd()) {
    to = CopySingleBytes(source, to, limit);
    if (to == limit || source.AtEnd()) break;
    const uint8_t byte = source.GetByte();
    *to++ = static_cast<char>(byte);
    if (byte == '\r') break;
    if (!source.AtEnd() && IsShiftJisPair(byte, source.PeekByte())) {
      *to++ = static_cast<char>(source.GetByte());
    }
  }
  return to;
}

// Whether a line ends in the middle of a link such as "https://example.org", or just behind it.
bool EndsInLink(std::string_view line) {
  auto isOutside = [](uint8_t byte) { return byte == ' ' || byte >= 0x80; };
  const std::string_view word(std::find_if(line.rbegin(), line.rend(), isOutside).base(), line.end());
  return word.find("http") != word.npos || word.find("://") != word.npos;
}

// Split, a link would lead nowhere.
void CopyRestOfLink(ByteStream& source, OutputBlock& out) {
  while (!source.AtEnd() && source.PeekByte() > ' ' && source.PeekByte() < 0x80) out.Put(source.GetByte());
  const int64_t end = source.Tell();
  SkipBlanks(source);
  SkipLineEnd(source);
  if (source.Tell() > end) out.Put('\r');
}

}  // namespace

LineBreakStream::LineBreakStream(std::unique_ptr<ByteStream> source, int16_t lineLength)
    : ByteFilter(std::move(source)), lineLength_(static_cast<size_t>(std::max<int16_t>(lineLength, 2))) {}

bool LineBreakStream::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize && !Source().AtEnd()) BreakLine(out);
  return !out.IsEmpty();
}

void LineBreakStream::BreakLine(OutputBlock& out) {
  ByteStream& source = Source();
  char* const line = out.Room(lineLength_ + kLongestOverhang);
  char* to = CopyLine(source, line, line + lineLength_);
  const std::string_view text(line, static_cast<size_t>(to - line));
  if (text.ends_with('\r') || source.AtEnd()) return out.Advance(to);

  // The line is full. It may just end here by itself.
  if (source.PeekByte() == '\r') {
    *to++ = static_cast<char>(source.GetByte());
    return out.Advance(to);
  }
  const size_t earliest = 2 * lineLength_ / 3;
  const size_t lastBlank = text.rfind(' ');
  if (EndsInLink(text)) {
    const bool followsText = text.find_first_not_of(' ') < lastBlank && lastBlank != text.npos;
    if (followsText) line[lastBlank] = '\r';
    out.Advance(to);
    return CopyRestOfLink(source, out);
  }
  if (lastBlank != text.npos && lastBlank >= earliest) {
    line[lastBlank] = '\r';
  } else {
    *to++ = '\r';
  }
  out.Advance(to);
}

}  // namespace lark
