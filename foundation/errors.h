#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <utility>

namespace lark {

// Errors that texts, files, preferences and stored values throw. The strings, lists and files of the class
// library (ZNString, ZnFile, LkTimer ...) answer results instead.

// A caller broke a rule of an operation.
class assert_error : public std::exception {
 public:
  const char* what() const noexcept override { return "assert_error"; }
};

// The number of a failed system call (FileError and its like), or -1 for a refusal of our own.
class win_error : public std::exception {
 public:
  explicit win_error(int32_t code) : code_(code), text_("win_error " + std::to_string(code)) {}
  int32_t code() const { return code_; }
  const char* what() const noexcept override { return text_.c_str(); }

 private:
  int32_t code_;
  std::string text_;
};

// Throws for every code but 0. Takes enums such as FileError too.
template <typename Code>
void ThrowIfWinError(Code code) {
  if (static_cast<int32_t>(code) != 0) throw win_error(static_cast<int32_t>(code));
}

// A stored value that can't be used.
class data_error : public std::exception {
 public:
  data_error(int16_t code, std::string message) : code_(code), message_(std::move(message)) {}
  int16_t code() const { return code_; }
  const char* what() const noexcept override { return message_.c_str(); }

 private:
  int16_t code_;
  std::string message_;
};

// The bytes don't form a valid value.
class data_corrupt : public data_error {
 public:
  explicit data_corrupt(std::string message = "data_corrupt") : data_error(-1702, std::move(message)) {}
};

// The value can't be read as the type that was asked for.
class data_coercion_fail : public data_error {
 public:
  explicit data_coercion_fail(std::string message = "data_coercion_fail")
      : data_error(-1700, std::move(message)) {}
};

// A length-prefixed text would pass its limit.
class pascal_length_error : public std::exception {
 public:
  const char* what() const noexcept override { return "pascal_length_error"; }
};

// A character index lies outside a length-prefixed text.
class pascal_out_of_range : public std::exception {
 public:
  const char* what() const noexcept override { return "pascal_out_of_range"; }
};

}  // namespace lark
