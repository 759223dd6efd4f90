#include "convert/coders/uuencode.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "convert/core/errors.h"
#include "convert/core/line_tools.h"

namespace lark {
namespace {

constexpr size_t kLineBytes = 45;
constexpr size_t kLinesPerBlock = 90;
constexpr size_t kBlockSize = 4096;
constexpr size_t kLongestBeginLine = 64;
// A length character and what the highest length (63) takes.
constexpr size_t kLongestDataLine = 1 + 63 / 3 * 4;

constexpr std::string_view kBegin = "begin ";
constexpr std::string_view kBeginWithMode = "begin 644 ";
constexpr std::string_view kEnd = "end";
constexpr std::string_view kEndLines = "`\rend\r";

constexpr char Character(uint32_t value) { return static_cast<char>(value == 0 ? '`' : ' ' + value); }
constexpr uint32_t Value(char character) { return (static_cast<uint8_t>(character) - ' ') & 63; }

char* EncodeGroup(uint32_t group, char* to) {
  *to++ = Character(group >> 18);
  *to++ = Character(group >> 12 & 63);
  *to++ = Character(group >> 6 & 63);
  *to++ = Character(group & 63);
  return to;
}

void EncodeLine(std::string_view bytes, OutputBlock& out) {
  char* to = out.Room(2 + kLineBytes / 3 * 4);
  *to++ = Character(static_cast<uint32_t>(bytes.size()));
  const uint8_t* from = reinterpret_cast<const uint8_t*>(bytes.data());
  size_t whole = bytes.size() / 3 * 3;
  for (size_t i = 0; i < whole; i += 3) {
    to = EncodeGroup(uint32_t{from[i]} << 16 | uint32_t{from[i + 1]} << 8 | from[i + 2], to);
  }
  if (whole < bytes.size()) {
    uint32_t second = whole + 1 < bytes.size() ? from[whole + 1] : 0;
    to = EncodeGroup(uint32_t{from[whole]} << 16 | second << 8, to);
  }
  *to++ = '\r';
  out.Advance(to);
}

// `line` begins with the first data character. Characters that it lacks count as blanks.
void DecodeLine(std::string_view line, size_t count, OutputBlock& out) {
  char padded[kLongestDataLine];
  size_t needed = (count + 2) / 3 * 4;
  if (line.size() < needed) {
    std::fill(std::copy(line.begin(), line.end(), padded), padded + needed, ' ');
    line = {padded, needed};
  }
  char* const start = out.Room(needed);
  char* to = start;
  for (size_t i = 0; i < needed; i += 4) {
    uint32_t group =
        Value(line[i]) << 18 | Value(line[i + 1]) << 12 | Value(line[i + 2]) << 6 | Value(line[i + 3]);
    *to++ = static_cast<char>(group >> 16);
    *to++ = static_cast<char>(group >> 8);
    *to++ = static_cast<char>(group);
  }
  out.Advance(start + count);
}

// Three or four octal digits and a blank. Stops at the first byte that doesn't fit.
bool TakeMode(ByteStream& text) {
  int digits = 0;
  while (!text.AtEnd() && text.PeekByte() >= '0' && text.PeekByte() <= '7') {
    text.Consume(1);
    ++digits;
  }
  return (digits == 3 || digits == 4) && !text.AtEnd() && text.PeekByte() == ' ';
}

// "begin " and the mode. What doesn't fit may be taken in part.
bool TakeBegin(ByteStream& text) {
  for (char letter : kBegin) {
    if (text.PeekByte() != static_cast<uint8_t>(letter)) return false;
    text.Consume(1);
  }
  return TakeMode(text);
}

}  // namespace

UUEncoder::UUEncoder(std::unique_ptr<ByteStream> source, const Str255& name)
    : ByteFilter(std::move(source)), beginLine_(std::string(kBeginWithMode) + name.Text() + '\r') {
  if (beginLine_.size() > kLongestBeginLine) ThrowMacError(kMacFailure);
  std::replace_if(
      beginLine_.begin(), beginLine_.end() - 1, [](uint8_t byte) { return byte < ' ' || byte == 0x7F; }, '_');
}

void UUEncoder::Reset() {
  begun_ = false;
  ByteFilter::Reset();
}

bool UUEncoder::Convert(OutputBlock& out) {
  if (!begun_) out.Append(beginLine_);
  begun_ = true;

  char input[kLineBytes * kLinesPerBlock];
  std::string_view bytes(input, Source().Read(input, sizeof input));
  const bool more = bytes.size() == sizeof input;
  for (; !bytes.empty(); bytes.remove_prefix(std::min(bytes.size(), kLineBytes))) {
    EncodeLine(bytes.substr(0, kLineBytes), out);
  }
  if (!more) out.Append(kEndLines);
  return more;
}

UUDecoder::UUDecoder(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) { ReadBeginLine(); }

void UUDecoder::Reset() {
  ByteFilter::Reset();
  ReadBeginLine();
}

void UUDecoder::ReadBeginLine() {
  name_.Clear();
  while (!TakeBegin(Source())) SkipRestOfLine(Source());
  Source().Consume(1);  // the blank behind the mode
  while (Source().PeekByte() != '\r') name_.AppendChar(Source().GetByte());
  Source().Consume(1);
}

// The next line without its CR; the LF that may follow begins the line after it. False when the source ends
// before the CR.
bool UUDecoder::TakeLine(std::string_view& line) {
  std::string_view in = Source().PeekBlock();
  size_t length = in.find('\r');
  if (length != std::string_view::npos) {
    line = in.substr(0, length);
    Source().Consume(length + 1);
    return true;
  }
  // The source gives the line in pieces. Nothing behind the longest data line matters.
  gathered_.clear();
  while (length == std::string_view::npos) {
    in = Source().PeekBlock();
    if (in.empty()) return false;
    length = in.find('\r');
    const bool isNeeded = gathered_.size() <= kLongestDataLine;
    gathered_ += in.substr(0, isNeeded ? std::min(length, kLongestDataLine + 1) : 0);
    Source().Consume(length == std::string_view::npos ? in.size() : length + 1);
  }
  line = gathered_;
  return true;
}

bool UUDecoder::Convert(OutputBlock& out) {
  std::string_view line;
  while (out.Size() < kBlockSize) {
    if (!TakeLine(line)) return false;
    if (line.starts_with('\n')) line.remove_prefix(1);
    if (line.empty()) continue;
    size_t count = Value(line.front());
    // A line of length 0 stands before the "end". It is a blank, which transports may strip.
    if (count == 0 || line.starts_with(kEnd)) return false;
    DecodeLine(line.substr(1), count, out);
  }
  return true;
}

namespace {

// The next place where a line begins with the pattern; the stream is then behind it. `start` begins a line.
std::optional<int64_t> FindAtLineStart(FileStream& text, int64_t start, std::string_view pattern) {
  while (auto position = text.FindBytes(pattern)) {
    if (position == start) return position;
    auto length = static_cast<int64_t>(pattern.size());
    text.StepBack(length + 1);
    uint8_t before = text.GetByte();
    text.Skip(length);
    if (before == '\r' || before == '\n') return position;
  }
  return std::nullopt;
}

bool IsAtWordEnd(ByteStream& text) {
  return text.AtEnd() || std::string_view(" \t\r\n").find(text.PeekByte()) != std::string_view::npos;
}

}  // namespace

std::optional<EncodedBlock> FindUUEncodeBegin(FileStream& text) {
  const int64_t start = text.Tell();
  std::optional<int64_t> begin, end;
  do {
    begin = FindAtLineStart(text, start, kBegin);
    if (!begin) return std::nullopt;
  } while (!TakeMode(text));
  SkipRestOfLine(text);

  const int64_t dataStart = text.Tell();
  do {
    end = FindAtLineStart(text, dataStart, kEnd);
    if (!end) return std::nullopt;
  } while (!IsAtWordEnd(text));
  SkipBlanks(text);
  while (SkipLineEnd(text)) {
  }
  return EncodedBlock{*begin, *end + std::ssize(kEnd)};
}

}  // namespace lark
