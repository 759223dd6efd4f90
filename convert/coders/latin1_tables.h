/*
 * Holds the tables by which text in other charsets is brought down to Windows-1252. Characters are
 * strung together without separators and taken apart by the length of each UTF-8 sequence, so the
 * strings must be well formed. Among the substitutes the order within a row has no meaning. In the
 * other two tables the place is the link, between a letter and its accented form or between a
 * character and its byte value.
 */
#pragma once

#include <cstdint>
#include <string_view>

#include "convert/coders/charset_registry.h"

namespace lark {

// What stands for characters that Latin-1 lacks. Texts are in Windows-1252, characters in UTF-8.
struct Substitute {
  // Can be longer than one character, as for ligatures, or empty, which makes the characters
  // vanish. Those above 7F are written as bytes, since the text goes out as it stands.
  std::string_view text;
  // A character listed in two rows would get the text of the first one.
  std::string_view characters;
};
inline constexpr Substitute kSubstitutes[] = {
    {"A", "ĀĂĄǍẠẢẤẦẨẪẬẮẰẲẴẶ"},
    {"C", "ĆĈĊČ"},
    {"D", "ĎĐ"},
    {"E", "ĒĔĖĘĚẸẺẼẾỀỂỄỆ"},
    {"G", "ĜĞĠĢ"},
    {"H", "ĤĦ"},
    {"I", "ĨĪĬĮİǏỈỊ"},
    {"J", "Ĵ"},
    {"K", "Ķ"},
    {"L", "ĹĻĽĿŁ"},
    {"N", "ŃŅŇŊ"},
    {"O", "ŌŎŐǑỌỎỐỒỔỖỘỚỜỞỠỢƠ"},
    {"R", "ŔŖŘ"},
    {"S", "ŚŜŞȘ"},
    {"T", "ŢŤŦȚ"},
    {"U", "ŨŪŬŮŰŲǓỤỦỨỪỬỮỰƯ"},
    {"W", "ŴẀẂẄ"},
    {"Y", "ŶỲỴỶỸ"},
    {"Z", "ŹŻ"},
    {"a", "āăąǎạảấầẩẫậắằẳẵặ"},
    {"c", "ćĉċč"},
    {"d", "ďđ"},
    {"e", "ēĕėęěẹẻẽếềểễệ"},
    {"g", "ĝğġģ"},
    {"h", "ĥħ"},
    {"i", "ĩīĭįıǐỉị"},
    {"j", "ĵ"},
    {"k", "ķĸ"},
    {"l", "ĺļľŀł"},
    {"n", "ńņňŋ"},
    {"o", "ōŏőǒọỏốồổỗộớờởỡợơ"},
    {"r", "ŕŗř"},
    {"s", "śŝşș"},
    {"t", "ţťŧț"},
    {"u", "ũūŭůűųǔụủứừửữựư"},
    {"w", "ŵẁẃẅ"},
    {"y", "ŷỳỵỷỹ"},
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

// File names from a Macintosh have each accent as a character of its own behind the letter.
struct AccentedLetters {
  std::string_view accent;
  std::string_view letters;
  // Converted to Windows-1252 and then read at the index of the letter, so each character here
  // must exist there as one byte. With the acute accent e has index 7, as has é.
  std::string_view accented;  // in the same order
};
inline constexpr AccentedLetters kAccentedLetters[] = {
    {"\u0300", "AEIOUaeiou", "ÀÈÌÒÙàèìòù"},
    {"\u0301", "AEIOUYaeiouy", "ÁÉÍÓÚÝáéíóúý"},
    {"\u0302", "AEIOUaeiou", "ÂÊÎÔÛâêîôû"},
    {"\u0303", "ANOano", "ÃÑÕãñõ"},
    {"\u0308", "AEIOUYaeiouy", "ÄËÏÖÜŸäëïöüÿ"},
    {"\u030A", "Aa", "Åå"},
    {"\u030C", "SZsz", "ŠŽšž"},
    {"\u0327", "Cc", "Çç"},
};

// The characters of the last bytes of a charset, in UTF-8. The bytes before them are as in Latin-1.
struct CharsetEnd {
  uint8_t charsetCode;
  // The last one belongs to FF, and the count gives the first: 96 characters begin at A0, 128 at
  // 80. Bytes without a character need U+FFFD as a filler, or those before them would shift.
  std::string_view characters;
};
inline constexpr CharsetEnd kCharsetEnds[] = {
    {kCharsetLatin2,
     "\u00A0Ą˘Ł¤ĽŚ§¨ŠŞŤŹ\u00ADŽŻ°ą˛ł´ľśˇ¸šşťź˝žżŔÁÂĂÄĹĆÇČÉĘËĚÍÎĎĐŃŇÓÔŐÖ×ŘŮÚŰÜÝŢßŕáâăäĺćçčéęëěíîďđńňóôőö÷řůúűü"
     "ýţ˙"},
    {kCharsetLatin3,
     "\u00A0Ħ˘£¤\uFFFDĤ§¨İŞĞĴ\u00AD\uFFFDŻ°ħ²³´µĥ·¸ışğĵ½\uFFFDżÀÁÂ\uFFFDÄĊĈÇÈÉÊËÌÍÎÏ\uFFFDÑÒÓÔĠÖ×ĜÙÚÛÜŬŜßàáâ"
     "\uFFFDäċĉçèéêëìíîï\uFFFDñòóôġö÷ĝùúûüŭŝ˙"},
    {kCharsetLatin4,
     "\u00A0ĄĸŖ¤ĨĻ§¨ŠĒĢŦ\u00ADŽ¯°ą˛ŗ´ĩļˇ¸šēģŧŊžŋĀÁÂÃÄÅÆĮČÉĘËĖÍÎĪĐŅŌĶÔÕÖ×ØŲÚÛÜŨŪßāáâãäåæįčéęëėíîīđņōķôõö÷øųúûü"
     "ũū˙"},
    {kCharsetLatin5,
     "\u00A0¡¢£¤¥¦§¨©ª«¬\u00AD®¯°±²³´µ¶·¸¹º»¼½¾¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏĞÑÒÓÔÕÖ×ØÙÚÛÜİŞßàáâãäåæçèéêëìíîïğñòóôõö÷øùúûü"
     "ışÿ"},
    {kCharsetLatin6,
     "\u00A0ĄĒĢĪĨĶ§ĻĐŠŦŽ\u00ADŪŊ°ąēģīĩķ·ļđšŧž―ūŋĀÁÂÃÄÅÆĮČÉĘËĖÍÎÏÐŅŌÓÔÕÖŨØŲÚÛÜÝÞßāáâãäåæįčéęëėíîïðņōóôõöũøųúûü"
     "ýþĸ"},
    {kCharsetLatin9,
     "\u00A0¡¢£€¥Š§š©ª«¬\u00AD®¯°±²³Žµ¶·ž¹º»ŒœŸ¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖ×ØÙÚÛÜÝÞßàáâãäåæçèéêëìíîïðñòóôõö÷øùúûü"
     "ýþÿ"},
    {kCharsetWindows1250,
     "€\uFFFD‚\uFFFD„…†‡\uFFFD‰Š‹ŚŤŽŹ\uFFFD‘’“”•–—\uFFFD™š›śťžź\u00A0ˇ˘Ł¤Ą¦§¨©Ş«¬\u00AD®Ż°±˛ł´µ¶·¸ąş»Ľ˝ľżŔÁÂĂ"
     "ÄĹĆÇČÉĘËĚÍÎĎĐŃŇÓÔŐÖ×ŘŮÚŰÜÝŢßŕáâăäĺćçčéęëěíîďđńňóôőö÷řůúűüýţ˙"},
    {kCharsetMacRoman,
     "ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ‡·"
     "‚„‰ÂÊÁËÈÍÎÏÌÓÔ\uFFFDÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ"},
};

}  // namespace lark
