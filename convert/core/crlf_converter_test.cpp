/*
 * Runs a table of short texts through the converter, a row for each mix of line end, dot handling
 * and prefix.
 */
#include "convert/core/crlf_converter.h"

#include <gtest/gtest.h>

#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

TEST(CRLFConverter, GivesEveryLineTheSameEnd) {
  struct Case {
    std::string_view in;
    LineEnd lineEnd;
    DotHandling dots;
    const char* prefix;
    std::string_view out;
  };
  using enum DotHandling;
  // "\n\r" is two line ends, so "d\n\re" gains an empty line. With kRemove, "...b" after CR LF
  // loses one dot, while "..e" after a lone LF and "..f" after a lone CR keep both. A prefix goes
  // before empty lines too, but not behind the final line end, nor into LF output.
  const Case cases[] = {
      {"a\nb\rc\r\nd\n\re", LineEnd::kCrLf, kNone, "", "a\r\nb\r\nc\r\nd\r\n\r\ne"},
      {"a\r\r\nb\r", LineEnd::kCr, kNone, "", "a\r\rb\r"},
      {"a\r\nb\rc", LineEnd::kLf, kNone, "", "a\nb\nc"},
      {"a\r\n\n", LineEnd::kLf, kNone, "", "a\n\n"},

      {".a\r\n..b\n.c.d\n.", LineEnd::kCrLf, kAdd, "", "..a\r\n...b\r\n..c.d\r\n.."},
      {".a\r.b", LineEnd::kCr, kAdd, "", ".a\r.b"},
      {".a\r.b", LineEnd::kLf, kAdd, "", ".a\n.b"},

      {"..a\r\n...b\r\nc..d\n..e\r..f", LineEnd::kCr, kRemove, "", ".a\r..b\rc..d\r..e\r..f"},
      {".a\r\n.\r\n..", LineEnd::kCr, kRemove, "", ".a\r.\r."},

      {"a\r\n\r\nb\r\n", LineEnd::kCr, kNone, " ", " a\r \r b\r"},
      {"a\n.b", LineEnd::kCrLf, kAdd, "> ", "> a\r\n> .b"},
      {"a\nb", LineEnd::kLf, kNone, " ", "a\nb"},
      {"", LineEnd::kCr, kNone, " ", ""},
  };
  for (const Case& c : cases) {
    // Names the input of a row that fails.
    SCOPED_TRACE(c.in);
    MakeFilter converter = [&](auto source) {
      return std::make_unique<CRLFConverter>(std::move(source), c.lineEnd, c.dots, c.prefix);
    };
    EXPECT_EQ(RewindableFilterOutput(converter, c.in), c.out);
  }
}

}  // namespace
}  // namespace lark
