#include "convert/core/line_tools.h"

#include <string>

#include "convert/core/str255.h"

namespace lark {
namespace {

bool SkipByte(ByteStream& stream, uint8_t byte) {
  if (stream.AtEnd() || stream.PeekByte() != byte) return false;
  stream.Consume(1);
  return true;
}

bool EndsBoundary(ByteStream& stream) {
  return stream.AtEnd() ||
         std::string_view(" \t\r\n").find(static_cast<char>(stream.PeekByte())) != std::string_view::npos;
}

Str255 DelimiterLine(std::string_view before, std::string_view boundary, std::string_view after) {
  return Str255(std::string(before).append("--").append(boundary).append(after).append("\r\n"));
}

}  // namespace

void SkipPastBlankLine(ByteStream& stream) {
  enum { kInLine, kCr, kLineEnd, kLineEndAndCr } state = kInLine;
  while (!stream.AtEnd()) {
    uint8_t next = stream.PeekByte();
    if (state == kLineEndAndCr && next != '\n') return;
    stream.Consume(1);
    if (next == '\r') {
      state = state == kInLine ? kCr : kLineEndAndCr;
    } else if (next != '\n') {
      state = kInLine;
    } else if (state == kLineEnd || state == kLineEndAndCr) {
      return;
    } else {
      state = kLineEnd;
    }
  }
}

bool SkipLineEnd(ByteStream& stream) {
  bool cr = SkipByte(stream, '\r');
  bool lf = SkipByte(stream, '\n');
  return cr || lf;
}

void SkipBlanks(ByteStream& stream) {
  while (SkipByte(stream, ' ') || SkipByte(stream, '\t')) {
  }
}

void SkipRestOfLine(ByteStream& stream) {
  while (!stream.AtEnd() && stream.PeekByte() != '\r' && stream.PeekByte() != '\n') stream.Consume(1);
  SkipLineEnd(stream);
}

bool ConsumeDoubleDash(ByteStream& stream) { return SkipByte(stream, '-') && SkipByte(stream, '-'); }

std::optional<BoundaryLine> FindBoundaryLine(FileStream& stream, std::string_view boundary) {
  // The line end before the delimiter belongs to it, and may have been read already.
  SkipLineEnd(stream);
  stream.StepBack(2);
  std::string pattern = std::string("\r\n--").append(boundary);
  while (auto position = stream.FindBytes(pattern)) {
    bool morePartsFollow = EndsBoundary(stream);
    if (!morePartsFollow && !ConsumeDoubleDash(stream)) continue;
    SkipBlanks(stream);
    return BoundaryLine{*position, morePartsFollow};
  }
  return std::nullopt;
}

void WriteBoundaryLine(VELLO_File& file, std::string_view boundary) {
  Str255 line = DelimiterLine("", boundary, "");
  file.Write("\r\n");
  file.Write(line.View());
}

void WriteFirstBoundaryLine(VELLO_File& file, std::string_view boundary) {
  file.Write(DelimiterLine("", boundary, "").View());
}

void WriteClosingBoundary(VELLO_File& file, std::string_view boundary) {
  file.Write(DelimiterLine("\r\n", boundary, "--").View());
}

}  // namespace lark
