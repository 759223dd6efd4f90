/*
 * Checks the string at its limits: the full 255 bytes, positions just past the end, empty input
 * and two-byte characters. After failing edits the text is compared again, since they must leave
 * it unchanged.
 */
#include "convert/core/str255.h"

#include <gtest/gtest.h>

#include "convert/core/byte_table.h"
#include "convert/core/errors.h"
#include "platform/resources.h"

namespace lark {
namespace {

const StringTable kTexts{{4100000001, "short"}, {4100000002, std::string_view("", 0)}};

TEST(Str255, RefusesWhatDoesNotFitAndKeepsItsText) {
  std::string longest(255, 'x');
  Str255 text(longest);
  EXPECT_EQ(text, longest);
  EXPECT_THROW(text.AppendChar('y'), vello_failure);
  EXPECT_THROW(text.AssignBytes(longest + "x"), vello_failure);
  EXPECT_THROW(text.Insert("y", 1), vello_failure);
  // Every x would be doubled, which makes 510 bytes.
  EXPECT_THROW(text.ReplaceAll("x", "yy"), vello_failure);
  EXPECT_EQ(text, longest);

  Str255 half(std::string(128, 'x'));
  // 128 + 128 is one byte more than fits; the 127 appended below fill the string exactly.
  EXPECT_THROW(half.Append(half), vello_failure);
  EXPECT_EQ(half.Length(), 128u);
  half.Append(std::string(127, 'y'));
  EXPECT_EQ(half.Length(), 255u);
}

TEST(Str255, EditsAtPositionsThatCountFromOne) {
  Str255 text("bcd");
  text.Insert("a", 1);
  text.Insert("e", 5);
  EXPECT_EQ(text, "abcde");
  text.Delete(2, 3);
  EXPECT_EQ(text, "ae");
  // Of the two bytes left, the count runs far past the end; the next call even starts past it and
  // does nothing.
  text.Delete(2, 100);
  text.Delete(2, 1);
  EXPECT_EQ(text, "a");
  // Written as a subtraction because 2147483648 doesn't fit an int, and the minus sign would be
  // applied only afterwards.
  text.AssignNumber(-2147483647 - 1);
  EXPECT_EQ(text, "-2147483648");
  text.AssignBytes({});
  text.Append(std::string_view());
  EXPECT_TRUE(text.IsEmpty());
}

TEST(Str255, ReplacesWithoutLookingAtInsertedText) {
  Str255 text("xabab");
  // The inserted text contains the pattern, so searching it again would never end.
  text.ReplaceAll("ab", "abab");
  EXPECT_EQ(text, "xabababab");
  text.ReplaceAll("", "y");
  EXPECT_EQ(text, "xabababab");
}

TEST(Str255, FindsAndAnswersZeroForNone) {
  Str255 text("aaab");
  EXPECT_EQ(text.Find("aab"), 2u);
  EXPECT_EQ(text.Find("ba"), 0u);
  EXPECT_EQ(text.FindChar('a', 2), 2u);
  EXPECT_EQ(text.FindChar('a', 4), 0u);
  EXPECT_EQ(text.FindChar('a', 9), 0u);
  EXPECT_TRUE(Str255Less(Str255("ab"), Str255("abc")));
  // As a signed char \xE9 is negative; as an unsigned byte it comes after "c".
  EXPECT_TRUE(Str255Less(Str255("abc"), Str255("ab\xE9")));
  EXPECT_FALSE(Str255Less(text, text));
}

TEST(Str255, KeepsItsLengthInFrontOfItsBytes) {
  // The length byte says 3, so "def" isn't part of the string.
  Str255 copy = CopyPascalString("\3abcdef");
  EXPECT_EQ(copy, "abc");
  EXPECT_EQ(CopyPascalString(copy.AsStringPtr()), copy);
  PutBytesInStr255(copy, "xy", 1, 3);
  EXPECT_EQ(copy, "axy");
  EXPECT_THROW(PutBytesInStr255(copy, "xy", 2, 3), vello_failure);
  EXPECT_THROW(CopyBytesToStr255(copy, "abcd", 3), vello_failure);
  EXPECT_EQ(copy, "axy");
}

TEST(Str255, LoadsTextsOfTheProgram) {
  Str255 text("old");
  text.LoadResourceString(4100000001);
  EXPECT_EQ(text, "short");
  // This number isn't in kTexts, and the old text must not stay.
  text.LoadResourceString(4100000009);
  EXPECT_EQ(text, "");
}

TEST(Str255, TranslatesAndDropsWhatHasNoImage) {
  const ByteTable& strip = ByteTable::ByteTableBuiltIn(BuiltInTable::kStripEightBit);
  Str255 text("Caf\xE9!");
  text.Translate(strip, true);
  EXPECT_EQ(text, "Caf!");
  text.AssignBytes("\xE9!");
  text.Translate(strip, false);
  // The length is given because the expected text starts with a NUL byte.
  EXPECT_EQ(text, std::string_view("\0!", 2));
}

TEST(Str255, CutsJapaneseTextsBetweenCharacters) {
  Str255 text("ABCD\x82\xA0");
  // The pair starts at the fifth byte, so a cut there drops it whole. Charset 2 below is cut right
  // through it.
  EXPECT_EQ(TruncateStr255Dbcs(text, 25, 5), "ABCD");
  EXPECT_EQ(TruncateStr255Dbcs(text, 29, 6), text);
  EXPECT_EQ(TruncateStr255Dbcs(text, 2, 5), "ABCD\x82");
}

TEST(ShortenFileName, KeepsTheExtensionWherePossible) {
  struct Case {
    std::string_view name;
    size_t maximum;
    std::string_view shortened;
  };
  // In the last case one byte is left for the part before the extension, too little for the
  // two-byte letter it starts with, so only ".exte" remains.
  const Case cases[] = {
      {"letter.txt", 10, "letter.txt"},
      {"letter.txt", 8, "lett.txt"},
      {"seventeen letters", 8, "seventee"},
      {".profile", 4, ".pro"},
      {"letter.extended", 6, "l.exte"},
      {"letter  ", 7, "letter"},
      {"a.b", 0, ""},
      // A Japanese letter of two bytes is left out whole.
      {"ab\x82\xA0"
       "cd.txt",
       7, "ab.txt"},
      {"\x82\xA0"
       "bc.extended",
       6, ".exte"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(ShortenFileName(Str255(c.name), c.maximum), c.shortened);
  }
}

TEST(StripColons, RemovesColonsAndNulBytes) {
  Str255 name(std::string_view("a:b::\0c", 7));
  StripColons(name);
  EXPECT_EQ(name, "abc");
}

}  // namespace
}  // namespace lark
