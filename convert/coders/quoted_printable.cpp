#include "convert/coders/quoted_printable.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "convert/core/line_tools.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 4096;
constexpr size_t kLongestBlanks = 1000;  // lines of mail are no longer

// Places for a line break are remembered only within a stretch of this much output.
constexpr int kStretch = 240;
constexpr int kLongestLine = 75;
constexpr int kLongestStep = 6;  // "=0D=0A"

constexpr std::string_view kHexDigits = "0123456789ABCDEF";

char* PutEscape(char* to, uint8_t byte) {
  *to++ = '=';
  *to++ = kHexDigits[byte >> 4];
  *to++ = kHexDigits[byte & 15];
  return to;
}

// How a byte is written, unless a line ends at it.
struct Code {
  std::array<char, 3> text;
  uint8_t size;
  bool mayEndLine;  // signs and blanks may; words are kept whole
};
using Codes = std::array<Code, 256>;

constexpr Codes MakeCodes(QuotedPrintable form) {
  const bool isWord = form == QuotedPrintable::kWord;
  // Readers of addresses look for signs before they decode the words of a name.
  const std::string_view codedSigns = isWord ? "=,?_\"()<>[]@:;\\" : "=";
  Codes codes{};
  for (int i = 0; i < 256; ++i) {
    const auto byte = static_cast<uint8_t>(i);
    const auto letter = static_cast<char>(i);
    Code& code = codes[byte];
    code = {{'=', kHexDigits[byte >> 4], kHexDigits[byte & 15]}, 3, false};
    if (byte == ' ' || byte == '\t') {
      code = {{isWord ? '_' : letter}, 1, !isWord};
    } else if (byte > ' ' && byte <= '~' && codedSigns.find(letter) == std::string_view::npos) {
      bool isInWords =
          (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
      code = {{letter}, 1, !isInWords};
    }
  }
  return codes;
}

constexpr Codes kBodyCodes = MakeCodes(QuotedPrintable::kBody);
constexpr Codes kWordCodes = MakeCodes(QuotedPrintable::kWord);

constexpr uint8_t kNoDigit = 0xFF;
constexpr std::array<uint8_t, 256> kHexValues = [] {
  std::array<uint8_t, 256> values;
  values.fill(kNoDigit);
  for (uint8_t value = 0; value < 16; ++value) {
    uint8_t digit = kHexDigits[value];
    values[digit] = value;
    if (value > 9) values[digit + 'a' - 'A'] = value;
  }
  return values;
}();

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t'; }
constexpr bool IsHexDigit(uint8_t byte) { return kHexValues[byte] != kNoDigit; }

constexpr char FromHex(uint8_t high, uint8_t low) {
  return static_cast<char>(kHexValues[high] << 4 | kHexValues[low]);
}

std::string WordBreak(std::string_view charsetName) { return "?=\r =?" + std::string(charsetName) + "?Q?"; }

}  // namespace

QPEncoder::QPEncoder(std::unique_ptr<ByteStream> source)
    : QPEncoder(std::move(source), QuotedPrintable::kBody, "=\r") {}

std::unique_ptr<QPEncoder> QPEncoder::QPEncoderForWord(std::unique_ptr<ByteStream> source,
                                                       std::string_view charsetName) {
  return std::unique_ptr<QPEncoder>(
      new QPEncoder(std::move(source), QuotedPrintable::kWord, WordBreak(charsetName)));
}

// A word has at most 75 characters with its opening and end. The break holds these and a fold of two more.
// One character is kept free, because an escape may take a line beyond its limit by that much.
QPEncoder::QPEncoder(std::unique_ptr<ByteStream> source, QuotedPrintable form, std::string lineBreak)
    : ByteFilter(std::move(source)),
      form_(form),
      lineBreak_(std::move(lineBreak)),
      longestLine_(form == QuotedPrintable::kWord ? kLongestLine + 1 - static_cast<int>(lineBreak_.size())
                                                  : kLongestLine) {}

void QPEncoder::Reset() {
  input_.clear();
  next_ = 0;
  column_ = 0;
  ByteFilter::Reset();
}

bool QPEncoder::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize && ReadAhead()) EncodeStretch(out);
  return !out.IsEmpty();
}

// Has the input of a whole stretch at hand, the byte behind it included, or all that is left.
bool QPEncoder::ReadAhead() {
  constexpr size_t kMostInput = kStretch + 2;
  if (input_.size() - next_ >= kMostInput) return true;
  input_.erase(0, std::exchange(next_, 0));
  size_t held = input_.size();
  input_.resize(held + kBlockSize);
  input_.resize(held + Source().Read(input_.data() + held, kBlockSize));
  return !input_.empty();
}

void QPEncoder::EncodeStretch(OutputBlock& out) {
  const Codes& codes = form_ == QuotedPrintable::kWord ? kWordCodes : kBodyCodes;
  const char* from = input_.data() + next_;
  const char* const inputEnd = input_.data() + input_.size();
  char* to = out.Room(kStretch + kLongestStep + lineBreak_.size());
  char* const end = to + kStretch;
  char* breakAt = nullptr;  // behind the last sign or blank of the line
  while (to < end && from < inputEnd) {
    char* const before = to;
    const int columnBefore = column_;
    const auto byte = static_cast<uint8_t>(*from);
    const bool endsLine = from + 1 == inputEnd || from[1] == '\r';
    if (byte == '\r' || (endsLine && (byte == ' ' || byte == '\t'))) {
      to = EncodeLineEnd(from, to);
      if (column_ == 0) breakAt = nullptr;
    } else {
      const Code& code = codes[byte];
      std::memcpy(to, code.text.data(), code.text.size());
      to += code.size;
      column_ += code.size;
      breakAt = code.mayEndLine ? to : breakAt;
      ++from;
    }
    if (column_ < longestLine_ || (column_ == longestLine_ && from == inputEnd)) continue;

    // The last byte goes to the next line when its code is too long for this one.
    const bool fits = column_ == longestLine_ || columnBefore == 0;
    char* const lineEnd = fits ? to : before;
    to = BreakLine(breakAt ? std::min(breakAt, lineEnd) : lineEnd, to);
    breakAt = nullptr;
  }
  next_ = static_cast<size_t>(from - input_.data());
  out.Advance(to);
}

char* QPEncoder::BreakLine(char* at, char* to) {
  std::memmove(at + lineBreak_.size(), at, static_cast<size_t>(to - at));
  std::memcpy(at, lineBreak_.data(), lineBreak_.size());
  column_ = static_cast<int>(to - at);
  return to + lineBreak_.size();
}

// A line end, or a blank at the end of a line: that is escaped, because transports strip it.
char* QPEncoder::EncodeLineEnd(const char*& from, char* to) {
  char* const start = to;
  if (*from != '\r') {
    to = PutEscape(to, *from++);
  } else if (form_ == QuotedPrintable::kWord) {
    to = PutEscape(PutEscape(to, '\r'), '\n');
    ++from;
  }
  column_ += static_cast<int>(to - start);
  if (form_ == QuotedPrintable::kBody && from < input_.data() + input_.size()) {
    *to++ = *from++;
    column_ = 0;
  }
  return to;
}

bool QPDecoder::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize) {
    std::string_view in = Source().PeekBlock().substr(0, kBlockSize);
    if (in.empty()) return false;
    size_t used = DecodeBlock(in, out);
    Source().Consume(used);
    if (used < in.size()) DecodeEscape(out);
  }
  return true;
}

// Stops at an escape that may go on in the next block of the source, or that blanks follow.
size_t QPDecoder::DecodeBlock(std::string_view in, OutputBlock& out) const {
  char* to = out.Room(in.size());
  size_t at = 0;
  while (at < in.size()) {
    if (in[at] != '=') {
      size_t end = std::min(in.find('=', at), in.size());
      char* const plain = to;
      to = std::copy(in.begin() + at, in.begin() + end, to);
      if (form_ == QuotedPrintable::kWord) std::replace(plain, to, '_', ' ');
      at = end;
    } else if (at + 2 >= in.size() || IsBlank(in[at + 1])) {
      break;
    } else if (in[at + 1] == '\r') {
      at += in[at + 2] == '\n' ? 3 : 2;
    } else if (IsHexDigit(in[at + 1]) && IsHexDigit(in[at + 2])) {
      *to++ = FromHex(in[at + 1], in[at + 2]);
      at += 3;
    } else {
      *to++ = in[at++];  // many mailers forget to escape the sign itself
    }
  }
  out.Advance(to);
  return at;
}

void QPDecoder::DecodeEscape(OutputBlock& out) {
  ByteStream& source = Source();
  source.Consume(1);
  // On their way some lines get blanks at their end.
  std::string unread;
  while (IsBlank(static_cast<char>(source.PeekByte())) && unread.size() < kLongestBlanks) {
    unread.push_back(static_cast<char>(source.GetByte()));
    if (source.AtEnd()) return;
  }
  if (SkipLineEnd(source)) return;
  if (unread.empty() && IsHexDigit(source.PeekByte())) {
    const uint8_t high = source.GetByte();
    if (!source.AtEnd() && IsHexDigit(source.PeekByte())) return out.Put(FromHex(high, source.GetByte()));
    unread.push_back(static_cast<char>(high));
  }
  out.Put('=');
  out.Append(unread);
}

}  // namespace lark
