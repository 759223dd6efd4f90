#include "convert/core/line_tools.h"

#include <algorithm>

#include "convert/core/str255.h"

namespace lark {
namespace {

bool SkipByte(ByteStream& stream, uint8_t byte) {
  if (stream.AtEnd() || stream.PeekByte() != byte) return false;
  stream.Consume(1);
  return true;
}

constexpr std::string_view kDashes = "--";

bool IsDelimiter(std::string_view behindDashes, std::string_view boundary) {
  if (!behindDashes.starts_with(boundary)) return false;
  std::string_view rest = behindDashes.substr(boundary.size());
  if (rest.starts_with("--")) return !rest.starts_with("---");
  return rest.empty() || std::string_view(" \t\r\n").find(rest[0]) != std::string_view::npos;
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

BoundaryLine FindBoundaryLine(FileStream& stream, std::span<const std::string> boundaries) {
  constexpr size_t kBehindBoundary = 3;  // bytes that tell whether it is one
  size_t longest = 0;
  for (const std::string& boundary : boundaries) longest = std::max(longest, boundary.size());
  std::string line;

  // The line end before the delimiter belongs to it, and may have been read already.
  SkipLineEnd(stream);
  stream.StepBack(2);
  while (auto position = stream.FindBytes("\r\n--")) {
    stream.StepBack(std::ssize(kDashes));
    line.resize(kDashes.size() + longest + kBehindBoundary);
    line.resize(stream.Read(line.data(), line.size()));
    size_t level = LevelOfBoundaryLine(line, boundaries);
    size_t used = kDashes.size() + (level > 0 ? boundaries[level - 1].size() : 0);
    stream.StepBack(static_cast<int64_t>(line.size() - used));
    if (level == 0) continue;
    bool morePartsFollow = !ConsumeDoubleDash(stream);
    SkipBlanks(stream);
    return {*position, level, morePartsFollow};
  }
  return {.position = stream.Tell()};
}

size_t LevelOfBoundaryLine(std::string_view line, std::span<const std::string> boundaries) {
  if (!line.starts_with(kDashes)) return 0;
  line.remove_prefix(kDashes.size());
  size_t level = boundaries.size();
  while (level > 0 && !IsDelimiter(line, boundaries[level - 1])) --level;
  return level;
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
