/*
 * Feeds short HTML pages to the RTF converter and compares the body, at times also the font and
 * colour tables in the head, with literal RTF. The helpers of the fixture also check the result,
 * which is false when something wasn't converted although its text came through. They start a new
 * converter for each page; the test of later parts calls Convert twice on one converter, as there
 * the state left behind is the point. HasHtmlWords is tested on an input of its own.
 */
#include "convert/coders/rtf_document.h"
#include "convert/coders/rtf_test_support.h"

namespace lark {
namespace {

constexpr std::string_view kStart = "\\cf0 \\fs20 \\f0 ";  // written before the first character

class HtmlToRtfTest : public RtfTest {
 protected:
  void ExpectBody(std::string_view html, std::string_view body, bool understood = true) {
    SCOPED_TRACE(html);
    output.text.clear();
    // State of the page before would otherwise carry over: a second Convert on one converter
    // starts a new paragraph instead of writing just kStart.
    converter = std::make_unique<TextToRtf>(output);
    EXPECT_EQ(Convert(TextFormat::kHtml, html), understood);
    EXPECT_EQ(Body(), body);
  }
  // For pages whose text comes before any tag that writes something.
  void ExpectText(std::string_view html, std::string_view text, bool understood = true) {
    ExpectBody(html, std::string(kStart) + std::string(text), understood);
  }
};

TEST_F(HtmlToRtfTest, ConvertsAPage) {
  // Of the two blanks after \b the first ends the control word and the second is text, all that is
  // left of the two before the B tag.
  ExpectBody(
      "<!DOCTYPE HTML>\r\n<HTML><BODY>\r\n<P>Caf&eacute;  <B>x</B><BR><A HREF=\"y.html\">l</A></BODY></HTML>",
      "\\cf0 \\fs20 \\f0 Caf\\'e9\\b  x\\b0 \\line \r\nl <y.html>");
  ExpectText("a<P>b", "a\r\n\\par b");
  ExpectText("a<PRE>  b\r\nc\t</PRE>d", "a\r\n\\par   b\\line \r\nc\t\r\n\\par d");
  ExpectText("a<UL><LI>b</UL>", "a\r\n\\par \\bullet  b", false);
  // \i comes before \par because a paragraph end is held back until text follows it, while a style
  // tag writes its control word at once.
  ExpectText("a<TITLE>t</TITLE><EM>e</EM><U>u</U><blink>x", "at\\i \r\n\\par e\\i0 \\ul u\\ulnone x", false);
}

TEST_F(HtmlToRtfTest, LeavesOutWhatIsNoText) {
  ExpectText("a<!-- <B>x</B> > -->b<!---->c", "abc");
  ExpectText("a<STYLE TYPE=css>p > q {}</STYLE >b<script>if (a<b) x();</script>c", "abc", false);
  ExpectText("a<!-- b", "a", false);
}

TEST(HasHtmlWords, CountsAllThatAPageShows) {
  for (std::string_view html :
       {"", "<html><title>x</title><body>\r\n</body></html>", "<br>", "<p>&nbsp;\xA0</p>",
        "<!-- x --><style>p {}</style>", "<a name=top></a><table><tr><td></td></tr></table>"}) {
    // Braces are needed: with round brackets this would declare a function that takes a string.
    TextInput input{std::string(html)};
    EXPECT_FALSE(HasHtmlWords(input, 2)) << html;
  }
  for (std::string_view html :
       {"<p>x", "<title/>x", "&eacute;", "< ", "<img src=a>", "<A HREF=a></A>", "<hr/>", "<input>",
        "<body background=a>", "<td style=\"background: red\">"}) {
    // Some of the text added behind each page must be left over, which shows that reading stops
    // once something visible is found.
    TextInput input(std::string(html) + "rest");
    EXPECT_TRUE(HasHtmlWords(input, 2)) << html;
    EXPECT_NE(input.Rest(), "") << html;
  }
}

TEST_F(HtmlToRtfTest, KeepsTheWordsOfTablesApart) {
  ExpectText("a<BR/>b", "a\\line \r\nb");
  ExpectText("a<TABLE><TR><TD>b</TD><TD>c</TD></TR><TR><TH>d</TH></TR></TABLE>",
             "a\\line \r\nb c\\line \r\nd", false);
  ExpectText("<TR><TD>a</TD></TR><TR><TD></TD><TD>b</TD></TR>", "a\\line \r\nb", false);
}

TEST_F(HtmlToRtfTest, KeepsTheWordsOfBlocksApart) {
  ExpectText("<H1>a</H1>b<HR>c<UL><LI>d</LI></UL>e",
             "a\r\n\\par b\r\n\\par c\r\n\\par \\bullet  d\r\n\\par e", false);
  // Two closing and two opening tags make a single \line, since the breaks that meet between two
  // texts are merged.
  ExpectText("<DIV><DIV>a</DIV></DIV><DIV><DIV>b</DIV></DIV>", "a\\line \r\nb");
  ExpectText("<DIV><P>a</P></DIV><DIV><P>b</P></DIV><P></P><P></P>c", "a\r\n\\par b\r\n\\par c");
  ExpectText("<DIV>a</DIV><DIV><BR></DIV><DIV>b</DIV>", "a\\line \r\n\\line \r\nb");
  ExpectText("<DIV>a</DIV><BLOCKQUOTE><DIV>b", "a\r\n\\par \\li360 \\ri360 b");
}

TEST_F(HtmlToRtfTest, EndsTheLineOfAClosedParagraph) {
  ExpectText("<P>a</P><B>b</B>", "a\\b \r\n\\par b\\b0 ");
  ExpectText("<P>a</P>\r\n<P>b</P> c</P></BODY>", "a\r\n\\par b\r\n\\par c");
  ExpectText("a<P></P>b<BR></P>c", "a\r\n\\par b\\line \r\nc");
  // The BR follows a closed paragraph here, so it adds an empty line instead of merging with the
  // break.
  ExpectText("<P>a</P><BR>b</P><DIV>c", "a\r\n\\par \\line \r\nb\\line \r\nc");
  ExpectText("a<DIV>b</DIV>c", "a\\line \r\nb\r\n\\par c");
  ExpectText("<P>a</P><BLOCKQUOTE>b", "a\r\n\\par \\li360 \\ri360 b");
  ExpectText("<TR><TD><P>a</P></TD><TD>b</TD>", "a b", false);
}

TEST_F(HtmlToRtfTest, KeepsOneBlankOfAllWhiteSpace) {
  ExpectText("a \t\r\n  b", "a b");
  ExpectText("a\r\nb", "a b");
  ExpectText("a\r\n&eacute;b", "a \\'e9b");
  ExpectText("a\r\n<P>b", "a\r\n\\par b");
  ExpectText("this is\r\n<B>important</B>\r\n", "this is\\b  important\\b0 ");
  ExpectText("a<P>\r\n  b <BR> \r\n c", "a\r\n\\par b\\line \r\nc");
}

TEST_F(HtmlToRtfTest, DecodesCharacterReferences) {
  ExpectText("&amp;&lt;&#233;&#65;&#39;&#233 x", "&<\\'e9A'\\'e9 x");
  ExpectText("&#8217;&#8364;&#338;&#x2019;&#XE9;", "\\'92\\'80\\'8c\\'92\\'e9");
  ExpectText("a&mdash;b&zwnj;c&#8204;&#322;&apos;", "a\\'97bcl'");
}

TEST_F(HtmlToRtfTest, WritesReferencesInJapaneseTextAsAscii) {
  // In Shift-JIS E9 is the first byte of a pair, so the accented letter can't be written as \'e9
  // here and loses its accent.
  EXPECT_TRUE(Convert(TextFormat::kHtml, "caf&eacute;\x93\xFA&nbsp;&#8217;&copy;", 25));
  EXPECT_EQ(Body(), std::string(kStart) + "cafe\\'93\\'fa '(C)");
}

TEST_F(HtmlToRtfTest, TakesOtherAmpersandsForText) {
  ExpectText("AT & T", "AT & T");
  ExpectText("R&D<B>x</B>&", "R&D\\b x\\b0 &");
  ExpectText("?a=1&b=2", "?a=1&b=2");
  ExpectText("a &unknown; b", "a &unknown; b", false);
  ExpectText("a&therefore;b", "a&therefore;b", false);
  // Without its semicolon a known name stays as written, and here, unlike after R&D, the result is
  // false.
  ExpectText("&copy 1998", "&copy 1998", false);
  ExpectText("&#; &#0; &#1234567890;&#9999;", "&#; &#0; &#1234567890;&#9999;", false);
  ExpectText("&&amp;&", "&&&");
}

TEST_F(HtmlToRtfTest, FollowsFontTags) {
  ExpectText("a<FONT SIZE=+1>b</FONT>c", "a\\fs28 b\\fs20 c");
  // The size ends at 72 half-points, or 36 points, even for a number too large for 32 bits. A SIZE
  // that is no number changes nothing.
  ExpectText("a<FONT SIZE=\"-1\">b<FONT SIZE=9999999999>c<FONT SIZE=large>d", "ab\\fs72 cd");
  ExpectText("a<FONT\r\nCOLOR=#FF0000>b</FONT>c", "a\\cf1 b\\cf0 c");
  EXPECT_NE(head.find("{\\colortbl\\red0\\green0\\blue0;\\red255\\green0\\blue0;}"), std::string::npos);
  ExpectText("a<FONT COLOR=black>b<FONT COLOR=LightGoldenrodYellow>c", "abc");
  EXPECT_NE(head.find("{\\colortbl\\red0\\green0\\blue0;}"), std::string::npos);
}

TEST_F(HtmlToRtfTest, ChoosesTheFirstFaceThatIsInstalled) {
  // First gets an entry in the font table too, hence \f2 for Verdana.
  ExpectText("a<FONT FACE=\"First, Verdana,Third\">b</FONT>", "a\\f2 b");
  EXPECT_NE(head.find("{\\f1 First;}{\\f2 Verdana;}}"), std::string::npos) << head;
  ExpectText("a<FONT FACE=First,&#84;hird>b", "a\\f2 b");
  EXPECT_NE(head.find("{\\f2 Third;}"), std::string::npos) << head;
}

TEST_F(HtmlToRtfTest, ReplacesMacintoshFacesThatAreMissing) {
  ExpectText("a<FONT FACE=Geneva>b<FONT FACE=Times>c", "a\\f1 b\\f2 c");
  EXPECT_NE(head.find("{\\f1 Geneva;}{\\f2 Times New Roman;}"), std::string::npos) << head;
}

TEST_F(HtmlToRtfTest, IndentsQuotes) {
  ExpectText("a<BLOCKQUOTE>b</BLOCKQUOTE>c", "a\r\n\\par \\li360 \\ri360 b\r\n\\par \\li0 \\ri0 c");
}

TEST_F(HtmlToRtfTest, WritesAddressesOfLinksAndImages) {
  ExpectText("<BASE HREF=\"dir/page.html\">a<A HREF=/x.html>b</A>", "ab <dir/x.html>");
  ExpectText("a<A HREF=\"http://x.org/\">b</A><A HREF=\"#top\">c</A>", "ab <http://x.org/>c");
  ExpectText("a<A CLASS=c HREF='/?a=1&amp;b=2&copy=3'>b</A>", "ab <?a=1&b=2&copy=3>");
  const std::string longAddress = "http://x.org/" + std::string(1000, 'x');
  ExpectText("a<A HREF=\"" + longAddress + "\">b</A>", "ab <" + longAddress + ">");
  ExpectText("a<P ALIGN=" + std::string(3000, 'x') + ">b", "a\r\n\\par b", false);
  ExpectText("<P><IMG SRC=p.gif> b", "(p.gif) b", false);
  // The brace is escaped, as a bare one would open a group in RTF.
  ExpectText("a <IMG ISMAP ALT=\"a b\" SRC=\"p{.gif\">", "a (p\\{.gif)", false);
}

TEST_F(HtmlToRtfTest, BeginsALaterPartOnANewLine) {
  // The empty plain part already writes the start, with \fs24, so the HTML part has to begin a
  // paragraph and set colour, size and font anew.
  Convert(TextFormat::kPlain, "");
  Convert(TextFormat::kHtml, "<B>a</B><P>b");
  EXPECT_EQ(Body(), "\\cf0 \\fs24 \\f0 \\b \r\n\\par \\pard\\cf0 \\fs20 \\f0 a\\b0 \r\n\\par b");
}

}  // namespace
}  // namespace lark
