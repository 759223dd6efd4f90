#include "convert/coders/latin1_text.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "convert/coders/byte_converter.h"
#include "convert/coders/charset_registry.h"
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
  if (lead < 0xC2 || lead > 0xF4) return 0;
  return lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

struct Substitute {
  std::string_view text;
  std::string_view characters;  // that it stands for
};
constexpr Substitute kSubstitutes[] = {
    {"A", "ĀĂĄǍ"},
    {"C", "ĆĈĊČ"},
    {"D", "ĎĐ"},
    {"E", "ĒĔĖĘĚ"},
    {"G", "ĜĞĠĢ"},
    {"H", "ĤĦ"},
    {"I", "ĨĪĬĮİǏ"},
    {"J", "Ĵ"},
    {"K", "Ķ"},
    {"L", "ĹĻĽĿŁ"},
    {"N", "ŃŅŇŊ"},
    {"O", "ŌŎŐǑ"},
    {"R", "ŔŖŘ"},
    {"S", "ŚŜŞȘ"},
    {"T", "ŢŤŦȚ"},
    {"U", "ŨŪŬŮŰŲǓ"},
    {"W", "Ŵ"},
    {"Y", "Ŷ"},
    {"Z", "ŹŻ"},
    {"a", "āăąǎ"},
    {"c", "ćĉċč"},
    {"d", "ďđ"},
    {"e", "ēĕėęě"},
    {"g", "ĝğġģ"},
    {"h", "ĥħ"},
    {"i", "ĩīĭįıǐ"},
    {"j", "ĵ"},
    {"k", "ķĸ"},
    {"l", "ĺļľŀł"},
    {"n", "ńņňŋ"},
    {"o", "ōŏőǒ"},
    {"r", "ŕŗř"},
    {"s", "śŝşș"},
    {"t", "ţťŧț"},
    {"u", "ũūŭůűųǔ"},
    {"w", "ŵ"},
    {"y", "ŷ"},
    {"z", "źż"},
    {"SS", "ẞ"},
    {"fi", "ﬁ"},
    {"fl", "ﬂ"},
    {"'", "′‛ʼ"},
    {"\"", "″‟"},
    {"-", "‐‑−"},
    {"\x96", "‒"},
    {"\x97", "―"},
    {"\x95", "●◦▪■‣∙"},
    {" ", "\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u202F\u205F\u3000"},
    // These only say how their neighbours look.
    {"", "\u200B\u200C\u200D\u200E\u200F\u202A\u202B\u202C\u202D\u202E\u2060\uFE0E\uFE0F\uFEFF"},
};

using SubstituteMap = std::unordered_map<std::string_view, std::string_view>;

SubstituteMap MakeSubstituteMap() {
  SubstituteMap map;
  for (auto [text, characters] : kSubstitutes) {
    while (!characters.empty()) {
      const size_t size = CharacterSize(static_cast<uint8_t>(characters[0]));
      map.emplace(characters.substr(0, size), text);
      characters.remove_prefix(size);
    }
  }
  return map;
}

bool IsCombiningAccent(std::string_view character) { return character >= "\u0300" && character <= "\u036F"; }

void PutSimilar(std::string_view character, OutputBlock& out) {
  static const SubstituteMap substitutes = MakeSubstituteMap();
  if (IsCombiningAccent(character)) return;
  auto found = substitutes.find(character);
  out.Append(found == substitutes.end() ? "?" : found->second);
}

constexpr std::array<uint8_t, 256> MakeLatin9Table() {
  std::array<uint8_t, 256> table{};
  for (size_t byte = 0; byte < table.size(); ++byte) table[byte] = static_cast<uint8_t>(byte);
  constexpr uint8_t kExceptions[][2] = {{0xA4, 0x80}, {0xA6, 0x8A}, {0xA8, 0x9A}, {0xB4, 0x8E},
                                        {0xB8, 0x9E}, {0xBC, 0x8C}, {0xBD, 0x9C}, {0xBE, 0x9F}};
  for (auto [latin9, windows] : kExceptions) table[latin9] = windows;
  return table;
}

}  // namespace

std::unique_ptr<ByteStream> ReadAsLatin1(std::unique_ptr<ByteStream> text, uint8_t& charsetCode) {
  switch (charsetCode) {
    case kCharsetUtf8:
      charsetCode = kCharsetLatin1;
      [[fallthrough]];
    case kCharsetUsAscii:
      return std::make_unique<Utf8ToLatin1>(std::move(text));
    case kCharsetLatin9:
      charsetCode = kCharsetLatin1;
      return std::make_unique<ByteConverter>(std::move(text), ByteTable(MakeLatin9Table()),
                                             Unmapped::kWriteNul);
    default:
      return text;
  }
}

bool Utf8ToLatin1::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize) {
    const std::string_view in = Source().PeekBlock();
    if (in.empty()) return false;
    const auto ascii = static_cast<size_t>(std::find_if_not(in.begin(), in.end(), IsAscii) - in.begin());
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
  if (size != wanted) return out.Append(character);
  const std::string latin1 = Utf8ToWindows(character);
  latin1 == "?" ? PutSimilar(character, out) : out.Append(latin1);
}

bool IsUtf8(std::string_view text) {
  bool isBeyondAscii = false;
  while (!text.empty()) {
    const size_t wanted = CharacterSize(static_cast<uint8_t>(text[0]));
    const std::string_view character = text.substr(0, wanted);
    if (wanted == 0 || !std::all_of(character.begin() + 1, character.end(), IsTrail)) return false;
    isBeyondAscii |= wanted > 1 && character.size() == wanted;
    text.remove_prefix(character.size());
  }
  return isBeyondAscii;
}

}  // namespace lark
