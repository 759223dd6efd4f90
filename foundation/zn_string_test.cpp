/*
 * Checks searching, fields, edits, formatting, error boxes and the stored form of the string
 * class, at the end on a double-byte code page. BoxCounter stands in for the message box handler
 * as long as it lives and counts the string errors. DoubleByte replaces the shared ZnCountry and
 * puts the old one back, so that other tests keep their single-byte setting.
 */
#include "foundation/zn_string.h"

#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

#include "foundation/trans_table.h"
#include "platform/message_box.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Counts the boxes that an operation shows.
class BoxCounter {
 public:
  // SetMessageBoxHandler returns the handler it replaces, which the destructor puts back. The new
  // one captures `this`, so the counter must not be copied or moved.
  BoxCounter() : old_(SetMessageBoxHandler([this](const MessageBoxRequest& box) { return Answer(box); })) {}
  ~BoxCounter() { SetMessageBoxHandler(old_); }
  int Count() const { return count_; }

 private:
  int Answer(const MessageBoxRequest& box) {
    EXPECT_EQ(box.caption, "Attention");
    EXPECT_EQ(box.text, "An internal error occurred in the String Class.");
    EXPECT_EQ(box.type, kBoxTaskModal | kBoxIconError);
    count_++;
    return kAnswerOk;
  }

  int count_ = 0;
  MessageBoxHandler old_;
};

TEST(ZNString, FindsTextAsTheModeAsks) {
  struct Case {
    const char* text;
    const char* sought;
    size_t from;
    FindMode mode;
    size_t start;  // 0: not found
    size_t end;
  };
  // "concat cat" has matches at 4 to 6 and 8 to 10; from 9 on only two characters are left, too
  // few for a third. Whole-word modes pass over "concat" and "cat's" but accept brackets and the
  // ends of the text as borders. \xDC and \xFC are one letter in both cases in Windows-1252.
  const Case cases[] = {
      {"concat cat", "cat", 1, FindMode::kExact, 4, 6},
      {"concat cat", "cat", 5, FindMode::kExact, 8, 10},
      {"concat cat", "cat", 9, FindMode::kExact, 0, 0},
      {"concat cat", "cat", 0, FindMode::kExact, 0, 0},
      {"concat cat", "CAT", 1, FindMode::kExact, 0, 0},
      {"concat cat", "CAT", 1, FindMode::kNoCase, 4, 6},
      {"concat cat", "cat", 1, FindMode::kWholeWord, 8, 10},
      {"concat cat", "CAT", 1, FindMode::kWholeWordNoCase, 8, 10},
      {"cat's cat", "cat", 1, FindMode::kWholeWord, 7, 9},
      {"(cat)", "cat", 1, FindMode::kWholeWord, 2, 4},
      {"M\xDCLL", "m\xFCll", 1, FindMode::kNoCase, 1, 4},
      {"cat", "", 1, FindMode::kExact, 0, 0},
      {"", "cat", 1, FindMode::kExact, 0, 0},
      {"aab", "ab", 1, FindMode::kExact, 2, 3},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.text) + " / " + c.sought);
    size_t start = 0;
    size_t end = 0;
    EXPECT_EQ(ZNString(c.text).Find(c.sought, c.from, c.mode, &start, &end), c.start != 0);
    // Find leaves both variables alone when it fails, so they keep the 0 that such a case expects.
    EXPECT_EQ(start, c.start);
    EXPECT_EQ(end, c.end);
  }
}

TEST(ZNString, TakesFieldsBetweenSeparators) {
  const ZNString text = "a,,c";
  ZNString field = "old";
  // Two separators make three fields, so the fourth is missing and the old text must stay.
  EXPECT_FALSE(text.GetField(field, 4, ','));
  EXPECT_EQ(field, "old");
  const char* fields[] = {"a", "", "c"};
  for (size_t n = 1; n <= 3; n++) {
    EXPECT_TRUE(text.GetField(field, n, ','));
    EXPECT_EQ(field, fields[n - 1]);
  }
  EXPECT_TRUE(text.GetField(field, 1, ';'));
  EXPECT_EQ(field, text);
}

TEST(ZNString, ChangesItsText) {
  ZNString text = "abcd";
  // Three characters take the place of two from position 2 on, so the position behind them is 2 +
  // 3 = 5.
  EXPECT_EQ(text.Replace(2, 3, "XYZ"), 5u);
  EXPECT_EQ(text, "aXYZd");
  // The string is its own argument here, so appending must cope with a source that lies in the
  // text being grown.
  text.AppendString(text);
  EXPECT_EQ(text, "aXYZdaXYZd");
  text.Truncate(2);
  text.AppendChar('!');
  EXPECT_EQ(text, "aX!");

  // The buffer makes the text ten characters long; strcpy fills five and a zero byte, and
  // GetBuffer(0) then cuts the length to 5.
  std::strcpy(text.GetBuffer(10), "short");
  text.GetBuffer(0);
  EXPECT_EQ(text.Length(), 5u);

  text = "  two words  ";
  text.StripChar(' ', kStripEnd);
  EXPECT_EQ(text, "  two words");
  text.StripChar(' ', kStripStart);
  EXPECT_EQ(text, "two words");
  text = "   ";
  // Stripping the end already empties the text, so stripping the start must cope with an empty
  // one.
  text.StripChar(' ', kStripStart | kStripEnd);
  EXPECT_TRUE(text.IsEmpty());
}

TEST(ZNString, ReadsAndGivesLengthPrefixedTexts) {
  EXPECT_EQ(ZNString(std::string(252, 'x')).PascalText(), '\xFC' + std::string(252, 'x'));
  // 0xFD is 253, the largest length byte that PascalText gives.
  EXPECT_EQ(ZNString(std::string(300, 'x')).PascalText(), '\xFD' + std::string(253, 'x'));
  ZNString text;
  // The length byte 3 ends the text before "def".
  text.AssignPascal(reinterpret_cast<const uint8_t*>("\3abcdef"));
  EXPECT_EQ(text, "abc");
}

TEST(ZNString, ReportsStringErrorsAndGoesOn) {
  BoxCounter boxes;
  ZNString text = "abc";
  EXPECT_EQ(text.CharAt(3), 'c');
  EXPECT_EQ(boxes.Count(), 0);
  EXPECT_EQ(text.CharAt(0), '\0');
  EXPECT_EQ(text.CharAt(4), '\0');
  EXPECT_EQ(boxes.Count(), 2);

  // The size is one above the limit, and no such memory lies behind the view. Both calls must
  // therefore compare the size before they read a byte.
  const std::string_view endless("", 0xFFFFFFFE);
  text.Assign(endless);
  text.AppendText(endless);
  EXPECT_EQ(boxes.Count(), 4);
  EXPECT_EQ(text, "abc");
}

TEST(ZNString, FormatsValuesOfAnyWidth) {
  const auto format = [](std::string_view picture, const auto&... values) {
    ZNString text;
    text.Format(picture, values...);
    return std::string(text);
  };
  // 1 << 40 needs more than 32 bits and must come through whole, though "%ld" means a 32-bit
  // number on Windows.
  EXPECT_EQ(format("%ld %ld", int16_t{-1}, int64_t{1} << 40), "-1 1099511627776");
  EXPECT_EQ(format("WinSock error %d (0x%x)", 10061, 10061), "WinSock error 10061 (0x274d)");
  // The same -1 is one byte in the first value and four in the second, hence ff and 4294967295.
  EXPECT_EQ(format("%x %u", int8_t{-1}, -1), "ff 4294967295");
  EXPECT_EQ(format("[%-20s] 100%%", ZNString("short")), "[short               ] 100%");
  EXPECT_EQ(format("%05hd|%.2s|%c", 42, "abc", 'x'), "00042|ab|x");
  // A translated text may ask for the wrong things.
  EXPECT_EQ(format("%s and %d", 7, "text"), "7 and text");
  // The second "%s" finds no value left and the last '%' has no conversion, so both stay.
  EXPECT_EQ(format("%s %s %", "one"), "one %s %");
  EXPECT_EQ(format("%q", 1), "%q");
}

TEST(ZNString, StreamsItsStoredForm) {
  std::stringstream stream;
  WriteBaseString(stream, "id-1");
  // The explicit 8 is needed because the text begins with zero bytes.
  EXPECT_EQ(stream.str(), std::string("\0\0\0\4id-1", 8));
  ZNString text;
  EXPECT_TRUE(ReadBaseString(stream, text).good());
  EXPECT_EQ(text, "id-1");
}

TEST(ZNString, RefusesDamagedStoredForms) {
  // A length cut off after two bytes, five characters claimed with four present, and nearly 4 GB
  // claimed with one present. The last must fail within the first piece of 64 KB.
  for (std::string_view stored : {std::string_view("\0\0", 2), std::string_view("\0\0\0\5abcd", 8),
                                  std::string_view("\xFF\xFF\xFF\xF0\x61", 5)}) {
    std::istringstream stream{std::string(stored)};
    ZNString text = "old";
    EXPECT_TRUE(ReadBaseString(stream, text).fail());
    EXPECT_TRUE(text.IsEmpty());
  }
}

class DoubleByte : public testing::Test {
 protected:
  // Members are set up before this body runs, so singleByte_ already holds the old setting when
  // the shared one is replaced.
  DoubleByte() {
    home_.Write("Windows\\SYSTEM.INI", "[boot_description]\ncodepage=932\n");
    ZnCountry::Instance() = ZnCountry();
  }
  ~DoubleByte() override { ZnCountry::Instance() = singleByte_; }

  TemporaryHome home_;
  ZnCountry singleByte_ = ZnCountry::Instance();
};

TEST_F(DoubleByte, NeverSplitsACharacter) {
  ASSERT_FALSE(ZnCountry::Instance().IsSingleByte());
  ZNString text = "a\x83\x41\x83\x41";
  // The second byte of the first pair looks like a letter.
  size_t start = 0;
  EXPECT_FALSE(text.Find("A", 1, FindMode::kExact, &start));
  // Four bytes would end between the two halves of the second pair, so only three stay.
  text.Truncate(4);
  EXPECT_EQ(text, "a\x83\x41");
}

}  // namespace
}  // namespace lark
