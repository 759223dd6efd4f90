#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace lark {

// Numbered texts and named blocks of bytes that are compiled into a program. A folder that uses some
// registers them by an object in its own header (`inline const StringTable kNetTexts{{NetText::k..., "..."},
// ...};`), so they are there in every program that uses the folder. The texts and bytes must last as long as
// the program.

struct NumberedText {
  // The number may be an enumerator.
  template <typename Id>
  NumberedText(Id aId, std::string_view aText) : id(static_cast<uint32_t>(aId)), text(aText) {}

  uint32_t id;
  std::string_view text;
};

class StringTable {
 public:
  // Throws std::logic_error when a number is taken, which ends a program before it begins.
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
