/*
 * Changes and reads a text that is kept as a length byte with its characters behind it. Each
 * change of length checks the new length first and throws before a byte is touched, then copies or
 * fills, and ends in SetLength. The free functions at the end build on these methods.
 */
#include "foundation/p_string.h"

#include <cstring>

namespace lark {

void PString::AssignCStr(std::string_view text) {
  // Comes before the cast to int, which could turn a huge size into a small, valid length.
  if (text.size() > kMaxLength) throw pascal_length_error();
  SetData(text.data(), static_cast<int>(text.size()));
}

void PString::SetData(const void* data, int length) {
  if (length < 0 || length > static_cast<int>(kMaxLength)) throw pascal_length_error();
  // memmove, since the source may be a part of this same text.
  if (length > 0) std::memmove(Data(), data, static_cast<size_t>(length));
  SetLength(static_cast<size_t>(length));
}

void PString::Resize(int length, char fill) {
  if (length < 0 || length > static_cast<int>(kMaxLength)) throw pascal_length_error();
  if (length > Length()) std::memset(Data() + Length(), fill, static_cast<size_t>(length - Length()));
  SetLength(static_cast<size_t>(length));
}

void PString::SetLength(size_t length) {
  bytes_[0] = static_cast<uint8_t>(length);
  // With 255 characters the array's 256 bytes are full, and index 255 would lie behind them.
  if (length < kMaxLength) Data()[length] = '\0';
}

char PString::At(int index) const {
  if (index < 0 || index > Length()) throw pascal_out_of_range();
  return index == Length() ? '\0' : ConstData()[index];
}

char& PString::CharAt(int index) {
  if (index < 0 || index >= Length()) throw pascal_out_of_range();
  return Data()[index];
}

void PString::AppendCStr(std::string_view text) {
  const size_t length = bytes_[0];
  if (length + text.size() > kMaxLength) throw pascal_length_error();
  if (!text.empty()) std::memmove(Data() + length, text.data(), text.size());
  SetLength(length + text.size());
}

const char* PString::CStr() const {
  if (bytes_[0] == kMaxLength) throw pascal_length_error();
  return ConstData();
}

// CStr is read up to its first 0, so characters behind a 0 inside the text don't count here.
int PString::CompareCStr(std::string_view text) const { return std::string_view(CStr()).compare(text); }

PString StdStringToPString(std::string_view text) { return PString(text); }

void StdStringToPString(std::string_view text, PString& out) { out.AssignCStr(text); }

bool PStringEqualsCStr(const PString& text, std::string_view other) { return text.CompareCStr(other) == 0; }

// Goes by the length byte and not through CStr, so a text of 255 characters gets an answer.
bool PStringDiffersCStr(const PString& text, std::string_view other) { return text.View() != other; }

PString ConcatPString(const PString& first, std::string_view second) {
  PString result = first;
  result.AppendCStr(second);
  return result;
}

PString ConcatPStrings(const PString& first, const PString& second) {
  return ConcatPString(first, second.View());
}

}  // namespace lark
