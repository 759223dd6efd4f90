#include "foundation/format_text.h"

#include <algorithm>
#include <cstdio>

namespace lark {
namespace {

constexpr std::string_view kFlagsAndWidth = "-+ #0123456789.";
// Sizes of the argument, which the value knows better.
constexpr std::string_view kSizeModifiers = "hlLqjzt";
constexpr std::string_view kConversions = "diuxXocsS";

template <typename Value>
std::string Print(const std::string& conversion, Value value) {
  const int length = std::snprintf(nullptr, 0, conversion.c_str(), value);
  std::string text(static_cast<size_t>(std::max(length, 0)), '\0');
  std::snprintf(text.data(), text.size() + 1, conversion.c_str(), value);
  return text;
}

}  // namespace

std::string FormatValue::Format(std::string_view flagsAndWidth, char conversion) const {
  const std::string start = "%" + std::string(flagsAndWidth);
  if (isText_) return Print(start + 's', std::string(text_).c_str());
  if (conversion == 'c') return Print(start + 'c', static_cast<int>(number_));
  const bool isUnsigned = conversion == 'u' || conversion == 'x' || conversion == 'X' || conversion == 'o';
  if (!isUnsigned) return Print(start + "lld", static_cast<long long>(number_));
  auto bits = static_cast<unsigned long long>(number_);
  if (size_ < 8) bits &= (1ULL << (size_ * 8)) - 1;
  return Print(start + "ll" + conversion, bits);
}

std::string FormatText(std::string_view format, std::initializer_list<FormatValue> values) {
  std::string result;
  auto value = values.begin();
  size_t position = 0;
  while (position < format.size()) {
    const size_t percent = std::min(format.find('%', position), format.size());
    result += format.substr(position, percent - position);
    if (percent == format.size()) break;

    const size_t widthEnd = std::min(format.find_first_not_of(kFlagsAndWidth, percent + 1), format.size());
    const size_t end = std::min(format.find_first_not_of(kSizeModifiers, widthEnd), format.size());
    const char conversion = end < format.size() ? format[end] : '\0';
    position = end + 1;
    if (conversion == '%') {
      result += '%';
    } else if (value != values.end() && kConversions.find(conversion) != std::string_view::npos) {
      result += value->Format(format.substr(percent + 1, widthEnd - percent - 1), conversion);
      ++value;
    } else {
      result += format.substr(percent, position - percent);
    }
  }
  return result;
}

}  // namespace lark
