#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace lark {

// Numbered texts and named blocks of bytes that are compiled into a program. A folder that uses some
// registers them by an object in its own header (`inline const StringTable kNetTexts{{39001, "..."}, ...};`),
// so they are there in every program that uses the folder. The texts and bytes must last as long as the
// program.

struct NumberedText {
  uint32_t id;
  std::string_view text;
};

class StringTable {
 public:
  StringTable(std::initializer_list<NumberedText> texts);
};

struct NamedBytes {
  std::string_view type;  // such as "BCNV", or "ICON" with the icon's number as its name
  std::string_view name;  // found without regard to case
  std::span<const uint8_t> bytes;
};

class ByteBlocks {
 public:
  ByteBlocks(std::initializer_list<NamedBytes> blocks);
};

// The text with this number, in Windows-1252; empty when there is none.
std::string LoadString(uint32_t id);

std::optional<std::span<const uint8_t>> FindResource(std::string_view type, std::string_view name);

}  // namespace lark
