/*
 * Formats text from values that know their own type, and implements the string operations that
 * count from 1 and the length-prefixed stored form. FormatText splits a format into plain text and
 * conversions and lets each value print itself through snprintf. Find and Truncate move by whole
 * characters, for which they ask the shared ZnCountry about the code page. A text too long for the
 * stored form, or a CharAt position outside the text, shows a message box and leaves the string as
 * it was.
 */
#include "foundation/zn_string.h"

#include <algorithm>
#include <cstdio>
#include <istream>
#include <ostream>

#include "foundation/big_endian.h"
#include "foundation/trans_table.h"
#include "platform/message_box.h"
#include "platform/resources.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// A '*' is not among them, so "%*d" counts as an unknown conversion and its text stays.
constexpr std::string_view kFlagsAndWidth = "-+ #0123456789.";
// As in "%ld": skipped, since each value knows its own size.
constexpr std::string_view kSizeModifiers = "hlLqjzt";
constexpr std::string_view kConversions = "diuxXocsS";

// Measures first, then prints: without a buffer snprintf only returns the length. A negative
// result, which means an error, gives an empty text. The second call needs the + 1 for its
// terminating 0, which falls on the one that std::string keeps behind its characters.
template <typename Value>
std::string Print(const std::string& conversion, Value value) {
  const int length = std::snprintf(nullptr, 0, conversion.c_str(), value);
  std::string text(static_cast<size_t>(std::max(length, 0)), '\0');
  std::snprintf(text.data(), text.size() + 1, conversion.c_str(), value);
  return text;
}

constexpr uint32_t kAttentionText = 35149;
constexpr uint32_t kStringErrorText = 38409;
const StringTable kTexts{{kAttentionText, "Attention"},
                         {kStringErrorText, "An internal error occurred in the String Class."}};

// The stored form has 32 bits for the length, and its two highest values are taken.
constexpr size_t kMaxLength = 0xFFFFFFFD;
constexpr size_t kMaxLengthByte = 253;
constexpr size_t kMaxResourceText = 254;

void ShowStringError() {
  MessageBox(kNoWindow, lark::LoadString(kStringErrorText), lark::LoadString(kAttentionText),
             kBoxTaskModal | kBoxIconError);
}

bool IsDoubleBytePair(uint8_t lead, uint8_t trail) {
  const bool isLead = (lead >= 0x81 && lead <= 0x9F) || (lead >= 0xE0 && lead <= 0xEF);
  return isLead && trail >= 0x40 && trail <= 0xFC;
}

// Bytes of the character at `index`, counted from 0: 2 for a pair on a double-byte code page.
size_t CharacterSize(std::string_view text, size_t index) {
  // The last byte has no partner and counts as one character, which also keeps the access to index
  // + 1 inside the text.
  if (index + 1 >= text.size() || ZnCountry::Instance().IsSingleByte()) return 1;
  return IsDoubleBytePair(text[index], text[index + 1]) ? 2 : 1;
}

bool IsWordBreak(char c) {
  // The apostrophe is no break, so "cat" is not a whole word in "cat's".
  constexpr std::string_view kBreaks = " !@#$%&*()-+={}[]|:;`<>,.?/\"\n\r\t";
  return kBreaks.find(c) != std::string_view::npos;
}

bool IsWholeWord(std::string_view text, size_t index, size_t length) {
  const size_t end = index + length;
  return (index == 0 || IsWordBreak(text[index - 1])) && (end == text.size() || IsWordBreak(text[end]));
}

}  // namespace

std::string FormatValue::Format(std::string_view flagsAndWidth, char conversion) const {
  const std::string start = "%" + std::string(flagsAndWidth);
  // A text prints as text whatever the conversion says, so a "%d" in the format can't make
  // snprintf take a pointer for a number. The copy supplies the terminating 0 that a string_view
  // may lack.
  if (isText_) return Print(start + 's', std::string(text_).c_str());
  if (conversion == 'c') return Print(start + 'c', static_cast<int>(number_));
  const bool isUnsigned = conversion == 'u' || conversion == 'x' || conversion == 'X' || conversion == 'o';
  // Signed conversions end here, and so does "%s" with a number, which prints in decimal.
  if (!isUnsigned) return Print(start + "lld", static_cast<long long>(number_));
  auto bits = static_cast<unsigned long long>(number_);
  // number_ was widened with its sign, so the mask brings it back to its own width: an int8_t of
  // -1 keeps 0xFF and prints "ff" with "%x". Eight bytes need no mask, and a shift by 64 would be
  // undefined.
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
    // A format that ends inside a conversion gives 0 here, which is no conversion, so the last
    // branch copies the rest.
    const char conversion = end < format.size() ? format[end] : '\0';
    position = end + 1;
    if (conversion == '%') {
      result += '%';
    } else if (value != values.end() && kConversions.find(conversion) != std::string_view::npos) {
      result += value->Format(format.substr(percent + 1, widthEnd - percent - 1), conversion);
      ++value;
    } else {
      // No value is used up here; the next valid conversion gets the one that is waiting.
      result += format.substr(percent, position - percent);
    }
  }
  return result;
}

void ZNString::Assign(const char* text, size_t length) {
  if (!text) return Clear();
  Assign(length == 0 ? std::string_view(text) : std::string_view(text, length));
}

void ZNString::Assign(std::string_view text) {
  if (text.size() > kMaxLength) return ShowStringError();
  assign(text);
}

void ZNString::AssignPascal(const uint8_t* pascalText) {
  assign(reinterpret_cast<const char*>(pascalText) + 1, pascalText[0]);
}

std::string ZNString::PascalText() const {
  const size_t length = std::min(size(), kMaxLengthByte);
  return static_cast<char>(length) + substr(0, length);
}

char ZNString::CharAt(size_t position) const {
  if (position >= 1 && position <= size()) return (*this)[position - 1];
  ShowStringError();
  return '\0';
}

char* ZNString::GetBuffer(size_t size) {
  // With 0 the length is measured up to the first zero byte and the rest falls away. A resize may
  // move the text, so pointers from earlier calls must not be used afterwards.
  resize(size == 0 ? std::string_view(c_str()).size() : size);
  return data();
}

void ZNString::Truncate(size_t length) {
  if (length >= size()) return;
  size_t end = 0;
  // With one single byte and two pairs, a length of 4 stops at 3, because the second pair would
  // end at 5.
  while (end < length) {
    const size_t next = end + CharacterSize(*this, end);
    if (next > length) break;
    end = next;
  }
  resize(end);
}

void ZNString::AppendText(std::string_view text) {
  // Subtracting from the limit avoids a sum that could overflow, and min keeps the difference from
  // falling below 0.
  if (text.size() > kMaxLength - std::min(size(), kMaxLength)) return ShowStringError();
  append(text);
}

size_t ZNString::Replace(size_t start, size_t end, std::string_view text) {
  // Positions 2 to 3 become offset 1 and count 2. An `end` of start - 1 gives count 0 and so
  // inserts before `start`. A `start` of 0 or above size() + 1 makes std::string throw.
  replace(start - 1, end + 1 - start, text);
  return start + text.size();
}

bool ZNString::Find(std::string_view text, size_t from, FindMode mode, size_t* start, size_t* end) const {
  // Zero is refused before from - 1 below could wrap around.
  if (text.empty() || from == 0 || from > size()) return false;
  const bool ignoresCase = mode == FindMode::kNoCase || mode == FindMode::kWholeWordNoCase;
  const bool wantsWord = mode == FindMode::kWholeWord || mode == FindMode::kWholeWordNoCase;
  const auto isSame = [&](char a, char b) { return a == b || (ignoresCase && ToUpper(a) == ToUpper(b)); };

  // The step covers a whole character, so a match can't begin at the second byte of a pair.
  for (size_t i = from - 1; i + text.size() <= size(); i += CharacterSize(*this, i)) {
    if (!std::equal(text.begin(), text.end(), begin() + static_cast<ptrdiff_t>(i), isSame)) continue;
    if (wantsWord && !IsWholeWord(*this, i, text.size())) continue;
    if (start) *start = i + 1;
    if (end) *end = i + text.size();
    return true;
  }
  return false;
}

bool ZNString::GetField(ZNString& out, size_t n, char separator) const {
  if (n == 0) return false;
  size_t start = 0;
  for (size_t field = 1; field < n; field++) {
    const size_t found = find(separator, start);
    if (found == npos) return false;
    start = found + 1;
  }
  // For the last field find gives npos, which min turns into the end of the text. Behind a
  // trailing separator `start` equals size(), where substr still gives an empty text.
  out = substr(start, std::min(find(separator, start), size()) - start);
  return true;
}

void ZNString::StripChar(char c, int flags) {
  // When the whole text consists of `c`, find_last_not_of gives npos, and npos + 1 wraps to 0 and
  // empties it. In the next line npos as the count erases everything in the same way.
  if (flags & kStripEnd) resize(find_last_not_of(c) + 1);
  if (flags & kStripStart) erase(0, find_first_not_of(c));
}

bool ZNString::LoadString(uint32_t id) {
  assign(lark::LoadString(id).substr(0, kMaxResourceText));
  return !empty();
}

bool ZNString::Equals(std::string_view other) const { return CompareText(*this, other) == 0; }

bool ZNString::LessThan(std::string_view other) const { return CompareText(*this, other) < 0; }

std::ostream& WriteBaseString(std::ostream& stream, const ZNString& text) {
  BigEndianWriter length;
  length.Long(static_cast<uint32_t>(text.size()));
  stream.write(length.Record().data(), static_cast<std::streamsize>(length.Size()));
  return stream.write(text.data(), static_cast<std::streamsize>(text.size()));
}

std::istream& ReadBaseString(std::istream& stream, ZNString& text) {
  text.clear();
  char bytes[4];
  if (!stream.read(bytes, sizeof(bytes))) return stream;
  size_t left = std::min<size_t>(BigEndianReader({bytes, sizeof(bytes)}).Long(), kMaxLength);

  // In pieces: a damaged length must not ask for memory that no data will fill.
  constexpr size_t kPiece = 0x10000;
  while (left > 0) {
    const size_t size = std::min(left, kPiece);
    const size_t start = text.size();
    text.resize(start + size);
    // A short read sets the stream's fail state, which tells the caller; the pieces read before
    // are dropped.
    if (!stream.read(&text[start], static_cast<std::streamsize>(size))) {
      text.clear();
      break;
    }
    left -= size;
  }
  return stream;
}

}  // namespace lark
