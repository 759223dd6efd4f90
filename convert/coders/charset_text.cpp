/*
 * Reads and writes packed header texts in place and converts them to and from Macintosh strings.
 * CharsetRun decodes one run, ConstCharsetText steps from run to run up to the closing 0, and new
 * runs go in through CharsetText::Append, which AppendRun and CharsetString build on. No size is
 * stored: it is found by walking the runs, so a buffer needs at least its closing 0 before it is
 * read or appended to. Assign and Append check the room before they write, which keeps the text
 * valid on a failure.
 */
#include "convert/coders/charset_text.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>

#include "convert/coders/byte_converter.h"  // brings the tables
#include "convert/coders/charset_registry.h"
#include "convert/coders/japanese_text.h"
#include "convert/core/byte_table.h"
#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

constexpr size_t kLongestRun = 255;
// With two bytes of head and the closing 0 this makes 256, the capacity of a CharsetString.
constexpr size_t kLongestNewText = 253;
// A first byte from 128 up would be read as the length of an inline name.
constexpr uint8_t kHighestCode = 127;
constexpr size_t kRunHead = 2;  // code and length

}  // namespace

uint8_t CharsetRun::CharsetCode() const {
  return NameLength() == 0 ? *data_ : CharsetCodeFromName(CharsetName());
}

std::string_view CharsetRun::CharsetName() const {
  if (NameLength() == 0) return CharsetNameFromCode(*data_);
  return {reinterpret_cast<const char*>(data_) + 1, NameLength()};
}

std::string_view CharsetRun::Text() const {
  const uint8_t* length = data_ + 1 + NameLength();
  return {reinterpret_cast<const char*>(length) + 1, *length};
}

// The end has no length byte, so it has to be ruled out before Text is called.
size_t CharsetRun::Size() const { return IsEnd() ? 0 : kRunHead + NameLength() + Text().size(); }

size_t ConstCharsetText::TotalSize() const {
  size_t size = 1;
  for (CharsetRun run = FirstRun(); !run.IsEnd(); run.Next()) size += run.Size();
  return size;
}

void CharsetText::Assign(ConstCharsetText other) {
  std::string_view packed = other.Packed();
  if (packed.size() > capacity_) ThrowMacError(kMacFailure);
  // The source may overlap this buffer, which memmove allows.
  std::memmove(buffer_, packed.data(), packed.size());
}

CharsetText::Ends CharsetText::FindEnds() const {
  // In an empty text both stay on the closing 0, so lastRun then reads as an end with code 0.
  Ends ends{buffer_, buffer_};
  while (*ends.endMarker != 0) {
    ends.lastRun = ends.endMarker;
    ends.endMarker += CharsetRun(ends.endMarker).Size();
  }
  return ends;
}

void CharsetText::Append(ConstCharsetText other) {
  auto [last, end] = FindEnds();
  for (CharsetRun run = other.FirstRun(); !run.IsEnd(); run.Next()) {
    std::string_view text = run.Text();
    uint8_t code = run.CharsetCode();
    if (code == kCharsetUnknown) continue;  // its bytes could never be read

    // code isn't 0 here, so an empty text fails the first comparison and Text is not called on its
    // end.
    bool joins =
        CharsetRun(last).CharsetCode() == code && CharsetRun(last).Text().size() + text.size() <= kLongestRun;
    size_t used = static_cast<size_t>(end - buffer_) + 1;
    if (used + text.size() + (joins ? 0 : kRunHead) > capacity_) ThrowMacError(kMacFailure);

    if (joins) {
      // Counted back from the end, which also works when the last run has an inline name. With abc
      // as the only run, end is at 5 and the length at 1.
      uint8_t* length = end - CharsetRun(last).Text().size() - 1;
      *length = static_cast<uint8_t>(*length + text.size());
    } else {
      last = end;
      *end++ = code;
      *end++ = static_cast<uint8_t>(text.size());
    }
    end = std::copy(text.begin(), text.end(), end);
    *end = 0;
  }
}

void CharsetText::AppendRun(std::string_view text, uint8_t charsetCode) {
  if (text.size() > kLongestNewText || charsetCode > kHighestCode) ThrowMacError(kMacFailure);
  std::array<uint8_t, kRunHead + kLongestNewText + 1> run;
  run[0] = charsetCode;
  run[1] = static_cast<uint8_t>(text.size());
  *std::copy(text.begin(), text.end(), run.begin() + kRunHead) = 0;
  // With code 0 this is an empty packed text, so Append adds nothing.
  Append(ConstCharsetText(run.data()));
}

// With 250 bytes in the last run and a capacity of 450, 197 bytes are spare: joining allows 5, a
// new run 195, so the answer is 195. With a capacity of 255 only 2 are spare, too few for a new
// head and text, and joining gives 2.
size_t CharsetText::RoomFor(uint8_t charsetCode) const {
  Ends ends = FindEnds();
  size_t spare = capacity_ - static_cast<size_t>(ends.endMarker - buffer_) - 1;
  size_t ownRun = spare > kRunHead ? std::min(spare - kRunHead, kLongestNewText) : 0;
  CharsetRun last(ends.lastRun);
  if (last.IsEnd() || last.CharsetCode() != charsetCode) return ownRun;
  // A text that is too long to join the last run takes one of its own.
  size_t joined = kLongestRun - last.Text().size();
  return ownRun > joined ? ownRun : std::min({spare, joined, kLongestNewText});
}

void CharsetText::ZeroFill() { std::memset(buffer_, 0, capacity_); }

CharsetString& CharsetString::operator=(const CharsetString& other) {
  // Copies up to the closing 0; the bytes behind it keep what they held.
  Text().Assign(other.Text());
  return *this;
}

void CharsetString::AssignText(std::string_view text, uint8_t charsetCode) {
  Clear();
  Text().AppendRun(text, charsetCode);
}

// The two ways between header texts and the Macintosh strings of stored messages.

namespace {

constexpr std::string_view kUnreadable = "(?)";

template <typename Filter>
Str255 ReadThrough(std::string_view text) {
  Filter filter(std::make_unique<ByteStreamOnMemory>(text));
  char converted[Str255::kCapacity];
  return Str255({converted, filter.Read(converted, sizeof converted)});
}

// The text of a run in the Macintosh set. mac_error when there is no table for its charset.
Str255 ToMac(const CharsetRun& run) {
  std::string_view name = run.CharsetName();
  if (run.CharsetCode() == kCharsetIso2022Jp) return ReadThrough<ISO2022JPToMac>(run.Text());

  Str255 text(run.Text());
  // Codes without a name, such as 28, pass unconverted. An unknown inline name isn't empty and
  // goes on to the table lookup.
  bool isMac = name.empty() || run.CharsetCode() == kCharsetMacAscii;
  if (!isMac) text.Translate(ByteTable::ByteTableFromResource(name, "Apple"), false);
  return text;
}

}  // namespace

Str255 ConstCharsetText::ToMacString() const {
  Str255 result;
  for (CharsetRun run = FirstRun(); !run.IsEnd(); run.Next()) {
    Str255 text;
    try {
      text = ToMac(run);
    } catch (const mac_error&) {
      text = Str255(kUnreadable);
    }
    bool mayBeReplaced = run.CharsetCode() == kCharsetIso2022Jp;
    if (mayBeReplaced && result.Length() + text.Length() > Str255::kCapacity) text = Str255(kUnreadable);
    result.Append(text);
  }
  return result;
}

void CharsetString::FromMacString(const Str255& macText, uint8_t charsetCode) {
  Clear();
  if (macText.IsEmpty()) return;

  Str255 text = macText;
  if (charsetCode != kCharsetIso2022Jp) {
    try {
      text.Translate(ByteTable::ByteTableFromResource("Apple", CharsetNameFromCode(charsetCode)), true);
    } catch (const mac_error&) {
      text.Translate(ByteTable(), true);  // no such table: the bytes stay
    }
  } else if (!IsAscii(macText.View())) {
    text = ReadThrough<MacToISO2022JP>(macText.View());
    // Must not reach the last line: ISO-2022-JP consists of 7-bit bytes, which would be labelled
    // us-ascii there.
    Text().AppendRun(text.View(), kCharsetIso2022Jp);
    return;
  }
  AssignText(text.View(), IsAscii(text.View()) ? kCharsetUsAscii : charsetCode);
}

}  // namespace lark
