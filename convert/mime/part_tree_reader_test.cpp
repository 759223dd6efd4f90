/*
 * Feeds whole messages to the reader and compares the resulting tree as text. A line of that text
 * gives depth and position, type, name in quotes and decoded body in brackets, with a bar for a
 * line end. The cases go from a well-formed nested message over the choice among alternatives and
 * broken structures to the limits on depth and number of parts.
 */
#include "convert/mime/part_tree_reader.h"

#include <gtest/gtest.h>

#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

std::string Parts(std::string_view text) {
  ReceivedMessage message(text);
  return DescribeParts(message.root);
}

// Ends behind the field and without the empty line, so that a case can add further fields before
// it closes the header.
std::string Mime(std::string_view contentType) {
  return "MIME-Version: 1.0\nContent-Type: " + std::string(contentType) + "\n";
}

TEST(PartTreeReader, ReadsNestedMultiparts) {
  // "outer" is the beginning of "outer1", so a delimiter has to be compared to its end, while the
  // blanks behind the first "--outer" must not matter. The third part has an empty header, and its
  // one line end belongs to the delimiter, which leaves the body empty.
  ReceivedMessage message(
      Mime("multipart/mixed; boundary=outer") +
      "\n"
      "preamble\n"
      "--outer  \n"
      "Content-Type: multipart/alternative; boundary=\"outer1\"\n"
      "\n"
      "--outer1\n"
      "Content-Type: text/plain\n"
      "\n"
      "plain\n"
      "--outer1\n"
      "Content-Type: text/html; charset=iso-8859-1\n"
      "\n"
      "<b>html</b>\n"
      "--outer1\n"
      "Content-Type: application/larkspire\n"
      "\n"
      "own\n"
      "--outer1--\n"
      "inner epilogue\n"
      "--outer\n"
      "Content-Type: IMAGE/gif; Name=\"A b.gif\"; x-mac-type=47494666; x-mac-creator=3f3f\n"
      "Content-Transfer-Encoding: Base64\n"
      "\n"
      "R0lG\n"
      "--outer\n"
      "\n"
      "\n"
      "--outer\n"
      "Content-Disposition: attachment; filename=n.txt\n"
      "Content-Transfer-Encoding: quoted-printable\n"
      "\n"
      "a=3Db =\n"
      "c\n"
      "..d\n"
      "--outer--\n"
      "epilogue\n");
  // The alternative has turned into its last form, which keeps its depth of 2 in the place of a
  // child. In the last part "=3D" becomes an equals sign, the soft line break disappears and "..d"
  // loses a dot.
  EXPECT_EQ(DescribeParts(message.root),
            "0.0 multipart/mixed\n"
            " 2.1 application/larkspire [own]\n"
            " 1.2 image/gif 'A b.gif' [GIF]\n"
            " 1.3 / []\n"
            " 1.4 / 'n.txt' [a=b c|.d]\n");
  EXPECT_EQ(message.root.children[1]->macType, FourChars("GIFf"));
  // "3f3f" has four digits instead of eight.
  EXPECT_EQ(message.root.children[1]->macCreator, kUnknownCode);
  EXPECT_EQ(message.textPart.CurrentPartCharset(), kCharsetLatin1);
  EXPECT_EQ(message.textPart.TakeCurrentTextPartStream()->ReadToEnd(), "<b>html</b>");
  // The stream is handed out once.
  EXPECT_EQ(message.textPart.TakeCurrentTextPartStream(), nullptr);
}

TEST(PartTreeReader, ChoosesTheLastAlternativeThatCanBeShown) {
  struct Case {
    std::vector<std::string> types;
    std::string choice;
  };
  const Case cases[] = {
      {{"text/plain", "text/html"}, "text/html"},
      {{"text/html", "text/plain"}, "text/plain"},
      {{"text/plain", "text/x-amp-html"}, "text/plain"},
      {{"text/richtext", "text/x-amp-html"}, "text/richtext"},
      {{"", "text/richtext"}, "text/richtext"},
      {{"text/html", "text/plain", "application/larkspire"}, "application/larkspire"},
  };
  for (const Case& c : cases) {
    std::string text = Mime("multipart/alternative; boundary=b") + "\n";
    for (const std::string& type : c.types) {
      text += "--b\n" + (type.empty() ? "" : "Content-Type: " + type + "\n") + "\nx\n";
    }
    ReceivedMessage message(text + "--b--\n");
    EXPECT_EQ(message.root.type + "/" + message.root.subtype, c.choice);
    // The root has become the chosen part and carries the depth of a child.
    EXPECT_EQ(message.root.depth, 1);
    // In the last case the plain text stands behind the page, so no page is handed over there
    // either.
    EXPECT_EQ(message.textPart.TakeCurrentTextPartStream(), nullptr);
  }
}

TEST(PartTreeReader, LosesNothingOfABrokenStructure) {
  struct Case {
    const char* what;
    std::string message;
    const char* parts;
  };
  // When "b" doesn't close itself, "--a" ends "x" at level 1; the inner loop wants 2 and stops,
  // and the outer one goes on with "y". In the binary file "...a" and ".." lose a dot behind a
  // line feed, but "..b" behind a lone CR keeps both. The digest holds neither a page nor files
  // and so stays one text.
  const Case cases[] = {
      {"no boundary parameter", Mime("multipart/mixed") + "\n--b\n\nx\n", "0.0 text/plain [--b||x|]\n"},
      {"boundary never occurs", Mime("multipart/mixed; boundary=c") + "\n--b\n\nx\n",
       "0.0 text/plain [--b||x|]\n"},
      {"no closing delimiter", Mime("multipart/mixed; boundary=b;") + "\n--b\n\nx\n",
       "0.0 multipart/mixed\n 1.1 / [x|]\n"},
      {"unquoted boundaries with equals signs",
       Mime("multipart/mixed; boundary=--=_a") +
           "\n----=_a\nContent-Type: multipart/mixed; boundary=--=_b\n\n"
           "----=_b\n\n-- \n----------\n----=_b--\n----=_a\n\ny",
       "0.0 multipart/mixed\n 1.1 multipart/mixed\n  2.1 / [-- |----------]\n 1.2 / [y]\n"},
      {"inner multipart doesn't close itself",
       Mime("multipart/mixed; boundary=a") +
           "\n--a\nContent-Type: multipart/mixed; boundary=b\n\n--b\n\nx\n--a\n\ny\n--a--\n",
       "0.0 multipart/mixed\n 1.1 multipart/mixed\n  2.1 / [x]\n 1.2 / [y]\n"},
      {"inner multipart without parts",
       Mime("multipart/mixed; boundary=a") +
           "\n--a\nContent-Type: multipart/mixed; boundary=b\n\nx\n--a\n\ny\n--a--\n",
       "0.0 multipart/mixed\n 1.1 text/plain [x]\n 1.2 / [y]\n"},
      {"header without an empty line",
       Mime("multipart/mixed; boundary=a") + "\n--a\nContent-Type: text/plain\n--a\n\ny\n--a--\n",
       "0.0 multipart/mixed\n 1.1 text/plain []\n 1.2 / [y]\n"},
      {"text right behind the header",
       Mime("multipart/mixed; boundary=a") +
           "\n--a\nContent-Type: text/plain\nNote: x\nHello all: x\n--a--\n",
       "0.0 multipart/mixed\n 1.1 text/plain [Hello all: x]\n"},
      {"blanks or nothing behind the header",
       Mime("multipart/mixed; boundary=a") +
           "\n--a\nContent-Type: text/plain\n \nOne\n\ntwo\n--a\nThree\n\nfour\n--a\nContent-Type : "
           "a/b;\nname=c\n\nx\n"
           "--a--\n",
       "0.0 multipart/mixed\n 1.1 text/plain [One||two]\n 1.2 / [Three||four]\n 1.3 a/b [x]\n"},
      {"uuencoded part without a file", Mime("application/uuencode; name=n") + "\nnothing here",
       "0.0 application/octet-stream 'n' [nothing here]\n"},
      {"binary text", Mime("text/plain") + "Content-Transfer-Encoding: binary\n\n..a\n",
       "0.0 text/plain [.a|]\n"},
      {"unknown encoding", Mime("text/plain") + "Content-Transfer-Encoding: x-gzip\n\n..a\n",
       "0.0 text/plain [.a|]\n"},
      {"binary file", Mime("a/b") + "Content-Transfer-Encoding: binary\n\n...a\r..b\n..\n",
       "0.0 a/b [..a|..b|.|]\n"},
      {"digest", Mime("multipart/digest; boundary=b") + "\n--b\n\nx\n--b--\n",
       "0.0 message/rfc822 [--b||x|--b--|]\n"},
  };
  for (const Case& c : cases) EXPECT_EQ(Parts(c.message), c.parts) << c.what;
}

TEST(PartTreeReader, EndsNestingAndCountingAtItsLimits) {
  std::string nested = Mime("multipart/mixed; boundary=b0");
  // Opens 5000 multiparts, one inside the other, and closes none.
  for (int i = 0; i < 5000; ++i) {
    std::string boundary = "b" + std::to_string(i);
    nested +=
        "\n--" + boundary + "\nContent-Type: multipart/mixed; boundary=b" + std::to_string(i + 1) + "\n";
  }
  ReceivedMessage deep(nested);
  int depth = 0;
  for (const CMailPart* part = &deep.root; !part->children.empty(); part = part->children[0].get()) ++depth;
  // The root and 63 multiparts below it are entered; the next one is a leaf, which makes 64 steps
  // from the root.
  EXPECT_EQ(depth, 64);

  std::string many = Mime("multipart/mixed; boundary=b") + "\n";
  for (int i = 0; i < 20'000; ++i) many += "--b\n\nx\n";
  ReceivedMessage wide(many);
  // Stops the test on a mismatch, because the next check takes the last child.
  ASSERT_EQ(wide.root.children.size(), kMaxMailParts);
  // The last part holds everything behind the limit. The loop writes 7 characters a part, 140,000
  // in all, so the bound of 171,000 counts on line ends of two bytes: 10 bytes a part.
  EXPECT_GT(wide.root.children.back()->bodyLength, 19'000 * 9);
}

}  // namespace
}  // namespace lark
