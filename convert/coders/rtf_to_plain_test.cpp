/*
 * Runs whole documents through the filter and compares the plain text, from empty input to words
 * and runs longer than the filter's limits.
 */
#include "convert/coders/rtf_to_plain.h"

#include <gtest/gtest.h>

#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

TEST(RtfToPlainFilter, KeepsTheTextOfTheOutermostGroup) {
  struct Case {
    std::string_view rtf;
    std::string_view plain;
  };
  // Longer than the 99 bytes kept of a word; it must vanish together with the blank that ends it.
  const std::string longWord = "{\\rtf1 a\\" + std::string(5000, 'w') + " b}";
  const std::string longText = "{\\rtf1 " + std::string(20'000, 'x') + "}";
  // The case with \'zz yields a zero byte, so its expected text states its length, 7; a bare
  // literal would end there.
  const Case cases[] = {
      {"", ""},
      {"{\\rtf1 Hello}", "Hello"},
      {"{\\rtf1 a\\par b\\line c\\'e9\\lquote x}", "a\rb\rc\xE9\x91x"},
      {"{\\rtf1 {\\b bold} plain\\par}", " plain"},
      {"{\\rtf1{\\fonttbl{\\f0 Arial;}}\\f0 a\\\\\\{\\}\\~\\-b\\'zzc", std::string_view("a\\{}b\0c", 7)},
      {"{\\rtf1 a\\par\r\nb\\LINE\\tab c}", "a\rb\r\tc"},
      {longWord, "ab"},
      {longText, std::string_view(longText).substr(7, 20'000)},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.rtf.substr(0, 80));
    auto filter = [](std::unique_ptr<ByteStream> source) {
      return std::make_unique<RtfToPlainFilter>(std::move(source));
    };
    EXPECT_EQ(RewindableFilterOutput(filter, c.rtf), c.plain);
  }
}

}  // namespace
}  // namespace lark
