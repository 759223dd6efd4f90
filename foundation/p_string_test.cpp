/*
 * Checks PString at its edges: lengths around 255, indexes around the end of the text, and the
 * bytes that are left after it grows or shrinks.
 */
#include "foundation/p_string.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(PString, NeverCutsALongText) {
  PString text(std::string(200, 'a'));
  // 200 + 56 is 256, one more than fits; the 200 + 55 further down gives 255 and does fit.
  EXPECT_THROW(text.AppendCStr(std::string(56, 'b')), pascal_length_error);
  EXPECT_THROW(text.AssignCStr(std::string(256, 'b')), pascal_length_error);
  EXPECT_THROW(text.SetData("b", -1), pascal_length_error);
  EXPECT_THROW(text.Resize(256), pascal_length_error);
  EXPECT_THROW(ConcatPStrings(text, text), pascal_length_error);
  // The refused calls above must have left the length and all 200 characters in place.
  EXPECT_EQ(text, std::string(200, 'a'));

  text.Append(PString(std::string(55, 'b')));
  EXPECT_EQ(text, std::string(200, 'a') + std::string(55, 'b'));
}

TEST(PString, HasNoRoomForATerminatorAfter255Characters) {
  const PString full(std::string(255, 'x'));
  EXPECT_THROW(full.CStr(), pascal_length_error);
  EXPECT_THROW(full.ToStdString(), pascal_length_error);
  EXPECT_THROW(full.CompareCStr("x"), pascal_length_error);
  // Compares through View, which needs no 0 behind the text, where CompareCStr throws.
  EXPECT_TRUE(PStringDiffersCStr(full, "x"));
  EXPECT_STREQ(PString(std::string(254, 'x')).CStr(), std::string(254, 'x').c_str());
}

TEST(PString, ChecksIndexes) {
  PString text = "abc";
  EXPECT_EQ(text.At(2), 'c');
  // Index 3 is the place behind the last character: At answers a 0 there, CharAt refuses it.
  EXPECT_EQ(text.At(3), '\0');
  EXPECT_THROW(text.At(4), pascal_out_of_range);
  EXPECT_THROW(text.At(-1), pascal_out_of_range);
  EXPECT_THROW(text.CharAt(3), pascal_out_of_range);
  text.CharAt(0) = 'X';
  EXPECT_STREQ(text.CStr(), "Xbc");
}

TEST(PString, GrowsShrinksAndCompares) {
  PString text = "abc";
  text.Resize(6, ' ');
  EXPECT_EQ(text, "abc   ");
  text.Resize(2);
  EXPECT_STREQ(text.CStr(), "ab");
  // Three bytes from the length byte on: the length 2, then the two characters that Resize left.
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(text.Bytes()), 3), "\2ab");
  EXPECT_EQ(ConcatPString(text, "\\x"), "ab\\x");
  EXPECT_LT(text.CompareCStr("abc"), 0);
  EXPECT_GT(text.Compare("aa"), 0);
  EXPECT_TRUE(PStringEqualsCStr(text, "ab"));
  // Byte by byte: letters above 127 come last.
  EXPECT_GT(PString("\xE9").CompareCStr("z"), 0);
}

}  // namespace
}  // namespace lark
