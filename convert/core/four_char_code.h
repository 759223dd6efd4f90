#pragma once

#include <cstdint>
#include <string>

namespace lark {

// A Macintosh code of four characters, such as a file type. The first character is the highest byte, so the
// big-endian readers and writers of numbers read and write codes too.
using FourCharCode = uint32_t;

constexpr FourCharCode FourChars(const char (&text)[5]) {
  return FourCharCode{static_cast<uint8_t>(text[0])} << 24 |
         FourCharCode{static_cast<uint8_t>(text[1])} << 16 |
         FourCharCode{static_cast<uint8_t>(text[2])} << 8 | FourCharCode{static_cast<uint8_t>(text[3])};
}

inline std::string FourCharText(FourCharCode code) {
  return {static_cast<char>(code >> 24), static_cast<char>(code >> 16), static_cast<char>(code >> 8),
          static_cast<char>(code)};
}

inline constexpr FourCharCode kUnknownCode = FourChars("????");

}  // namespace lark
