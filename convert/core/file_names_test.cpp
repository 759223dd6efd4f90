#include "convert/core/file_names.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(ShortenFileName, KeepsTheExtensionWherePossible) {
  struct Case {
    std::string_view name;
    size_t maximum;
    std::string_view shortened;
  };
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
