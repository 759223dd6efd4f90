#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/errors.h"

namespace lark {

// A text of at most 255 characters behind a length byte, as names, keys and paths are kept in the stored
// data. Nothing is ever cut: a longer result throws pascal_length_error and leaves the text as it was.
// Indexes count from 0.
class PString {
 public:
  static constexpr size_t kMaxLength = 255;

  PString() = default;
  PString(const char* text) { AssignCStr(text); }
  PString(std::string_view text) { AssignCStr(text); }

  void AssignCStr(std::string_view text);
  void SetData(const void* data, int length);
  // New positions get the fill character.
  void Resize(int length, char fill = ' ');

  int Length() const { return bytes_[0]; }
  bool IsEmpty() const { return bytes_[0] == 0; }
  char* Data() { return reinterpret_cast<char*>(&bytes_[1]); }
  const char* ConstData() const { return reinterpret_cast<const char*>(&bytes_[1]); }
  // The length byte and the characters behind it.
  const uint8_t* Bytes() const { return bytes_.data(); }
  std::string_view View() const { return {ConstData(), bytes_[0]}; }
  operator std::string_view() const { return View(); }

  // The character 0 at the index behind the last; pascal_out_of_range beyond.
  char At(int index) const;
  // pascal_out_of_range outside the text.
  char& CharAt(int index);

  void Append(const PString& other) { AppendCStr(other.View()); }
  void AppendCStr(std::string_view text);

  // The text with a 0 behind it. A text of 255 characters has no room for that and throws
  // pascal_length_error, here and in the three operations below.
  const char* CStr() const;
  std::string ToStdString() const { return CStr(); }
  // Below 0, 0 or above 0, byte by byte.
  int CompareCStr(std::string_view text) const;
  int Compare(const PString& other) const { return CompareCStr(other.CStr()); }

  friend bool operator==(const PString& a, const PString& b) { return a.View() == b.View(); }
  friend bool operator==(const PString& a, std::string_view b) { return a.View() == b; }
  friend bool operator==(const PString& a, const char* b) { return a.View() == b; }

 private:
  void SetLength(size_t length);

  // The length, the characters, and a 0 behind them where there is room.
  std::array<uint8_t, kMaxLength + 1> bytes_{};
};

PString StdStringToPString(std::string_view text);
void StdStringToPString(std::string_view text, PString& out);

bool PStringEqualsCStr(const PString& text, std::string_view other);
bool PStringDiffersCStr(const PString& text, std::string_view other);

// The first text followed by the second.
PString ConcatPString(const PString& first, std::string_view second);
PString ConcatPStrings(const PString& first, const PString& second);

}  // namespace lark
