#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "convert/core/four_char_code.h"

namespace lark {

// A copy of a block of bytes that is compiled into the program. In its name hyphens and full stops don't
// count, and a blank stands for an underscore. Empty when there is no such block.
std::string LoadResourceToMemHandle(FourCharCode type, std::string_view name);

enum class BuiltInTable {
  kStripEightBit = 0,  // 0x80 to 0xFF become 0
  kBlankToUnderscore = 1,
  kUpperCase = 3,  // letters of Windows-1252
  kLowerCase = 4,
  kIdentity = 5,
};

// 256 bytes that translate a byte each. An image of 0 means "no counterpart" in the charset tables.
class ByteTable {
 public:
  // Every byte stands for itself.
  ByteTable();
  explicit ByteTable(const std::array<uint8_t, 256>& images) : images_(images) {}

  static const ByteTable& ByteTableBuiltIn(BuiltInTable table);

  // The table stored under the joined name, such as "iso-8859-1" and "Apple", for the way from that charset
  // to the Macintosh set. Letter case, hyphens and full stops don't count. mac_error -108 when there is none.
  // The reference stays valid for the whole run.
  static const ByteTable& ByteTableFromResource(std::string_view namePart1, std::string_view namePart2,
                                                FourCharCode type = FourChars("BCNV"));

  uint8_t operator[](uint8_t byte) const { return images_[byte]; }

 private:
  std::array<uint8_t, 256> images_;
};

}  // namespace lark
