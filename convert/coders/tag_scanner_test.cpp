/*
 * Checks the scanners on short literals, looking both at the value returned and at what is left
 * unread. The remainder matters because callers read on from there, so several tests make one call
 * after another on the same input.
 */
#include "convert/coders/tag_scanner.h"

#include <gtest/gtest.h>

#include "convert/coders/rtf_test_support.h"

namespace lark {
namespace {

TEST(TagScanner, ReadsAttributes) {
  // The closing quote stands in the middle of the first value, and LAST has no equals sign.
  std::string_view rest = " ALT = \"a b\"c SRC=x.gif LAST";
  EXPECT_EQ(ReadAttributeName(rest), "ALT");
  EXPECT_EQ(ReadAttributeValue(rest), "a bc");
  EXPECT_EQ(ReadAttributeName(rest), "SRC");
  EXPECT_EQ(ReadAttributeValue(rest), "x.gif");
  EXPECT_EQ(ReadAttributeName(rest), "LAST");
  EXPECT_EQ(ReadAttributeValue(rest), "");
  EXPECT_EQ(rest, "");
}

TEST(TagScanner, FindsLinkTargets) {
  EXPECT_EQ(ReadHref(" href = \"x.html\" TARGET=y"), "x.html");
  EXPECT_EQ(ReadHref(" HREF=x.html TARGET=y"), "x.html");
  EXPECT_EQ(ReadHref(" HREF='a b.html' TARGET=y"), "a b.html");
  EXPECT_EQ(ReadHref(" HREF=\"#top\""), "");
  EXPECT_EQ(ReadHref(" NAME=a HREF=x"), "x");
  EXPECT_EQ(ReadHref(" NAME=a"), "");
}

TEST(TagScanner, ReadsTagsUpToALimit) {
  TextInput tag("old>rest");
  EXPECT_EQ(ReadTagText(tag, 'b'), "bold");
  EXPECT_EQ(tag.Rest(), "rest");
  EXPECT_EQ(ReadTagText(tag, '>'), "");
  // One x is passed in and 60 more are read before the limit of 61 stops the reader. Of the 70
  // bytes in the input, 10 are left.
  TextInput longTag(std::string(69, 'x') + ">");
  EXPECT_EQ(ReadTagText(longTag, 'x'), std::nullopt);
  EXPECT_EQ(longTag.Rest().size(), 10u);
}

TEST(TagScanner, ReadsParameters) {
  TextInput input("\r\n <Param>  Times New\r\nRoman</pARAM>x");
  EXPECT_TRUE(ReadParamOpen(input));
  EXPECT_EQ(ReadParamValue(input), "Times New Roman");
  EXPECT_EQ(input.Rest(), "x");
  TextInput otherTag("Times</bold>");
  EXPECT_EQ(ReadParamValue(otherTag), std::nullopt);
  TextInput tooLong(std::string(81, 'x') + "</param>");
  EXPECT_EQ(ReadParamValue(tooLong), std::nullopt);
}

}  // namespace
}  // namespace lark
