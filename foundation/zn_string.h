#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <iosfwd>
#include <string>
#include <string_view>
#include <utility>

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

enum class FindMode { kExact = 0, kNoCase = 1, kWholeWord = 2, kWholeWordNoCase = 3 };

constexpr int kStripStart = 1;
constexpr int kStripEnd = 2;

// The programs' text: a std::string of Windows-1252 bytes with the operations of the class library. Those
// count positions from 1; what comes from std::string counts from 0, as always.
class ZNString : public std::string {
 public:
  ZNString() = default;
  ZNString(const char* text) : std::string(text ? text : "") {}
  ZNString(std::string text) : std::string(std::move(text)) {}
  ZNString(std::string_view text) : std::string(text) {}

  // `length` 0 takes the whole C text; a null text makes the string empty.
  void Assign(const char* text, size_t length = 0);
  void Assign(std::string_view text);
  // A length byte, then that many characters.
  void AssignPascal(const uint8_t* pascalText);
  void AssignChar(char c) { assign(1, c); }
  void Clear() { clear(); }

  bool IsEmpty() const { return empty(); }
  size_t Length() const { return size(); }
  // Length byte and characters; of a text above 252 characters the first 253.
  std::string PascalText() const;

  // Outside the text it shows the string error and answers 0.
  char CharAt(size_t position) const;

  // Room for `size` characters to write into, a text that is there stays as far as it fits. Once written,
  // GetBuffer(0) takes the length from the terminating 0.
  char* GetBuffer(size_t size);

  // Keeps the first `length` characters, and no half of a double-byte one.
  void Truncate(size_t length);
  void AppendString(const ZNString& other) { AppendText(other); }
  void AppendText(std::string_view text);
  void AppendChar(char c) { AppendText({&c, 1}); }

  // Puts `text` in the place of the characters `start` to `end`, both included, and answers the position
  // behind it.
  size_t Replace(size_t start, size_t end, std::string_view text);

  // The first match at or behind `from`; `start` and `end` get the positions of its first and last character.
  bool Find(std::string_view text, size_t from = 1, FindMode mode = FindMode::kExact, size_t* start = nullptr,
            size_t* end = nullptr) const;

  // The n-th of the fields between single separators, counted from 1; empty ones count. False, and `out` as
  // it was, when there are fewer. Field 1 is always there.
  bool GetField(ZNString& out, size_t n, char separator) const;

  // Takes away the runs of `c` at the start, the end or both.
  void StripChar(char c, int flags);

  // Text of the string table, at most 254 characters; empty when there is none.
  bool LoadString(uint32_t id);

  // In the manner of printf; see FormatText.
  template <typename... Values>
  void Format(std::string_view format, const Values&... values) {
    Assign(std::string_view(FormatText(format, {FormatValue(values)...})));
  }
  // The same with a text of the string table as format.
  template <typename... Values>
  void FormatResource(uint32_t id, const Values&... values) {
    ZNString format;
    format.LoadString(id);
    Format(format, values...);
  }

  // The order of the whole system (CompareText): case counts.
  bool Equals(std::string_view other) const;
  bool EqualsText(std::string_view text) const { return Equals(text); }
  bool DiffersFromText(std::string_view text) const { return !Equals(text); }
  bool LessThan(std::string_view other) const;
};

using BaseString = ZNString;

// The stored form: a 4-byte big-endian length, then the characters.
std::ostream& WriteBaseString(std::ostream& stream, const ZNString& text);
// Data that end early leave an empty text and a failed stream, whatever length they claim.
std::istream& ReadBaseString(std::istream& stream, ZNString& text);

}  // namespace lark
