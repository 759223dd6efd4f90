#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace lark {

// One value for FormatText: a number of any width, or a text.
class FormatValue {
 public:
  template <std::integral T>
  FormatValue(T number) : number_(static_cast<int64_t>(number)), size_(sizeof(T)) {}
  FormatValue(const char* text) : text_(text ? text : ""), isText_(true) {}
  FormatValue(std::string_view text) : text_(text), isText_(true) {}
  FormatValue(const std::string& text) : text_(text), isText_(true) {}

  // The value in the way of a conversion such as "%-20s" or "%04lx".
  std::string Format(std::string_view flagsAndWidth, char conversion) const;

 private:
  std::string_view text_;
  int64_t number_ = 0;
  int size_ = 0;
  bool isText_ = false;
};

// Text in the manner of printf. The values know their own types and count, because many formats are texts of
// a string table that no compiler checks: "%ld" takes a number of any width, and a conversion without a value
// stays as it stands.
std::string FormatText(std::string_view format, std::initializer_list<FormatValue> values);

}  // namespace lark
