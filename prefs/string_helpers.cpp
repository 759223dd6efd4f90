#include "prefs/string_helpers.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/p_string.h"
#include "platform/text_tables.h"

namespace lark {

bool IsDecimalNumber(std::string_view text) {
  if (text.empty()) return false;
  if (text[0] == '-' || text[0] == '+') text.remove_prefix(1);
  return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

int32_t StringToLong(std::string_view text) {
  const long long number = std::strtoll(PString(text).CStr(), nullptr, 0);
  return static_cast<int32_t>(std::clamp<long long>(number, INT32_MIN, INT32_MAX));
}

std::string NumberToHexText(int32_t value, NumberForm form) {
  if (form == NumberForm::kDecimal) return std::to_string(value);
  std::string digits(size_t{1} << static_cast<int>(form), '0');
  auto bits = static_cast<uint32_t>(value);
  for (size_t i = digits.size(); i > 0; --i, bits >>= 4) digits[i - 1] = "0123456789ABCDEF"[bits & 15];
  return digits;
}

void StringToUpper(std::string& text) { text = UpperCase(text); }
void StringToLower(std::string& text) { text = LowerCase(text); }

}  // namespace lark
