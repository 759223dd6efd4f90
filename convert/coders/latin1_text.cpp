/*
 * Brings text in UTF-8 or one of the charsets in the tables down to Windows-1252, and tells UTF-8
 * from other text. A charset from the tables first becomes UTF-8 in a filter of its own, so
 * accents and substitutes are handled in one place, Utf8ToLatin1. There an accent is joined to the
 * letter before it, and another character is converted directly or else replaced by similar text
 * or a question mark. For these charsets the caller's code is set to Latin-1, to match the
 * returned stream.
 */
#include "convert/coders/latin1_text.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_tables.h"
#include "convert/core/find_byte.h"
#include "convert/core/memory_stream.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 4096;
constexpr size_t kLongestCharacter = 4;

bool IsAscii(uint8_t byte) { return byte < 0x80; }
bool IsTrail(uint8_t byte) { return (byte & 0xC0) == 0x80; }

// How many bytes a character takes that begins with this one; 0 when none does.
size_t CharacterSize(uint8_t lead) {
  if (IsAscii(lead)) return 1;
  // 80 to BF only continue a character, C0 and C1 would begin overlong forms, and above F4 lies
  // nothing in Unicode.
  if (lead < 0xC2 || lead > 0xF4) return 0;
  return lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

// The next character of a text that is well formed.
std::string_view TakeCharacter(std::string_view& text) {
  const std::string_view character = text.substr(0, CharacterSize(static_cast<uint8_t>(text[0])));
  text.remove_prefix(character.size());
  return character;
}

using SubstituteMap = std::unordered_map<std::string_view, std::string_view>;

SubstituteMap MakeSubstituteMap() {
  SubstituteMap map;
  for (auto [text, characters] : kSubstitutes) {
    while (!characters.empty()) map.emplace(TakeCharacter(characters), text);
  }
  return map;
}

// UTF-8 sorts by bytes as it does by code points, so comparing strings works as a range check.
bool IsCombiningAccent(std::string_view character) { return character >= "\u0300" && character <= "\u036F"; }

// The letter alone when Latin-1 doesn't have it with this accent.
uint8_t WithAccent(uint8_t letter, std::string_view accent) {
  for (const AccentedLetters& known : kAccentedLetters) {
    const size_t place = known.letters.find(static_cast<char>(letter));
    if (known.accent != accent || place == std::string_view::npos) continue;
    return static_cast<uint8_t>(Utf8ToWindows(known.accented)[place]);
  }
  return letter;
}

// Letters of Greek and all scripts behind it, but not signs and pictures.
bool IsForeignLetter(std::string_view character) {
  // The gap between the ranges leaves out punctuation and symbols. Four-byte characters sort above
  // U+E000 and don't count either.
  return (character >= "\u0370" && character < "\u2000") || (character >= "\u3040" && character < "\uE000");
}

std::string_view SimilarText(std::string_view character) {
  static const SubstituteMap substitutes = MakeSubstituteMap();
  auto found = substitutes.find(character);
  return found == substitutes.end() ? "?" : found->second;
}

class SingleByteToUtf8 : public ByteFilter {
 public:
  SingleByteToUtf8(std::unique_ptr<ByteStream> source, std::string_view characters)
      : ByteFilter(std::move(source)) {
    while (!characters.empty()) characters_.push_back(TakeCharacter(characters));
  }

 protected:
  bool Convert(OutputBlock& out) override {
    const size_t first = 0x100 - characters_.size();
    const std::string_view in = Source().TakeBlock(kBlockSize);
    for (uint8_t byte : in) byte < first ? out.Put(byte) : out.Append(characters_[byte - first]);
    return !in.empty();
  }

 private:
  std::vector<std::string_view> characters_;
};

}  // namespace

std::unique_ptr<ByteStream> ReadAsLatin1(std::unique_ptr<ByteStream> text, uint8_t& charsetCode,
                                         bool* lostWords) {
  auto end = std::ranges::find(kCharsetEnds, charsetCode, &CharsetEnd::charsetCode);
  if (end != std::end(kCharsetEnds)) {
    text = std::make_unique<SingleByteToUtf8>(std::move(text), end->characters);
    // Makes the steps below put Utf8ToLatin1 on top.
    charsetCode = kCharsetUtf8;
  }
  // Text without a telling charset may still be UTF-8, so it is filtered too, but its code stays
  // as given.
  const bool maybeUtf8 = charsetCode == kCharsetUsAscii || charsetCode == kCharsetUnknown;
  if (charsetCode != kCharsetUtf8 && !maybeUtf8) return text;
  if (charsetCode == kCharsetUtf8) charsetCode = kCharsetLatin1;
  return std::make_unique<Utf8ToLatin1>(std::move(text), lostWords);
}

std::string ReadAsLatin1(std::string text, uint8_t& charsetCode) {
  return ReadAsLatin1(std::make_unique<ByteBuffer>(std::move(text)), charsetCode)->ReadToEnd();
}

bool Utf8ToLatin1::Convert(OutputBlock& out) {
  // An accent must find its letter in the block.
  auto isBeforeAccent = [this] { return !Source().AtEnd() && (Source().PeekByte() & 0xFE) == 0xCC; };
  // The block grows past its limit while the next byte is CC or CD, with which U+0300 to U+036F
  // begin.
  while (out.Size() < kBlockSize || isBeforeAccent()) {
    const std::string_view in = Source().PeekBlock();
    if (in.empty()) return false;
    const size_t ascii = FindByte(in, [](auto byte) { return byte >= 0x80; });
    out.Append(in.substr(0, ascii));
    Source().Consume(ascii);
    if (ascii < in.size()) ConvertCharacter(out);
  }
  return true;
}

void Utf8ToLatin1::ConvertCharacter(OutputBlock& out) {
  char bytes[kLongestCharacter] = {static_cast<char>(Source().GetByte())};
  const size_t wanted = CharacterSize(static_cast<uint8_t>(bytes[0]));
  size_t size = 1;
  while (size < wanted && !Source().AtEnd() && IsTrail(Source().PeekByte())) {
    bytes[size++] = static_cast<char>(Source().GetByte());
  }
  const std::string_view character(bytes, size);
  // Bytes that form no whole character go out unchanged, so a lone E9 stays the é of Latin-1.
  if (size != wanted) return out.Append(character);
  if (IsCombiningAccent(character)) {
    if (out.IsEmpty()) return;
    const char& letter = out.Bytes().back();
    // An e followed by U+0301 becomes E9. The new letter is worked out before Advance takes the
    // old one off the block.
    const uint8_t accented = WithAccent(static_cast<uint8_t>(letter), character);
    out.Advance(&letter);
    return out.Put(accented);
  }
  const std::string latin1 = Utf8ToWindows(character);
  // Utf8ToWindows gives a question mark for what it can't convert. A real one is ASCII and never
  // gets here.
  if (latin1 != "?") return out.Append(latin1);
  const std::string_view similar = SimilarText(character);
  out.Append(similar);
  if (lostWords_ && similar == "?" && IsForeignLetter(character)) *lostWords_ = true;
}

bool IsUtf8(std::string_view text) {
  bool isBeyondAscii = false;
  while (!text.empty()) {
    const size_t wanted = CharacterSize(static_cast<uint8_t>(text[0]));
    const std::string_view character = text.substr(0, wanted);
    // A size of 0 must be caught first, as begin() + 1 would lie beyond the end of the empty
    // character.
    if (wanted == 0 || !std::all_of(character.begin() + 1, character.end(), IsTrail)) return false;
    // A character cut off at the end is let through but proves nothing: C3 A9 C3 counts as UTF-8,
    // C3 alone doesn't.
    isBeyondAscii |= wanted > 1 && character.size() == wanted;
    text.remove_prefix(character.size());
  }
  return isBeyondAscii;
}

}  // namespace lark
