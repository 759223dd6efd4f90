/*
 * Converts bytes to Base64 text and back as filters over another stream. The encoder reads a block
 * of whole lines at a time and leaves the short last line, padding and end character for the end
 * of the source. The decoder skips characters outside its alphabet, line ends and padding among
 * them, and carries an unfinished group from one block to the next in held_ and bits_.
 */
#include "convert/coders/base64.h"

#include <utility>

namespace lark {
namespace {

constexpr size_t kLineBytes = 57;  // 76 characters
constexpr size_t kLinesPerBlock = 64;
constexpr size_t kBlockSize = 4096;
constexpr uint8_t kForeign = 0xFF;  // no value: the other bits of a value are never set

}  // namespace

Base64Encoder::Base64Encoder(std::unique_ptr<ByteStream> source, const Base64Style& style)
    : ByteFilter(std::move(source)), style_(style) {}

bool Base64Encoder::Convert(OutputBlock& out) {
  // A multiple of 57 bytes, so a full block leaves no partial line and no padding in the middle of
  // the text.
  char input[kLineBytes * kLinesPerBlock];
  std::string_view bytes(input, Source().Read(input, sizeof input));
  for (; bytes.size() >= kLineBytes; bytes.remove_prefix(kLineBytes)) {
    EncodeLine(bytes.substr(0, kLineBytes), out);
    if (style_.lineEnds) out.Put('\r');
  }
  // The rest of a block is empty unless the source has ended.
  if (bytes.empty() && !Source().AtEnd()) return true;

  if (!bytes.empty()) {
    EncodeLine(bytes, out);
    // The end character stands in the same line; without one an empty line ends the text.
    if (style_.lineEnds && !style_.endChar) out.Put('\r');
  }
  if (style_.endChar) out.Put(style_.endChar);
  if (style_.lineEnds) out.Put('\r');
  return false;
}

void Base64Encoder::EncodeLine(std::string_view bytes, OutputBlock& out) const {
  const char* const alphabet = style_.alphabet.data();
  // Room for the full groups and one partial group: 57 bytes ask for 80 characters and use 76.
  char* to = out.Room(bytes.size() / 3 * 4 + 4);
  const char* from = bytes.data();
  const char* const lastGroup = from + bytes.size() / 3 * 3;
  for (; from < lastGroup; from += 3, to += 4) {
    uint32_t group = uint32_t{static_cast<uint8_t>(from[0])} << 16 |
                     uint32_t{static_cast<uint8_t>(from[1])} << 8 | static_cast<uint8_t>(from[2]);
    to[0] = alphabet[group >> 18];
    to[1] = alphabet[group >> 12 & 63];
    to[2] = alphabet[group >> 6 & 63];
    to[3] = alphabet[group & 63];
  }
  size_t rest = bytes.size() % 3;
  // One byte gives two characters, two give three. The byte 65 yields the values 16 and 16, QQ in
  // the standard alphabet, then two pad characters if the style has one.
  if (rest > 0) {
    uint32_t group = uint32_t{static_cast<uint8_t>(from[0])} << 16;
    if (rest == 2) group |= uint32_t{static_cast<uint8_t>(from[1])} << 8;
    *to++ = alphabet[group >> 18];
    *to++ = alphabet[group >> 12 & 63];
    if (rest == 2) *to++ = alphabet[group >> 6 & 63];
    for (size_t i = rest; style_.padChar && i < 3; ++i) *to++ = style_.padChar;
  }
  out.Advance(to);
}

Base64Decoder::Base64Decoder(std::unique_ptr<ByteStream> source, std::string_view alphabet)
    : ByteFilter(std::move(source)) {
  values_.fill(kForeign);
  for (size_t i = 0; i < alphabet.size(); ++i) {
    values_[static_cast<uint8_t>(alphabet[i])] = static_cast<uint8_t>(i);
  }
}

// Drops the characters held from an unfinished group, which would otherwise be joined to the first
// ones of the new pass.
void Base64Decoder::Reset() {
  held_ = 0;
  bits_ = 0;
  ByteFilter::Reset();
}

bool Base64Decoder::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock(kBlockSize);
  if (in.empty()) {
    // Two or three characters are left: one or two bytes.
    if (held_ > 1) out.Put(static_cast<uint8_t>(bits_ >> (held_ * 6 - 8)));
    if (held_ > 2) out.Put(static_cast<uint8_t>(bits_ >> 2));
    return false;
  }

  const uint8_t* from = reinterpret_cast<const uint8_t*>(in.data());
  const uint8_t* const end = from + in.size();
  // Up to three characters may be held from the last block, so a block of one character can
  // complete a group of three bytes.
  char* to = out.Room(in.size() + 3);
  auto putGroup = [&to](uint32_t bits) {
    *to++ = static_cast<char>(bits >> 16);
    *to++ = static_cast<char>(bits >> 8);
    *to++ = static_cast<char>(bits);
  };
  while (from < end) {
    // The quick way takes four characters at once while no group is open. A foreign one sets bits
    // above 63 and leaves the four to the slower steps below, which take one character at a time.
    while (held_ == 0 && end - from >= 4) {
      uint32_t a = values_[from[0]], b = values_[from[1]], c = values_[from[2]], d = values_[from[3]];
      if ((a | b | c | d) > 63) break;
      putGroup(a << 18 | b << 12 | c << 6 | d);
      from += 4;
    }
    if (from == end) break;
    uint8_t value = values_[*from++];
    if (value == kForeign) continue;
    bits_ = bits_ << 6 | value;
    if (++held_ < 4) continue;
    putGroup(bits_);
    held_ = 0;
  }
  out.Advance(to);
  return true;
}

}  // namespace lark
