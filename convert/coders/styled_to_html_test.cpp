/*
 * Converts short RTF strings in memory and compares the HTML, either whole or by a piece that must
 * occur in it. HtmlOf runs one conversion and also checks the converter's answer; TextOf builds on
 * it and strips the markup, so that tests of the text don't depend on the tags around it. The
 * tables of cases add their RTF to the trace, so that a failure names its input.
 */
#include "convert/coders/styled_to_html.h"

#include "convert/coders/charset_registry.h"
#include "convert/coders/rtf_test_support.h"

namespace lark {
namespace {

std::string HtmlOf(std::string_view rtf, uint8_t charsetCode = kCharsetLatin1) {
  TextInput input(rtf);
  TextOutput output;
  // The answer must be true exactly when the text begins with a brace, so both "" and "no rtf"
  // must give false.
  EXPECT_EQ(WriteStyledTextAsHtml(input, output, charsetCode), rtf.starts_with('{'));
  return output.text;
}

// The HTML without its tags and line ends.
std::string TextOf(std::string_view rtf, uint8_t charsetCode = kCharsetLatin1) {
  std::string text;
  bool inTag = false;
  for (char c : HtmlOf(rtf, charsetCode)) {
    // The test for '<' comes before the append and the one for '>' after it, so both brackets go
    // with the tag. A '<' of the text itself arrives as an entity and can't open one.
    if (c == '<') inTag = true;
    if (!inTag && c != '\r' && c != '\n') text += c;
    if (c == '>') inTag = false;
  }
  return text;
}

TEST(StyledToHtml, WritesStylesAsTags) {
  // \fs counts half points: 20 is 10 points and gives SIZE=2, while the default of 12 points gives
  // SIZE=3.
  EXPECT_EQ(HtmlOf("{\\rtf1{\\fonttbl{\\f0\\fswiss Arial;}}\\f0\\fs20 a<\\'e9\\par b}"),
            "<HTML><HEAD></HEAD><BODY><FONT SIZE=3></FONT><FONT FACE=\"Arial\" SIZE=3></FONT><FONT \r\n"
            "FACE=\"Arial\" SIZE=2><FONT FACE=\"Arial\" SIZE=2>a&lt;&eacute;</FONT>\r\n<BR>b</FONT>"
            "<FONT FACE=\"Arial\" SIZE=3></BODY></HTML>");
  EXPECT_EQ(
      HtmlOf("{\\rtf1 a{\\b b{\\i c}d}, e}"),
      "<HTML><HEAD></HEAD><BODY><FONT SIZE=3><FONT SIZE=3>a</FONT></FONT><FONT SIZE=3><B>b</B></FONT>"
      "<FONT \r\nSIZE=3><B><I>c</I></B></FONT><FONT SIZE=3><B>d</B></FONT><FONT SIZE=3>, e</BODY></HTML>");
}

TEST(StyledToHtml, LooksUpFontsAndColours) {
  struct Case {
    std::string_view rtf;
    std::string_view tag;
  };
  // A blue of 999 must stop at FF; its low byte alone would be E7. Colour 5 isn't in its table, so
  // that tag has no COLOR.
  const Case cases[] = {
      {"{\\rtf1{\\colortbl\\red255\\green0\\blue0;}\\cf0 a}", "<FONT SIZE=3 COLOR=\"#FF0000\">a"},
      {"{\\rtf1{\\colortbl ;\\red255\\green0\\blue999;}\\cf1 a}", "<FONT SIZE=3 COLOR=\"#FF00FF\">a"},
      {"{\\rtf1{\\colortbl ;}\\cf5 a}", "<FONT SIZE=3>a"},
      {"{\\rtf1{\\fonttbl{\\f0 Arial;}{\\f1\\froman{\\*\\panose 02;}Times\\'e9;}}\\f1 a}",
       "<FONT FACE=\"Times&#233;\" SIZE=3>a"},
      {"{\\rtf1{\\fonttbl{\\f0 Arial;}\n{\\f1 Times;}}\\f1 a}", "<FONT FACE=\"Times\" SIZE=3>a"},
      {"{\\rtf1{\\fonttbl\\f0\\fswiss x\"><b;}\\f0 a}", "<FONT FACE=\"x&quot;&gt;&lt;b\" SIZE=3>a"},
      {"{\\rtf1\\fs999999999999 a}", "<FONT SIZE=7>a"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.rtf);
    // The writer may break a line inside a tag, which would hide the tag from the search.
    std::string html = HtmlOf(c.rtf);
    while (html.find("\r\n") != std::string::npos) html.erase(html.find("\r\n"), 2);
    EXPECT_NE(html.find(c.tag), std::string::npos) << html;
  }
}

TEST(StyledToHtml, GivesEachParagraphItsFont) {
  const std::string html = HtmlOf("{\\rtf1\\f0{\\fonttbl{\\f0 Times;}}a\\par b}");
  EXPECT_NE(html.find("<FONT FACE=\"Times\" SIZE=3><FONT"), std::string::npos) << html;
}

// RTF may escape the letter's first byte and hold the second as it is.
TEST(StyledToHtml, PutsNoTagIntoAJapaneseLetter) {
  const std::string html = HtmlOf("{\\rtf1 \\'83J}", kCharsetIso2022Jp);
  EXPECT_NE(html.find("\x83J"), std::string::npos) << html;
}

TEST(StyledToHtml, LosesNoText) {
  struct Case {
    std::string_view rtf;
    std::string_view text;
    uint8_t charsetCode = kCharsetLatin1;
  };
  // The blank ends the control word and isn't text, so only "ab" may be left.
  const std::string longWord = "{\\rtf1 a\\" + std::string(3000, 'w') + " b}";
  // After a broken \' escape the text goes on at the first character that is no hex digit: \'4x
  // leaves the x, \'z the z.
  const Case cases[] = {
      {"", ""},
      {"no rtf", ""},
      {"{\\rtf1 {\\b bold}, and{ more}", "bold, and more"},
      {"{\\rtf1 a\\'4xb\\'zc}", "axbzc"},
      {"{\\rtf1 a\\lquote b\\rquote\\tab c\\~d\\_e\\\\}", "a&lsquo;b&rsquo;\tc d-e\\"},
      {"{\\rtf1 {\\b a\\b0, b\\endash(c)}}", "a, b&#150;(c)"},
      {"{\\rtf1 a   b}",
       "a \xA0\xA0"
       "b"},
      {"{\\rtf1 \\'e9\\'96}", "&eacute;&#150;"},
      {"{\\rtf1 \\'e9\\'96}", "\xE9\x96", kCharsetIso2022Jp},
      {"{\\rtf1 \\'e9\\'96}", "&#233;&#150;", 8},
      // Here the bytes of these signs would be halves of letters.
      {"{\\rtf1 \\ldblquote Hi\\rdblquote \\emdash\\tab\\bullet x}", "&quot;Hi&quot;-\t*x",
       kCharsetIso2022Jp},
      {"{\\rtf1{\\info{\\title t}}{\\*\\generator g;}{\\stylesheet{\\s0 Normal;}}{\\info}a}", "a"},
      {"{\\rtf1{\\fonttbl}{\\colortbl}a 1 b}", "a 1 b"},
      {longWord, "ab"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.rtf.substr(0, 80));
    EXPECT_EQ(TextOf(c.rtf, c.charsetCode), c.text);
  }
}

}  // namespace
}  // namespace lark
