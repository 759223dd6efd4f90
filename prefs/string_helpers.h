#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// True for digits with at most one sign before them. A sign alone passes too, empty text doesn't.
bool IsDecimalNumber(std::string_view text);

// Reads numbers as C source writes them: "010" is 8 and "0x1F" is 31. Text without a number gives 0. More
// than 254 characters throw pascal_length_error.
int32_t StringToLong(std::string_view text);

enum class NumberForm { kDecimal = 0, kHex2 = 1, kHex4 = 2, kHex8 = 3 };

// Hexadecimal forms have exactly their number of digits; higher ones are dropped.
std::string NumberToHexText(int32_t value, NumberForm form);

// By the letters of Windows-1252.
void StringToUpper(std::string& text);
void StringToLower(std::string& text);

}  // namespace lark
