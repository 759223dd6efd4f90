#include "platform/text_tables.h"

#include <gtest/gtest.h>

#include "platform/settings.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(TextTables, TranslateBetweenWindowsAndMacWithoutLoss) {
  EXPECT_EQ(kWindowsToMac[0xE9], 0x8E);
  EXPECT_EQ(kWindowsToMac[0x80], 0xAD);
  EXPECT_EQ(kMacToWindows[0xDB], 0xA4);
  for (int i = 0; i < 256; i++) EXPECT_EQ(kMacToWindows[kWindowsToMac[i]], i);
}

TEST(TextTables, ConvertToUtf8AndBack) {
  EXPECT_EQ(WindowsToUtf8("M\xFCller \x80"), "M\xC3\xBCller \xE2\x82\xAC");
  EXPECT_EQ(MacToUtf8("M\x9Fller"), "M\xC3\xBCller");
  std::string all;
  for (int i = 0; i < 256; i++) all += static_cast<char>(i);
  EXPECT_EQ(Utf8ToWindows(WindowsToUtf8(all)), all);
}

TEST(TextTables, ShowWhatWindowsLacksAsQuestionMarks) {
  struct Case {
    const char* what;
    std::string_view utf8;
    std::string_view text;
  };
  const Case cases[] = {
      {"Cyrillic letters", "\xD1\x8E\xD1\x80", "??"},
      {"a character of four bytes", "a\xF0\x9F\x93\xA7z", "a?z"},
      {"a lone lead byte", "a\xC3", "a?"},
      {"a lead byte before a letter", "\xC3(", "?("},
      {"a slash in too many bytes", "\xC0\xAF", "??"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Utf8ToWindows(c.utf8), c.text);
  }
}

TEST(TextTables, KnowTheCaseOfAllLetters) {
  std::string text = "az\xE9\x9A\x9C\x9E\xFF\xF7\xDF\x83";
  CharUpperBuff(text.data(), text.size());
  EXPECT_EQ(text, "AZ\xC9\x8A\x8C\x8E\x9F\xF7\xDF\x83");
  CharLowerBuff(text.data(), text.size());
  EXPECT_EQ(text, "az\xE9\x9A\x9C\x9E\xFF\xF7\xDF\x83");
}

TEST(TextTables, CompareTexts) {
  EXPECT_LT(CompareText("Zebra", "ant"), 0);
  EXPECT_GT(CompareText("\xE9", "z"), 0);
  EXPECT_LT(CompareText("ab", "abc"), 0);
  EXPECT_EQ(CompareText("ab", "ab"), 0);
  EXPECT_TRUE(StringEqualsNoCase("M\xFCller", "MULLER"));
  EXPECT_TRUE(StringEqualsNoCase("\x9A\x9E\xFF", "SZY"));
  EXPECT_FALSE(StringEqualsNoCase("Muller", "Mullers"));
  EXPECT_FALSE(StringEqualsNoCase("\xF8", "o"));
}

TEST(TextTables, TakeTheCodePageFromEitherSection) {
  TemporaryHome home;
  EXPECT_EQ(AnsiCodePage(), 1252);
  WritePrivateProfileString("boot.description", "codepage", "437", "SYSTEM.INI");
  EXPECT_EQ(AnsiCodePage(), 1252);
  WritePrivateProfileString("boot_description", "codepage", "932", "SYSTEM.INI");
  EXPECT_EQ(AnsiCodePage(), 932);
}

}  // namespace
}  // namespace lark
