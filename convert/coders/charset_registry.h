#pragma once

#include <cstdint>
#include <string_view>

namespace lark {

// One byte names the character set of a text wherever texts may be in more than one. These are the codes that
// the engine treats in a way of their own; 3 to 11 are iso-8859-2 to iso-8859-10, 13 to 24 the national
// variants of ISO 646.
inline constexpr uint8_t kCharsetUnknown = 0;
inline constexpr uint8_t kCharsetUsAscii = 1;
inline constexpr uint8_t kCharsetLatin1 = 2;
inline constexpr uint8_t kCharsetLatin2 = 3;
inline constexpr uint8_t kCharsetLatin3 = 4;
inline constexpr uint8_t kCharsetLatin4 = 5;
inline constexpr uint8_t kCharsetLatin5 = 10;  // iso-8859-9, Turkish
inline constexpr uint8_t kCharsetLatin6 = 11;  // iso-8859-10
inline constexpr uint8_t kCharsetMacAscii = 12;
inline constexpr uint8_t kCharsetIso2022Jp = 25;
// What DetectJapaneseEncoding finds. Nothing is written in these, so CharsetNameFromCode has no names for
// them.
inline constexpr uint8_t kCharsetJisEscapes = 26;
inline constexpr uint8_t kCharsetEucJp = 27;
inline constexpr uint8_t kCharsetShiftJis = 28;
inline constexpr uint8_t kCharsetJis0208 = 29;
// Text in these is read as Latin-1 (latin1_text.h) and never written, so they have no names either.
inline constexpr uint8_t kCharsetUtf8 = 30;
inline constexpr uint8_t kCharsetLatin9 = 31;
inline constexpr uint8_t kCharsetWindows1250 = 32;
inline constexpr uint8_t kCharsetMacRoman = 33;

// Text in one of the Japanese encodings, which is read through ISO2022JPToMac.
constexpr bool IsJapaneseText(uint8_t charset) {
  return charset >= kCharsetIso2022Jp && charset <= kCharsetShiftJis;
}

bool IsAscii(std::string_view text);

// Charsets that no table here reads: unknown ones, and those of the iso-8859 family that aren't Latin.
constexpr bool IsForeignCharset(uint8_t charset) {
  return charset == kCharsetUnknown || (charset > kCharsetLatin4 && charset < kCharsetLatin5);
}

// Knows the names above and some others that mailers use for them. Letter case doesn't count; nothing is
// trimmed. kCharsetUnknown for every other name.
uint8_t CharsetCodeFromName(std::string_view name);

// The name for Content-Type parameters, encoded words and conversion tables; empty for codes without one.
std::string_view CharsetNameFromCode(uint8_t code);

// The same for a text that leaves the house. Texts in iso-8859-1 may hold quotes, dashes and the euro sign as
// Windows has them, and other programs find those only under the name of that charset.
std::string_view CharsetNameForText(uint8_t code, std::string_view text);

}  // namespace lark
