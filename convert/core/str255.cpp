/*
 * Edits length-prefixed strings and cuts texts to a byte limit. Edits such as Insert and
 * ReplaceAll build their result in a separate string and hand it to WriteTail by way of
 * AssignBytes. There the length is checked before a byte changes, so an edit that fails leaves the
 * old text. Translate works in place, since it cannot lengthen the text.
 */
#include "convert/core/str255.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "convert/core/byte_table.h"
#include "convert/core/errors.h"
#include "platform/resources.h"

namespace lark {

void Str255::WriteTail(size_t offset, std::string_view text) {
  if (offset + text.size() > kCapacity) ThrowTextTooLong();
  // memmove, because the text may overlap this string. Empty views are left out, since their
  // pointer may be null.
  if (!text.empty()) std::memmove(TextBytes() + offset, text.data(), text.size());
  SetLength(offset + text.size());
}

void Str255::AssignPascal(const void* lengthAndText) {
  auto bytes = static_cast<const char*>(lengthAndText);
  // The length is read as unsigned, so that values above 127 don't turn negative.
  AssignBytes({bytes + 1, static_cast<uint8_t>(bytes[0])});
}

void Str255::AssignNumber(int32_t number) { AssignBytes(std::to_string(number)); }

void Str255::LoadResourceString(uint32_t id) {
  constexpr size_t kLongestResource = 253;
  AssignBytes(LoadString(id).substr(0, kLongestResource));
}

void Str255::AppendChar(uint8_t byte) {
  char text = static_cast<char>(byte);
  Append({&text, 1});
}

void Str255::Insert(std::string_view text, size_t position) {
  std::string result = Text();
  result.insert(std::min(position - 1, result.size()), text);
  AssignBytes(result);
}

void Str255::Delete(size_t position, size_t count) {
  // erase cuts an overlong count at the end but throws for a start past it. `position` must be at
  // least 1.
  if (position > Length()) return;
  AssignBytes(Text().erase(position - 1, count));
}

void Str255::ReplaceAll(std::string_view pattern, std::string_view replacement) {
  // An empty pattern would be found again and again without moving `copied`, and the loop would
  // never end.
  if (pattern.empty()) return;
  std::string result;
  size_t copied = 0;
  for (size_t found; (found = View().find(pattern, copied)) != std::string_view::npos;) {
    result.append(View().substr(copied, found - copied)).append(replacement);
    copied = found + pattern.size();
  }
  AssignBytes(result.append(View().substr(copied)));
}

void Str255::Translate(const ByteTable& table, bool dropUnmapped) {
  size_t length = 0;
  for (uint8_t byte : View()) {
    uint8_t image = table[byte];
    // `length` never gets ahead of the byte being read, so nothing unread is overwritten.
    if (image != 0 || !dropUnmapped) TextBytes()[length++] = static_cast<char>(image);
  }
  SetLength(length);
}

size_t Str255::FindChar(uint8_t byte, size_t start) const {
  // npos is the largest size_t, so adding 1 gives 0, the answer for "none".
  return View().find(static_cast<char>(byte), std::max<size_t>(start, 1) - 1) + 1;
}

size_t Str255::Find(std::string_view pattern) const { return View().find(pattern) + 1; }

Str255 CopyPascalString(const void* lengthAndText) {
  Str255 copy;
  copy.AssignPascal(lengthAndText);
  return copy;
}

void CopyBytesToStr255(Str255& to, std::string_view text, size_t maximum) {
  if (text.size() > maximum) ThrowTextTooLong();
  to.AssignBytes(text);
}

void PutBytesInStr255(Str255& to, std::string_view text, size_t offset, size_t maximum) {
  if (offset + text.size() > maximum) ThrowTextTooLong();
  std::string result = to.Text();
  // Cuts the string at `offset`, or fills it up with NUL bytes when it is shorter.
  result.resize(offset);
  to.AssignBytes(result.append(text));
}

size_t ShiftJisCut(std::string_view text, size_t maximum) {
  if (text.size() <= maximum) return text.size();
  size_t kept = 0;
  while (kept < maximum) {
    size_t width = IsShiftJisLead(static_cast<uint8_t>(text[kept])) ? 2 : 1;
    // With "ABCD" and a two-byte pair behind it, a maximum of 5 keeps 4.
    if (kept + width > maximum) break;
    kept += width;
  }
  return kept;
}

Str255 TruncateStr255Dbcs(const Str255& source, uint8_t charsetCode, size_t maximum) {
  constexpr uint8_t kIso2022Jp = 25;
  constexpr uint8_t kJis0208 = 29;
  bool hasPairs = charsetCode == kIso2022Jp || charsetCode == kJis0208;
  return Str255(source.View().substr(0, hasPairs ? ShiftJisCut(source.View(), maximum) : maximum));
}

namespace {

std::string_view Cut(std::string_view text, size_t maximum) {
  return text.substr(0, ShiftJisCut(text, maximum));
}

}  // namespace

Str255 ShortenFileName(const Str255& fullName, size_t maximum) {
  std::string_view name = fullName.View();
  // For a name of nothing but white space npos + 1 is 0, which leaves an empty text.
  std::string_view trimmed = name.substr(0, name.find_last_not_of("\t\n\v\f\r ") + 1);
  if (trimmed.size() <= maximum) return Str255(trimmed);

  size_t dot = trimmed.rfind('.');
  std::string_view extension = dot == std::string_view::npos ? std::string_view() : name.substr(dot);
  // A maximum of 0 must stop here, as `maximum - 1` below would wrap round. A name like ".profile"
  // is all extension and is cut like one without.
  if (maximum == 0 || extension.empty() || extension.size() == trimmed.size())
    return Str255(Cut(name, maximum));

  bool fits = extension.size() < maximum;
  // "letter.txt" with a maximum of 8 keeps "lett" here; "letter.extended" with 6 keeps only "l",
  // which ".exte" then follows.
  std::string shortened(Cut(name, fits ? maximum - extension.size() : 1));
  shortened += fits ? extension : Cut(extension, maximum - 1);
  return Str255(shortened);
}

void StripColons(Str255& name) {
  std::string kept = name.Text();
  std::erase_if(kept, [](char c) { return c == ':' || c == '\0'; });
  name.AssignBytes(kept);
}

}  // namespace lark
