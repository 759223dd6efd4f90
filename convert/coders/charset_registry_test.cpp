/*
 * Checks the lookups by name and by code, and that the two agree for all 256 codes.
 */
#include "convert/coders/charset_registry.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(CharsetRegistry, KnowsExactNamesInAnyLetterCase) {
  struct Case {
    std::string_view name;
    int code;
  };
  // Apart from letter case the match is exact: a leading space, quotes or a padded number give 0.
  const Case cases[] = {
      {"US-ASCII", 1},     {"Iso-8859-1", 2}, {"iso-8859-10", 11}, {"SEN_850200_b", 13}, {"ISO-2022-JP", 25},
      {"JIS-0208", 29},    {"", 0},           {" us-ascii", 0},    {"iso-8859-16", 0},   {"iso-8859-01", 0},
      {"\"us-ascii\"", 0}, {"UTF-8", 30},     {"Windows-1252", 2}, {"Shift_JIS", 28}};
  for (const Case& c : cases) EXPECT_EQ(CharsetCodeFromName(c.name), c.code) << c.name;
}

TEST(CharsetRegistry, NamesLeadBackToTheirCodes) {
  // An int, since a uint8_t would wrap after 255 and the loop would not end.
  for (int code = 0; code < 256; ++code) {
    std::string_view name = CharsetNameFromCode(static_cast<uint8_t>(code));
    bool isNamed = (code >= 1 && code <= 25) || code == 29;
    EXPECT_EQ(!name.empty(), isNamed) << code;
    // A code without a name gives the empty one, which leads to 0.
    EXPECT_EQ(CharsetCodeFromName(name), isNamed ? code : 0);
  }
  EXPECT_EQ(CharsetNameFromCode(1), "US-Ascii");
}

}  // namespace
}  // namespace lark
