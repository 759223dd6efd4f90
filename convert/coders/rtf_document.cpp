/*
 * Builds the parts of an RTF document: the escaped body text, and the tables of fonts and colours
 * that it refers to by number. While the body grows, AddFont and AddColour hand out the numbers
 * for its control words. A number is the place of an entry in its table, so entries must keep
 * their order. Write gives out the tables as they are at that moment, so it has to wait for the
 * last entry, and CopyTo then adds the body.
 */
#include "convert/coders/rtf_document.h"

#include "convert/coders/charset_registry.h"
#include "convert/coders/tag_scanner.h"
#include "convert/core/conversion_params.h"

namespace lark {
namespace {

// "\'e9"
std::string RtfHexEscape(uint8_t byte) {
  // 0xE9 gives "e" from its high four bits and "9" from the low ones.
  constexpr char kDigits[] = "0123456789abcdef";
  return {'\\', '\'', kDigits[byte >> 4], kDigits[byte & 15]};
}

}  // namespace

std::optional<uint8_t> RtfCharacter(std::string_view controlWord) {
  struct Character {
    std::string_view word;
    uint8_t byte;
  };
  constexpr Character kCharacters[] = {{"tab", 0x09},       {"lquote", 0x91},    {"rquote", 0x92},
                                       {"ldblquote", 0x93}, {"rdblquote", 0x94}, {"bullet", 0x95},
                                       {"endash", 0x96},    {"emdash", 0x97}};
  for (const Character& character : kCharacters) {
    if (EqualNoCase(controlWord, character.word)) return character.byte;
  }
  return std::nullopt;
}

void RtfBody::PutChar(uint8_t byte) {
  // PutControl takes the escape as it stands; PutString would escape its backslash again.
  if (byte >= 0x80) return PutControl(RtfHexEscape(byte));
  if (byte == '\\' || byte == '{' || byte == '}') text_.PutChar('\\');
  text_.PutChar(byte);
}

void RtfBody::PutString(std::string_view text) {
  for (uint8_t byte : text) PutChar(byte);
}

void RtfBody::PutControl(std::string_view word, int number) {
  PutControl(word);
  // The blank ends the control word, or digits of the text behind it would join the number.
  PutControl(std::to_string(number) + ' ');
}

void RtfBody::CopyTo(ByteOStream& output) {
  const auto text = text_.Open();
  // The text was escaped when it came in, so the blocks go out unchanged. An empty one marks the
  // end.
  for (std::string_view block; !(block = text->TakeBlock()).empty();) output.Write(block);
}

namespace {

constexpr size_t kLongestFaceName = 31;
// Numbers in RTF have 16 bits. Text that asks for more entries gets number 0.
constexpr size_t kMostEntries = 32767;

struct NamedColour {
  std::string_view name;
  Colour colour;
};
// Fuchsia and magenta share a value, as do aqua and cyan, so AddColour gives both names one
// number.
constexpr NamedColour kNamedColours[] = {
    {"black", {0x00, 0x00, 0x00}},  {"silver", {0xC0, 0xC0, 0xC0}},  {"gray", {0x80, 0x80, 0x80}},
    {"white", {0xFF, 0xFF, 0xFF}},  {"maroon", {0x80, 0x00, 0x00}},  {"red", {0xFF, 0x00, 0x00}},
    {"purple", {0x80, 0x00, 0x80}}, {"fuchsia", {0xFF, 0x00, 0xFF}}, {"magenta", {0xFF, 0x00, 0xFF}},
    {"green", {0x00, 0x80, 0x00}},  {"lime", {0x00, 0xFF, 0x00}},    {"olive", {0x80, 0x80, 0x00}},
    {"yellow", {0xFF, 0xFF, 0x00}}, {"navy", {0x00, 0x00, 0x80}},    {"blue", {0x00, 0x00, 0xFF}},
    {"teal", {0x00, 0x80, 0x80}},   {"aqua", {0x00, 0xFF, 0xFF}},    {"cyan", {0x00, 0xFF, 0xFF}}};

struct FaceSubstitute {
  std::string_view macFace;
  std::string_view windowsFace;
};
constexpr FaceSubstitute kFaceSubstitutes[] = {{"Chicago", "System"},        {"Courier", "Courier New"},
                                               {"Geneva", "MS Sans Serif"},  {"Helvetica", "Arial"},
                                               {"Monaco", "Lucida Console"}, {"New York", "MS Serif"},
                                               {"Palatino", "MS Serif"},     {"Times", "Times New Roman"}};

// The two high digits of a colour component.
std::optional<uint8_t> HexByte(std::string_view digits) {
  // Needs at least two characters; ParseColour checks the length of the text before it cuts out
  // the digits.
  auto high = HexDigitValue(digits[0]), low = HexDigitValue(digits[1]);
  if (!high || !low) return std::nullopt;
  return static_cast<uint8_t>(*high << 4 | *low);
}

std::optional<Colour> ColourFromDigits(std::string_view red, std::string_view green, std::string_view blue) {
  auto r = HexByte(red), g = HexByte(green), b = HexByte(blue);
  if (!r || !g || !b) return std::nullopt;
  return Colour{*r, *g, *b};
}

std::string_view InstalledFace(std::string_view face) {
  // A face that is available keeps its name even when the table has a substitute for it. One that
  // is in neither place also stays as it is.
  if (FontAvailable(face)) return face;
  for (const FaceSubstitute& substitute : kFaceSubstitutes) {
    if (EqualNoCase(face, substitute.macFace)) return substitute.windowsFace;
  }
  return face;
}

}  // namespace

std::optional<Colour> ParseColour(std::string_view text) {
  if (text.size() == 7 && text[0] == '#') {
    return ColourFromDigits(text.substr(1, 2), text.substr(3, 2), text.substr(5, 2));
  }
  // Here a component has four digits: "FFFF,8000,0000" is read at 0, 5 and 10, which gives FF, 80
  // and 00.
  if (text.size() == 14 && text[4] == ',' && text[9] == ',') {
    return ColourFromDigits(text.substr(0, 2), text.substr(5, 2), text.substr(10, 2));
  }
  for (const NamedColour& named : kNamedColours) {
    if (EqualNoCase(text, named.name)) return named.colour;
  }
  return std::nullopt;
}

int RtfTables::AddFont(std::string_view face, uint8_t charsetCode) {
  const bool isJapanese = charsetCode == kCharsetIso2022Jp;
  // The name is cut before the key is made, so faces that agree in their first 31 bytes share an
  // entry.
  FontEntry entry{std::string(InstalledFace(face).substr(0, kLongestFaceName)), isJapanese};
  // "Arial" and "ARIAL" both give the key " ARIAL", while Japanese text gives "JARIAL", because
  // its entry names a charset in the font table and can't serve other text.
  std::string key(1, isJapanese ? 'J' : ' ');
  for (uint8_t letter : entry.faceName) key.push_back(static_cast<char>(ToUpperAscii(letter)));

  auto known = fontNumbers_.find(key);
  if (known != fontNumbers_.end()) return known->second;
  // This comes after the lookup, so known faces keep their numbers once the table is full.
  if (fonts_.size() == kMostEntries) return 0;
  int number = static_cast<int>(fonts_.size());
  fontNumbers_.emplace(std::move(key), number);
  fonts_.push_back(std::move(entry));
  return number;
}

int RtfTables::AddColour(Colour colour) {
  // Each component has a byte of its own, so different colours never share a key: FF, 80 and 00
  // give 0xFF8000.
  const uint32_t key = uint32_t{colour.red} << 16 | uint32_t{colour.green} << 8 | colour.blue;
  auto known = colourNumbers_.find(key);
  if (known != colourNumbers_.end()) return known->second;
  if (colours_.size() == kMostEntries) return 0;
  int number = static_cast<int>(colours_.size());
  colourNumbers_.emplace(key, number);
  colours_.push_back(colour);
  return number;
}

void RtfTables::Write(HtmlWriter& output) const {
  WriteFontTable(output);
  WriteColourTable(output);
}

// An entry looks like "{\f0 Arial;}", or "{\f0\fcharset128 Arial;}" for Japanese. The blank ends
// the control word and isn't part of the name.
void RtfTables::WriteFontTable(HtmlWriter& output) const {
  output.WriteHtmlString("{\\fonttbl");
  for (size_t number = 0; number < fonts_.size(); ++number) {
    output.WriteHtmlString("{\\f");
    output.WriteUncounted(std::to_string(number));
    if (fonts_[number].isJapanese) output.WriteHtmlString("\\fcharset128");
    output.WriteUncounted(" ");
    for (uint8_t byte : fonts_[number].faceName) {
      // In ASCII the braces come behind "z", so the first comparison covers them, which would open
      // or close a group, together with all bytes beyond ASCII.
      if (byte > 'z' || byte == '\\' || byte == '_') {
        output.WriteHtmlString(RtfHexEscape(byte));
      } else {
        output.WriteUncounted({reinterpret_cast<const char*>(&byte), 1});
      }
    }
    output.WriteUncounted(";}");
  }
  output.WriteUncounted("}");
}

void RtfTables::WriteColourTable(HtmlWriter& output) const {
  output.WriteHtmlString("{\\colortbl");
  // Colour entries carry no number: readers count them by their semicolons, so they must go out in
  // the order in which AddColour numbered them. FF, 80 and 00 give "\red255\green128\blue0;".
  for (const Colour& colour : colours_) {
    output.WriteHtmlString("\\red");
    output.WriteUncounted(std::to_string(colour.red));
    output.WriteHtmlString("\\green");
    output.WriteUncounted(std::to_string(colour.green));
    output.WriteHtmlString("\\blue");
    output.WriteUncounted(std::to_string(colour.blue));
    output.WriteUncounted(";");
  }
  output.WriteUncounted("}");
}

}  // namespace lark
