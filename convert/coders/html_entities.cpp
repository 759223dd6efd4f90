/*
 * Translates between single bytes and their HTML spelling. Three tables, built once, give each
 * byte's text for Latin-1, Japanese and other charsets. The way back from a name searches a map
 * made from the Latin-1 table, so both directions agree by construction. Numbers take another
 * path, through UTF-8 and the Windows code page. Entities are stored with "&" but without ";", and
 * names must be looked up in that form.
 */
#include "convert/coders/html_entities.h"

#include <array>
#include <string>
#include <unordered_map>

#include "convert/coders/charset_registry.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// The position is the code less 0xA0, so the order matters: "&eacute" is entry 73, for 0xE9.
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
// Catches a lost or doubled entry, but not two that changed places.
static_assert(std::size(kLatin1Entities) == 0x100 - 0xA0);

using CharTexts = std::array<std::string, 256>;

// Every byte as itself, but for those that mean something to HTML.
CharTexts PlainTexts() {
  CharTexts texts;
  // Byte 0 is left out and has an empty text.
  for (size_t byte = 1; byte < texts.size(); ++byte) texts[byte] = static_cast<char>(byte);
  texts['"'] = "&quot";
  texts['&'] = "&amp";
  texts['<'] = "&lt";
  texts['>'] = "&gt";
  return texts;
}

CharTexts NumberedTexts() {
  CharTexts texts = PlainTexts();
  for (size_t byte = 0x80; byte < texts.size(); ++byte) texts[byte] = "&#" + std::to_string(byte);
  return texts;
}

// Names overwrite the numbers put in first, so other codes below 0xA0 keep theirs: 0x80 stays
// "&#128".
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
  static const CharTexts latin1 = Latin1Texts(), japanese = PlainTexts(), other = NumberedTexts();
  switch (charsetCode) {
    case kCharsetUsAscii:
    case kCharsetLatin1:
      return latin1;
    // Here a high byte may be half of a character, so it passes unchanged.
    case kCharsetIso2022Jp:
      return japanese;
    default:
      return other;
  }
}

}  // namespace

// The view points into a static table and stays valid until the program ends.
std::string_view HtmlCharText(uint8_t byte, uint8_t charsetCode) { return TextsOf(charsetCode)[byte]; }

std::optional<uint8_t> HtmlEntityCode(std::string_view entity) {
  static const auto codes = [] {
    std::unordered_map<std::string_view, uint8_t> map;
    for (unsigned byte = 1; byte < 256; ++byte) {
      std::string_view text = HtmlCharText(static_cast<uint8_t>(byte), kCharsetLatin1);
      // Longer texts are the entities; a byte that stands for itself needs no entry. Letter case
      // counts: "&Eacute" and "&eacute" are different keys.
      if (text.size() > 1) map.emplace(text, static_cast<uint8_t>(byte));
    }
    return map;
  }();
  auto found = codes.find(entity);
  if (found == codes.end()) return std::nullopt;
  return found->second;
}

std::optional<uint8_t> HtmlNumberCode(int number) {
  if (number > 0 && number < 0x100) return static_cast<uint8_t>(number);
  // Zero and negative numbers end here too. The upper limit means that three UTF-8 bytes are
  // enough.
  if (number < 0x100 || number > 0xFFFF) return std::nullopt;
  std::string utf8;
  if (number < 0x800) {
    utf8 = {static_cast<char>(0xC0 | number >> 6), static_cast<char>(0x80 | (number & 0x3F))};
  } else {
    // 8217 is 0x2019 and becomes E2 80 99, which Windows has as 0x92.
    utf8 = {static_cast<char>(0xE0 | number >> 12), static_cast<char>(0x80 | (number >> 6 & 0x3F)),
            static_cast<char>(0x80 | (number & 0x3F))};
  }
  uint8_t byte = Utf8ToWindows(utf8)[0];
  // A real question mark, 63, was answered at the top, so here "?" can only mean that the code
  // page lacks the character.
  if (byte == '?') return std::nullopt;
  return byte;
}

}  // namespace lark
