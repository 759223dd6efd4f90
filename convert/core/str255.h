#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace lark {

class ByteTable;

// A text of up to 255 bytes with its length in front, the form in which stored messages and index records
// keep names. An operation that would make it longer throws vello_failure {1, 'StrE'} and leaves the text as
// it was. Positions are 1-based; 0 means "none".
class Str255 {
 public:
  static constexpr size_t kCapacity = 255;

  Str255() { bytes_[0] = 0; }
  explicit Str255(std::string_view text) : Str255() { AssignBytes(text); }
  Str255(const Str255& other) { *this = other; }
  Str255& operator=(const Str255& other) {
    std::memmove(bytes_.data(), other.bytes_.data(), other.Length() + 1);
    return *this;
  }

  size_t Length() const { return bytes_[0]; }
  bool IsEmpty() const { return bytes_[0] == 0; }
  std::string_view View() const { return {reinterpret_cast<const char*>(bytes_.data()) + 1, Length()}; }
  std::string Text() const { return std::string(View()); }
  uint8_t At(size_t position) const { return bytes_[position]; }

  void AssignBytes(std::string_view text) { WriteTail(0, text); }
  // Length byte first.
  void AssignPascal(const void* lengthAndText);
  void AssignNumber(int32_t number);
  // Text of the program's string table, cut to 253 bytes; empty when there is none.
  void LoadResourceString(uint32_t id);
  void Clear() { bytes_[0] = 0; }

  void Append(std::string_view text) { WriteTail(Length(), text); }
  void Append(const Str255& other) { Append(other.View()); }
  void AppendChar(uint8_t byte);
  // Before the byte at `position`; Length() + 1 appends.
  void Insert(std::string_view text, size_t position);
  void Insert(const Str255& other, size_t position) { Insert(other.View(), position); }
  void Delete(size_t position, size_t count);
  // Inserted text isn't searched again.
  void ReplaceAll(std::string_view pattern, std::string_view replacement);
  // Maps every byte; with `dropUnmapped`, bytes that map to 0 are left out.
  void Translate(const ByteTable& table, bool dropUnmapped);

  size_t FindChar(uint8_t byte, size_t start = 1) const;
  size_t Find(std::string_view pattern) const;

  // The length byte with the text behind it, for fields of stored records.
  const uint8_t* AsStringPtr() const { return bytes_.data(); }

 private:
  // The string then ends with `text`, which may lie in this string.
  void WriteTail(size_t offset, std::string_view text);
  void SetLength(size_t length) { bytes_[0] = static_cast<uint8_t>(length); }
  char* TextBytes() { return reinterpret_cast<char*>(bytes_.data()) + 1; }

  std::array<uint8_t, 1 + kCapacity> bytes_;
};

inline bool operator==(const Str255& a, const Str255& b) { return a.View() == b.View(); }
inline bool operator==(const Str255& a, std::string_view b) { return a.View() == b; }

// Bytes compare as unsigned values; a text comes before its continuations.
inline bool Str255Less(const Str255& a, const Str255& b) { return a.View() < b.View(); }

// A string of its own from length-prefixed bytes.
Str255 CopyPascalString(const void* lengthAndText);

// Like AssignBytes, with a limit of the caller's.
void CopyBytesToStr255(Str255& to, std::string_view text, size_t maximum);
// Writes `text` over the string from the 0-based `offset`, where the string then ends. Past `maximum` it
// throws {1, 'StrE'}.
void PutBytesInStr255(Str255& to, std::string_view text, size_t offset, size_t maximum);

constexpr bool IsShiftJisLead(uint8_t byte) {
  return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xFC);
}
constexpr bool IsShiftJisTrail(uint8_t byte) {
  return (byte >= 0x40 && byte <= 0x7E) || (byte >= 0x80 && byte <= 0xFC);
}
constexpr bool IsShiftJisPair(uint8_t first, uint8_t second) {
  return IsShiftJisLead(first) && IsShiftJisTrail(second);
}

// How many of the first `maximum` bytes can be kept without splitting a pair; a lead byte counts as one
// whatever follows.
size_t ShiftJisCut(std::string_view text, size_t maximum);

// The start of a text, cut to `maximum` bytes. Texts in iso-2022-jp (25) and jis-0208 (29) are never cut
// inside a Shift-JIS pair.
Str255 TruncateStr255Dbcs(const Str255& source, uint8_t charsetCode, size_t maximum);

// A file name of at most `maximum` bytes that keeps its extension where that is possible. Where it is enough
// to drop the white space at the end, nothing else goes. Shift-JIS pairs aren't split.
Str255 ShortenFileName(const Str255& name, size_t maximum);

// Removes colons, which separate the folders of Macintosh paths, and NUL bytes.
void StripColons(Str255& name);

}  // namespace lark
