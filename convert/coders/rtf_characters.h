#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace lark {

// The byte of Windows-1252 for the control words that stand for one character, such as "lquote" or "endash".
std::optional<uint8_t> RtfCharacter(std::string_view controlWord);

}  // namespace lark
