/*
 * Checks that other charsets come out as Latin-1 with the Windows characters between 0x80 and
 * 0x9F, and that the charset code follows. Most cases run through the stream form of ReadAsLatin1,
 * while the flag for lost words is tested on Utf8ToLatin1 directly and IsUtf8 by itself.
 */
#include "convert/coders/latin1_text.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

std::string Latin1(std::string_view text, uint8_t charset = kCharsetUtf8) {
  return RewindableFilterOutput(
      [charset](std::unique_ptr<ByteStream> source) {
        // ReadAsLatin1 writes to the code, so each stream that is made begins with a fresh copy.
        uint8_t code = charset;
        return ReadAsLatin1(std::move(source), code);
      },
      text);
}

TEST(Latin1Text, FindsALikenessForEveryCharacter) {
  struct Case {
    std::string_view utf8, latin1;
  };
  // An accent behind its letter joins it where Latin-1 has the pair and vanishes elsewhere, so x
  // with U+0308 gives a plain x. A character like nothing gives one question mark, however many
  // bytes it has. The literal "L\xF3" stops before "dz", because the d would count as a hex digit.
  const Case cases[] = {
      {"a é ÿ", "a \xE9 \xFF"},
      {"“x” ‘y’ – — … € •", "\x93x\x94 \x91y\x92 \x96 \x97 \x85 \x80 \x95"},
      {"Łódź Ćevapčići ğüş Ţ",
       "L\xF3"
       "dz Cevapcici g\xFCs T"},
      {"e\u0301a\u0300 U\u0308o\u0323\u0302x\u0308 \u0301", "\xE9\xE0 \xDC\xF4x "},
      {"a\u2009b\u200B\uFEFFc‐d", "a bc-d"},
      {"日本 😀", "?? ?"},
      {"\xE9t\xE9 \xC3", "\xE9t\xE9 \xC3"},
      {"\xE2\x82x\xF8", "\xE2\x82x\xF8"},
  };
  for (const Case& c : cases) EXPECT_EQ(Latin1(c.utf8), c.latin1) << c.utf8;
}

TEST(Latin1Text, ReadsCharsetsOfOneByte) {
  EXPECT_EQ(Latin1("\xA4\xBD\xE9", kCharsetLatin9), "\x80\x9C\xE9");
  EXPECT_EQ(Latin1("\xA3\xF3\x64\xBC \xB9\x93", kCharsetLatin2), "L\xF3\x64z \x9A\x93");
  EXPECT_EQ(Latin1("\x8A\x9C\xB9\x93\xFF", kCharsetWindows1250), "\x8Asa\x93?");
  EXPECT_EQ(Latin1("\xDD\xFE\xFC", kCharsetLatin5), "Is\xFC");
  EXPECT_EQ(Latin1("\x9F\xA7\xDB", kCharsetMacRoman), "\xFC\xDF\x80");
}

TEST(Latin1Text, TellsWhenWordsGetLost) {
  // The emoji becomes a question mark too, yet doesn't count as a lost word.
  for (auto [text, isLost] :
       {std::pair("żółć “5 €” 😀 ✓ Việt", false), std::pair("a мир", true), std::pair("日", true)}) {
    bool lostWords = false;
    Utf8ToLatin1(std::make_unique<ByteStreamOnMemory>(text), &lostWords).SkipToEnd();
    EXPECT_EQ(lostWords, isLost) << text;
  }
}

TEST(Latin1Text, LeavesOtherCharsetsAlone) {
  EXPECT_EQ(Latin1("\xC3\xA9", kCharsetLatin1), "\xC3\xA9");
  for (uint8_t code : {kCharsetUsAscii, kCharsetUnknown})
    EXPECT_EQ(Latin1("\xC3\xA9 \xE9", code), "\xE9 \xE9");
  // The result is dropped unread, so the code has to change within the call itself.
  uint8_t charset = kCharsetUtf8;
  ReadAsLatin1(std::make_unique<ByteStream>(), charset);
  EXPECT_EQ(charset, kCharsetLatin1);
}

TEST(Latin1Text, TellsUtf8FromOtherText) {
  for (const char* text : {"é", "a €", "😀", "é\xC3"}) EXPECT_TRUE(IsUtf8(text)) << text;
  // The last text is a Shift-JIS pair: both bytes could only continue a UTF-8 character, not begin
  // one.
  for (const char* text : {"", "abc", "\xE9", "\x8E\x8E", "\xC3(", "é \xE9t", "\x82\xA0"}) {
    EXPECT_FALSE(IsUtf8(text)) << text;
  }
}

}  // namespace
}  // namespace lark
