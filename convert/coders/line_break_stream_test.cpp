/*
 * Checks where long lines are broken and that links stay whole. Each text goes through a
 * LineBreakStream with a given limit, and the output is compared byte for byte; the last test
 * tries limits from the smallest to nearly the largest that 16 bits hold.
 */
#include "convert/coders/line_break_stream.h"

#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

std::string Broken(std::string_view text, int16_t lineLength) {
  return RewindableFilterOutput(
      [=](auto source) { return std::make_unique<LineBreakStream>(std::move(source), lineLength); }, text);
}

TEST(LineBreakStream, BreaksAtALateBlankOrAtTheLimit) {
  struct Case {
    const char* what;
    std::string text;
    std::string broken;
  };
  // With a limit of 10 the last third starts at 2 * 10 / 3 = 6. The blank at 7 becomes the line
  // end, and the two letters already copied behind it aren't counted, so twelve stand on the next
  // line. The blank at 4 comes too early.
  const Case cases[] = {
      {"late blank", "aaaaaaa bbbbbbbbbbbbbb\r", "aaaaaaa\rbbbbbbbbbbbb\rbb\r"},
      {"early blank", "aaaa bbbbbbbbbb\r", "aaaa bbbbb\rbbbbb\r"},
      {"exactly full", "aaaaaaaaaa\r\raaaaaaa aa\r", "aaaaaaaaaa\r\raaaaaaa aa\r"},
      {"the last line ends with the text", "aaaaaaa aa", "aaaaaaa aa"},
      {"a pair across the limit", "aaaaaaaaa\x82\xA0\x62\r", "aaaaaaaaa\x82\xA0\r\x62\r"},
      {"a last letter that could begin a pair", "Caf\xE9", "Caf\xE9"},
      {"such a letter before a line end", "Caf\xE9\rx", "Caf\xE9\rx"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Broken(c.text, 10), c.broken);
  }
}

// Readers open what stands on the first line.
TEST(LineBreakStream, SplitsNoLink) {
  const std::string link = "https://example.org/a/b/c.html";
  struct Case {
    std::string text;
    std::string broken;
  };
  // With a limit of 20 the second text is first cut behind "ht", which doesn't show a link yet,
  // and breaks at its blank. The next 20 bytes hold "://", so the rest of the link is copied
  // whole.
  const Case cases[] = {
      {"See the page " + link + " now\r", "See the page\r" + link + "\rnow\r"},
      {"See all the pages " + link + "\r\rx\r", "See all the pages\r" + link + "\r\rx\r"},
      {link + " \rx\r", link + "\rx\r"},
      {"  " + link, "  " + link},
      {"See \xD2" + link + "\xD3 now", "See\r\xD2" + link + "\xD3 now"},
      {"\x82\xA0" + link + "\x82\xA0", "\x82\xA0" + link + "\x82\xA0"},
  };
  for (const Case& c : cases) EXPECT_EQ(Broken(c.text, 20), c.broken);
}

TEST(LineBreakStream, TakesEveryLimitThatSettingsAllow) {
  // Longer than the greatest limit below, so that each one causes a break.
  const std::string line(40000, 'a');
  for (int16_t limit : {1, 2, 254, 300, 32766}) {
    SCOPED_TRACE(limit);
    std::string broken = Broken(line, limit);
    EXPECT_EQ(broken.find('\r'), std::max<size_t>(static_cast<size_t>(limit), 2));
    std::erase(broken, '\r');
    EXPECT_EQ(broken, line);
  }
}

}  // namespace
}  // namespace lark
