#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "convert/core/byte_filter.h"

namespace lark {

// The 64 characters in the order of their values.
inline constexpr std::string_view kBase64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// The details in which texts of 6-bit characters differ. 0 stands for no such character.
struct Base64Style {
  std::string_view alphabet = kBase64Alphabet;
  char padChar = '=';    // fills up the last group
  char endChar = 0;      // follows the last character
  bool lineEnds = true;  // a CR after every 76 characters and at the end
};

inline constexpr Base64Style kBase64ForParts{};  // always ends with an empty line
inline constexpr Base64Style kBase64ForWords{.lineEnds = false};

class Base64Encoder : public ByteFilter {
 public:
  explicit Base64Encoder(std::unique_ptr<ByteStream> source, const Base64Style& style = kBase64ForParts);

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void EncodeLine(std::string_view bytes, OutputBlock& out) const;

  const Base64Style style_;
};

// Skips every byte that isn't in its alphabet, the padding and all line ends among them, and goes on to the
// end of its source.
class Base64Decoder : public ByteFilter {
 public:
  explicit Base64Decoder(std::unique_ptr<ByteStream> source, std::string_view alphabet = kBase64Alphabet);

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  std::array<uint8_t, 256> values_;
  // Characters of a group that isn't complete yet, and their bits.
  int held_ = 0;
  uint32_t bits_ = 0;
};

}  // namespace lark
