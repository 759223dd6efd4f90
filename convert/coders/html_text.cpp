/*
 * Translates between bytes of text and their HTML notation, and writes HTML in lines of moderate
 * length. Three tables, built once, give the text of each byte by charset; reading references
 * searches the Latin-1 table backwards, then a list of further names, while numbers take a path of
 * their own. HtmlWriter uses the same tables for single characters and sends both text and markup
 * through WriteHtmlString, which keeps the column and the last blank from one call to the next.
 * The conversions between points and HTML sizes share one ascending list.
 */
#include "convert/coders/html_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <memory>
#include <unordered_map>

#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/core/memory_stream.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Indexed by byte minus 0xA0, so the order is fixed: "&eacute" stands at 0x49 for byte 0xE9. The
// names lack the semicolon, which writers have to add.
constexpr std::string_view kLatin1Entities[] = {
    "&nbsp",   "&iexcl",  "&cent",   "&pound",  "&curren", "&yen",    "&brvbar", "&sect",   "&uml",
    "&copy",   "&ordf",   "&laquo",  "&not",    "&shy",    "&reg",    "&macr",   "&deg",    "&plusmn",
    "&sup2",   "&sup3",   "&acute",  "&micro",  "&para",   "&middot", "&cedil",  "&sup1",   "&ordm",
    "&raquo",  "&frac14", "&frac12", "&frac34", "&iquest", "&Agrave", "&Aacute", "&Acirc",  "&Atilde",
    "&Auml",   "&Aring",  "&AElig",  "&Ccedil", "&Egrave", "&Eacute", "&Ecirc",  "&Euml",   "&Igrave",
    "&Iacute", "&Icirc",  "&Iuml",   "&ETH",    "&Ntilde", "&Ograve", "&Oacute", "&Ocirc",  "&Otilde",
    "&Ouml",   "&times",  "&Oslash", "&Ugrave", "&Uacute", "&Ucirc",  "&Uuml",   "&Yacute", "&THORN",
    "&szlig",  "&agrave", "&aacute", "&acirc",  "&atilde", "&auml",   "&aring",  "&aelig",  "&ccedil",
    "&egrave", "&eacute", "&ecirc",  "&euml",   "&igrave", "&iacute", "&icirc",  "&iuml",   "&eth",
    "&ntilde", "&ograve", "&oacute", "&ocirc",  "&otilde", "&ouml",   "&divide", "&oslash", "&ugrave",
    "&uacute", "&ucirc",  "&uuml",   "&yacute", "&thorn",  "&yuml"};
static_assert(std::size(kLatin1Entities) == 0x100 - 0xA0);

using CharTexts = std::array<std::string, 256>;

// Every byte as itself, but for those that mean something to HTML.
CharTexts PlainTexts() {
  CharTexts texts;
  // Starts at 1 so that the text of NUL stays empty.
  for (size_t byte = 1; byte < texts.size(); ++byte) texts[byte] = static_cast<char>(byte);
  texts['"'] = "&quot";
  texts['&'] = "&amp";
  texts['<'] = "&lt";
  texts['>'] = "&gt";
  return texts;
}

// Replaces the upper half only, so the four entities of PlainTexts remain. Byte 0xE9 becomes
// "&#233".
CharTexts NumberedTexts() {
  CharTexts texts = PlainTexts();
  for (size_t byte = 0x80; byte < texts.size(); ++byte) texts[byte] = "&#" + std::to_string(byte);
  return texts;
}

// Names overwrite numbers where there are any. The rest of 0x80 to 0x9F keeps its number, such as
// "&#150" for 0x96.
CharTexts Latin1Texts() {
  CharTexts texts = NumberedTexts();
  texts[0x91] = "&lsquo";
  texts[0x92] = "&rsquo";
  texts[0x93] = "&ldquo";
  texts[0x94] = "&rdquo";
  for (size_t byte = 0xA0; byte < texts.size(); ++byte) texts[byte] = kLatin1Entities[byte - 0xA0];
  return texts;
}

const CharTexts& TextsOf(uint8_t charsetCode) {
  // Static, because HtmlCharText hands out views into these strings and HtmlEntityCode keeps such
  // views as keys of its map.
  static const CharTexts latin1 = Latin1Texts(), japanese = PlainTexts(), other = NumberedTexts();
  switch (charsetCode) {
    case kCharsetUsAscii:
    case kCharsetLatin1:
      return latin1;
    case kCharsetIso2022Jp:
      return japanese;
    default:
      return other;
  }
}

}  // namespace

std::string_view HtmlCharText(uint8_t byte, uint8_t charsetCode) { return TextsOf(charsetCode)[byte]; }

namespace {

// The Latin-1 byte of an entity such as "&eacute". Case matters.
std::optional<uint8_t> HtmlEntityCode(std::string_view entity) {
  static const auto codes = [] {
    std::unordered_map<std::string_view, uint8_t> map;
    for (unsigned byte = 1; byte < 256; ++byte) {
      std::string_view text = HtmlCharText(static_cast<uint8_t>(byte), kCharsetLatin1);
      // Bytes that stand for themselves are no entities and stay out of the map.
      if (text.size() > 1) map.emplace(text, static_cast<uint8_t>(byte));
    }
    return map;
  }();
  auto found = codes.find(entity);
  if (found == codes.end()) return std::nullopt;
  return found->second;
}

// Characters that Latin-1 lacks.
struct WideEntity {
  // Without an ampersand, unlike the Latin-1 names, as it is compared with the bare reference.
  std::string_view name;
  uint32_t number;
};
// "apos" is here although ASCII has the character: the byte tables write an apostrophe as itself,
// so the map has no name for it.
constexpr WideEntity kWideEntities[] = {
    {"apos", '\''},    {"OElig", 0x152},   {"oelig", 0x153},   {"Scaron", 0x160},  {"scaron", 0x161},
    {"ensp", 0x2002},  {"emsp", 0x2003},   {"thinsp", 0x2009}, {"zwnj", 0x200C},   {"zwj", 0x200D},
    {"ndash", 0x2013}, {"mdash", 0x2014},  {"sbquo", 0x201A},  {"bdquo", 0x201E},  {"dagger", 0x2020},
    {"bull", 0x2022},  {"hellip", 0x2026}, {"lsaquo", 0x2039}, {"rsaquo", 0x203A}, {"euro", 0x20AC},
    {"trade", 0x2122}, {"minus", 0x2212},
};

// "8217" or "x2019"; 0 for what is no number.
uint32_t ParseNumber(std::string_view digits) {
  const bool isHex = digits.starts_with('x') || digits.starts_with('X');
  if (isHex) digits.remove_prefix(1);
  uint32_t number = 0;
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, isHex ? 16 : 10);
  return error == std::errc() && end == digits.data() + digits.size() ? number : 0;
}

std::optional<std::string> TextOfNumber(uint32_t number) {
  constexpr uint32_t kHighestCharacter = 0x10FFFF;
  if (number == 0 || number > kHighestCharacter) return std::nullopt;
  // The byte is taken over unconverted: 233 gives 0xE9 whatever the charset of the text.
  if (number < 0x100) return std::string(1, static_cast<char>(number));
  std::string text = Utf8ToLatin1(std::make_unique<ByteBuffer>(Utf8Character(number))).ReadToEnd();
  // A real question mark has number 63 and has returned above, so this one is taken to mean that
  // nothing similar exists. An empty text is a valid result and passes.
  if (text == "?") return std::nullopt;
  return text;
}

}  // namespace

std::optional<std::string> HtmlReferenceText(std::string_view reference) {
  if (reference.starts_with('#')) return TextOfNumber(ParseNumber(reference.substr(1)));
  // The keys of the map begin with an ampersand, which the reference lacks.
  if (auto byte = HtmlEntityCode(std::string("&").append(reference))) {
    return std::string(1, static_cast<char>(*byte));
  }
  for (const WideEntity& entity : kWideEntities) {
    if (entity.name == reference) return TextOfNumber(entity.number);
  }
  return std::nullopt;
}

// The result can be longer or shorter than the text: 0xBD becomes "1/2", while a soft hyphen,
// 0xAD, disappears. ASCII bytes pass unchanged.
std::string AsciiLikeness(std::string_view text) {
  static constexpr std::string_view kLikenesses[] = {
      "EUR", "",   "'", "f",   "\"", "...", "+",  "+", "^",  "0/00", "S", "<",  "OE",  "",    "Z",   "",
      "",    "'",  "'", "\"",  "\"", "*",   "-",  "-", "~",  "(TM)", "s", ">",  "oe",  "",    "z",   "Y",
      " ",   "!",  "c", "GBP", "*",  "\\",  "|",  "S", "\"", "(C)",  "a", "<<", "-",   "",    "(R)", "-",
      "o",   "+-", "2", "3",   "'",  "u",   "P",  ".", ",",  "1",    "o", ">>", "1/4", "1/2", "3/4", "?",
      "A",   "A",  "A", "A",   "A",  "A",   "AE", "C", "E",  "E",    "E", "E",  "I",   "I",   "I",   "I",
      "D",   "N",  "O", "O",   "O",  "O",   "O",  "x", "O",  "U",    "U", "U",  "U",   "Y",   "Th",  "ss",
      "a",   "a",  "a", "a",   "a",  "a",   "ae", "c", "e",  "e",    "e", "e",  "i",   "i",   "i",   "i",
      "d",   "n",  "o", "o",   "o",  "o",   "o",  "/", "o",  "u",    "u", "u",  "u",   "y",   "th",  "y"};
  static_assert(std::size(kLikenesses) == 0x80);
  std::string ascii;
  for (uint8_t byte : text) {
    if (byte < 0x80)
      ascii += static_cast<char>(byte);
    else
      ascii += kLikenesses[byte - 0x80];
  }
  return ascii;
}

namespace {

constexpr int kLineLength = 80;
// Entry 0 belongs to HTML size 1. The order must stay ascending for the binary search in
// HtmlSizeFromPoints.
constexpr int kPoints[] = {9, 10, 12, 14, 18, 24, 36};
constexpr int kLargestSize = static_cast<int>(std::size(kPoints));

}  // namespace

void HtmlWriter::WriteHtmlString(std::string_view text) {
  for (uint8_t byte : text) {
    const bool isBlank = byte == ' ';
    // HTML would merge a second blank with the first. As afterBlank_ outlives the call, this also
    // holds for blanks that arrive in separate calls.
    if (isBlank && afterBlank_) {
      WriteNoBreakSpace();
    } else {
      output_.PutChar(byte);
    }
    // A replaced blank counts as one too, so of three blanks the second and the third are both
    // replaced.
    afterBlank_ = isBlank;
    // Breaking only behind a blank leaves words whole, so a long word can run far beyond the
    // limit. A blank as byte 80 doesn't end the line, one as byte 81 does. afterBlank_ stays set
    // over the break, since a blank at the start of the new line would merge as well.
    if (++column_ > kLineLength && isBlank) {
      WriteUncounted("\r\n");
      column_ = 0;
    }
  }
}

// Japanese mail has no byte for it.
void HtmlWriter::WriteNoBreakSpace() {
  // Both ways bypass WriteHtmlString, which counts one column for the blank, even when six bytes
  // are written.
  charsetCode_ == kCharsetIso2022Jp ? WriteUncounted("&nbsp;") : output_.PutChar(0xA0);
}

void HtmlWriter::WriteHtmlChar(uint8_t byte) {
  std::string_view text = HtmlCharText(byte, charsetCode_);
  WriteHtmlString(text);
  // Only entities are longer than one byte. NUL has an empty text and writes nothing.
  if (text.size() > 1) WriteHtmlString(";");
}

void HtmlWriter::WriteUncounted(std::string_view bytes) { output_.Write(bytes); }

// Size 3 gives 12 points; 0 counts as 1 and gives 9, and 10 counts as 7 and gives 36.
int PointsFromHtmlSize(int htmlSize) { return kPoints[std::clamp(htmlSize, 1, kLargestSize) - 1]; }

int HtmlSizeFromPoints(uint8_t points) {
  // Finds the first entry that isn't smaller: 11 points lead to 12, which is size 3. Above 36 the
  // search ends behind the list, and the limit below brings the result back from 8 to 7.
  auto size = std::lower_bound(std::begin(kPoints), std::end(kPoints), points);
  return std::min(static_cast<int>(size - std::begin(kPoints)) + 1, kLargestSize);
}

}  // namespace lark
