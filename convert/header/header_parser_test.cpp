/*
 * Feeds literal header text to the parser and compares the tree it builds with a compact string.
 * Parse wraps the text in a memory stream, Runs renders one charset-tagged text, Shape renders a
 * node and calls itself for the children, and FieldShapes joins the top-level fields line by line.
 * Many cases pair a malformed value with what must survive of it, and several add a second field
 * to show that the damage stays local. HeaderSize is checked apart, on plain text without a tree.
 */
#include "convert/header/header_parser.h"

#include <gtest/gtest.h>

#include <string>

#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

std::unique_ptr<MailHeader> Parse(std::string_view text, HeaderMode mode = HeaderMode::kFields) {
  return ParseMailHeader(std::make_unique<ByteStreamOnMemory>(text), mode);
}

// The runs of a text as "code:bytes", joined by a bar.
std::string Runs(ConstCharsetText text) {
  std::string runs;
  // The bar makes a change of charset visible: a Latin-1 letter between ASCII brackets reads
  // "1:(|2:\xE9|1:)". Neighbouring words that were merged into one run show no bar.
  for (CharsetRun run = text.FirstRun(); !run.IsEnd(); run.Next()) {
    if (!runs.empty()) runs += "|";
    runs += std::to_string(run.CharsetCode()) + ":" + std::string(run.Text());
  }
  return runs;
}

// Every node as its kind and text, with its children in parentheses.
std::string Shape(const SyntaxTree& tree, NodeId node) {
  // The number of the enum value goes into the string, so renumbering HeaderNodeKind changes the
  // expectations below. There 5 is To, 23 is Subject and 27 is one address.
  std::string shape = std::to_string(static_cast<int>(tree.NodeKind(node)));
  std::string text = Runs(ConstCharsetText(tree.NodeText(node)));
  // A node without text still prints its kind. "27(-1 -1[1:a] -1[1:b])" is therefore an address
  // whose name node exists but is empty, which differs from a missing node.
  if (!text.empty()) shape += "[" + text + "]";
  if (tree.ChildCount(node) == 0) return shape;
  shape += "(";
  // Children count from 1, as they do throughout the tree.
  for (size_t n = 1; n <= tree.ChildCount(node); ++n) {
    shape += (n > 1 ? " " : "") + Shape(tree, tree.NthChild(node, n));
  }
  return shape + ")";
}

// Fields appear in the order of the root's children, one line each, so a dropped field shows as a
// missing line.
std::string FieldShapes(std::string_view text, HeaderMode mode = HeaderMode::kFields) {
  auto header = Parse(text, mode);
  std::string shapes;
  for (size_t n = 1; n <= header->FieldCount(); ++n) {
    shapes += Shape(*header, header->NthChild(header->Root(), n)) + "\n";
  }
  return shapes;
}

TEST(HeaderParser, KeepsTheNeighboursOfABadField) {
  const char* const header =
      " leading blank\r"
      "SUBJECT : Hi\r"
      "no colon here\r"
      "Date: x\r"
      "Received: from a by b\r"
      "To (comment): a@b\r"
      "X-Mailer: Foo \r\t 2.0 (a\\)\r  =?iso-8859-1?Q?=E9?=)\r"
      "Posted: 9 Dec 98 8:05 EST (comment)\r"
      "\rbody";
  // The line without a colon, the unreadable date and the To with a comment before its colon leave
  // nothing behind. Posted comes out as a date field, and its trailing comment is gone.
  EXPECT_EQ(FieldShapes(header),
            "23(-1[1:Hi])\n"
            "25[1:x-mailer](-1[1:Foo 2.0 (a) |2:\xE9|1:)])\n"
            "21(30(-1[1:9] -1[1:Dec] -1[1:98] -1[1:8:05] -1[1:EST]))\n");
  // In raw mode Received comes back and Posted is plain text with its comment kept. The unreadable
  // Date is absent here too.
  EXPECT_EQ(FieldShapes(header, HeaderMode::kRaw),
            "25[1:subject](-1[1:Hi])\n"
            "25[1:received](-1[1:from a by b])\n"
            "25[1:x-mailer](-1[1:Foo 2.0 (a) |2:\xE9|1:)])\n"
            "25[1:posted](-1[1:9 Dec 98 8:05 EST (comment)])\n");
}

TEST(HeaderParser, ReadsAddressesAsMailersWriteThem) {
  struct Case {
    const char* value;
    const char* shape;
  };
  // An address has three children: name, local part and domain. Damage costs one entry and not the
  // list: "Ann Lee <a@b,org>, x@y" still yields x@y. An unquoted comma may belong to a name, so
  // "Lee, Ann <a@b>" is one person, while "bob" before a quoted name stands alone.
  const Case cases[] = {
      {"\"Lee, Ann\" <a@b.org>", "27(-1[1:Lee, Ann] -1[1:a] -1[1:b.org])"},
      {"\"Ann \\\"Al\\\" Lee\" <a@b>", "27(-1[1:Ann \"Al\" Lee] -1[1:a] -1[1:b])"},
      {"\"O\\'Neil\\, Ann \\(Sales\\) C:\\x\" <a@b>", "27(-1[1:O'Neil, Ann (Sales) C:\\x] -1[1:a] -1[1:b])"},
      {"Ann (x) Lee <a.b@[1.2.3.4]>", "27(-1[1:Ann Lee] -1[1:a.b] -1[1:1.2.3.4])"},
      {"a@b.org (Ann)", "27(-1 -1[1:a] -1[1:b.org])"},
      {"a@b=c, <a@b=c>, d@e", "27(-1 -1[1:a] -1[1:b=c]) 27(-1 -1[1:d] -1[1:e])"},
      {"a@b.org <a@b.org>", "27(-1[1:a@b.org] -1[1:a] -1[1:b.org])"},
      {"Ann [Sales] <=a@b>", "27(-1[1:Ann [Sales]] -1[1:=a] -1[1:b])"},
      {"<a@b\xE9.org>, x@y", "27(-1 -1[1:a] -1[1:b\xE9.org]) 27(-1 -1[1:x] -1[1:y])"},
      {"bob", "27(-1 -1[1:bob] -1)"},
      {"<bob>", "27(-1 -1[1:bob] -1)"},
      {"=?iso-8859-1?Q?Caf=E9?= <x@y>", "27(-1[2:Caf\xE9] -1[1:x] -1[1:y])"},
      {"\"=?iso-8859-1?Q?Caf=E9?=\" <x@y>", "27(-1[2:Caf\xE9] -1[1:x] -1[1:y])"},
      {"=?iso-8859-1?Q?a?=\r =?iso-8859-1?Q?b?= <x@y>", "27(-1[2:ab] -1[1:x] -1[1:y])"},
      {",, a@b,\r c@d,", "27(-1 -1[1:a] -1[1:b]) 27(-1 -1[1:c] -1[1:d])"},
      {"Team: a@b, c@d;", "26[1:Team](27(-1 -1[1:a] -1[1:b]) 27(-1 -1[1:c] -1[1:d]))"},
      {"undisclosed-recipients:;", "26[1:undisclosed-recipients]"},
      {"[Foo] (x) Lee <a@b>, *c* <d@e>", "27(-1[1:[Foo] Lee] -1[1:a] -1[1:b]) 27(-1[1:*c*] -1[1:d] -1[1:e])"},
      {"Lee, Ann <a@b>, bob, \"Al\" <c@d>",
       "27(-1[1:Lee, Ann] -1[1:a] -1[1:b]) 27(-1 -1[1:bob] -1) 27(-1[1:Al] -1[1:c] -1[1:d])"},
      {"Ann Lee a@b.org, \"c d\"@e", "27(-1[1:Ann Lee] -1[1:a] -1[1:b.org]) 27(-1 -1[1:c d] -1[1:e])"},
      {"a@b via the list <c@d>, a@b e@f",
       "27(-1[1:a@b via the list] -1[1:c] -1[1:d]) "
       "27(-1 -1[1:a] -1[1:b]) 27(-1 -1[1:e] -1[1:f])"},
      {"Ann Lee <a@b,org>, x@y", "27(-1 -1[1:x] -1[1:y])"},
      {"x@y, Team: a@b", "27(-1 -1[1:x] -1[1:y]) 26[1:Team](27(-1 -1[1:a] -1[1:b]))"},
      {"a@b; c@d", "27(-1 -1[1:a] -1[1:b]) 27(-1 -1[1:c] -1[1:d])"},
      {"<@r:a@b>, x@y", "27(-1 -1[1:x] -1[1:y])"},
      {"Ann <a@b, Bob <c@d>", "27(-1[1:Bob] -1[1:c] -1[1:d])"},
      {"x@y, Ann <a@b.org (x) ", "27(-1 -1[1:x] -1[1:y]) 27(-1[1:Ann] -1[1:a] -1[1:b.org])"},
      {"x@y, Ann <a@b.org or so", "27(-1 -1[1:x] -1[1:y])"},
      {"", ""},
  };
  for (const Case& c : cases) {
    // An empty value still makes a To field, but one without children, hence the bare "5".
    std::string expected = *c.shape ? "5(" + std::string(c.shape) + ")\n" : "5\n";
    // The first CR ends the field and the second is the empty line that ends the header.
    EXPECT_EQ(FieldShapes("To: " + std::string(c.value) + "\r\r"), expected) << c.value;
  }
}

TEST(HeaderParser, TellsWhoWroteWithABrokenAddress) {
  // The comma inside the brackets breaks the first address. Its name survives with two empty nodes
  // for local part and domain, and x@y behind it is read as usual.
  const std::string name = "27(-1[1:Costco Team] -1 -1)", other = "27(-1 -1[1:x] -1[1:y])";
  const std::string value = ": Costco Team <noreply@costco,com>, x@y\r\r";
  EXPECT_EQ(FieldShapes("From" + value), "2(" + name + " " + other + ")\n");
  EXPECT_EQ(FieldShapes("Sender" + value), "3(" + name + " " + other + ")\n");
  EXPECT_EQ(FieldShapes("Reply-To" + value), "4(" + other + ")\n") << "nobody could answer to a name";
}

TEST(HeaderParser, ComesToAnEndWithBrokenAddresses) {
  EXPECT_EQ(FieldShapes("To: <a, \"b>\"\rSubject: x\r\r"), "5\n23(-1[1:x])\n");
  std::string many;
  // Two million characters of brackets that never close. Work that starts over at each bracket
  // would grow with the square of that, and the test would hardly end.
  for (int i = 0; i < 1'000'000; ++i) many += "[,";
  EXPECT_EQ(FieldShapes("To: " + many + "\rSubject: x\r\r"), "5\n23(-1[1:x])\n");
}

TEST(HeaderParser, ReadsTextAsItWasMeant) {
  struct Case {
    const char* value;
    const char* runs;
  };
  // A fold and the blanks around it shrink to one blank, while blanks inside a line stay as they
  // are. Blanks between two encoded words vanish. UTF-8 C3 A9 arrives as the Latin-1 byte E9, and
  // the KOI8-R byte C1 becomes a question mark.
  const Case cases[] = {
      {"one\r two", "1:one two"},
      {"one\r\ttwo  three\tfour", "1:one two  three\tfour"},
      {"one \r\t two \"a \r  b\"", "1:one two \"a b\""},
      {"=?iso-8859-1?Q?a?=\r =?iso-8859-1?Q?b?=", "2:ab"},
      {"=?iso-8859-1?Q?a?= =?iso-8859-1?Q?b?=", "2:ab"},
      {"=?utf-8?Q?=C3=A9?=\r =?utf-8?Q?b?=",
       "2:\xE9"
       "b"},
      {"=?koi8-r?Q?a?=\r =?koi8-r?Q?b=C1?=", "1:ab?"},
      {"Re (=?iso-8859-1?Q?=E9?=) x", "1:Re (|2:\xE9|1:) x"},
      {"a \"b\" [c] (d \\) e)", "1:a \"b\" [c] (d \\) e)"},
      {"Sad :(", "1:Sad :("},
      {"", ""},
  };
  for (const Case& c : cases) {
    auto header = Parse("Subject: " + std::string(c.value) + "\r\r");
    EXPECT_EQ(Runs(header->GetFieldText(1)), c.runs) << c.value;
  }
}

TEST(HeaderParser, CutsALongSubjectInsteadOfLosingIt) {
  std::string word(300, 'a');
  // Of 300 letters the first 253 remain; the rest is cut off without an error.
  EXPECT_EQ(Runs(Parse("Subject: " + word + "\r\r")->GetFieldText(1)), "1:" + word.substr(0, 253));

  std::string coded;
  // Each word takes 31 characters with its fold, so the source has 1240, but it decodes to only 40
  // times 4 = 160 bytes. The limit must apply to the decoded text, or most of the subject would be
  // lost.
  for (int i = 0; i < 40; ++i) coded += "=?iso-8859-1?Q?=E4=F6=FC=DF?=\r ";
  std::string text = Runs(Parse("Subject: " + coded + "\r\r")->GetFieldText(1));
  EXPECT_EQ(text.substr(0, 6), "2:\xE4\xF6\xFC\xDF");
  EXPECT_GT(text.size(), 150u);
}

TEST(HeaderParser, KeepsLongExtensionFieldsWhole) {
  std::string value(1000, 'a');
  auto header = Parse("X-Long: " + value + "\r\r");
  std::string text;
  // The pieces are joined without codes and bars, so the comparison holds even if a long value is
  // stored as several runs.
  for (CharsetRun run = header->GetExtensionField(1).value.FirstRun(); !run.IsEnd(); run.Next())
    text += run.Text();
  EXPECT_EQ(text, value);
}

TEST(HeaderParser, ReadsParameters) {
  struct Case {
    const char* value;
    const char* shape;
  };
  // "oops" and "x=" are dropped without harm to the boundary behind them, yet z="" stays with an
  // empty value. In quotes a doubled backslash becomes one, and a backslash before an ordinary
  // letter is kept, as paths need it. Behind a comma nothing more is read.
  const Case cases[] = {
      {"Text / Plain", "32[1:Text/Plain]"},
      {"text/plain; charset=us-ascii; name=\"a \\\"b\\\" C:\\\\x\\y\"",
       "32[1:text/plain](33[1:charset](-1[1:us-ascii]) 33[1:name](-1[1:a \"b\" C:\\x\\y]))"},
      {"text/plain; name=\"a \"b\" c.txt\"; charset=\"utf-8\" x=y; z=\"\"(c)",
       "32[1:text/plain](33[1:name](-1[1:a b c.txt]) 33[1:charset](-1[1:utf-8]) 33[1:z](-1))"},
      {"text/plain; charset=us-ascii;", "32[1:text/plain](33[1:charset](-1[1:us-ascii]))"},
      {"multipart/mixed; oops; x=; boundary=\"b\"", "32[1:multipart/mixed](33[1:boundary](-1[1:b]))"},
      {"text/plain; a=--=b:c (x) ; d = my \r file [1] (2).txt; e==?iso-8859-1?Q?=E9?=; f=_(1)/2(3) (x) (y)",
       "32[1:text/plain](33[1:a](-1[1:--=b:c]) 33[1:d](-1[1:my file [1] (2).txt]) 33[1:e](-1[2:\xE9]) "
       "33[1:f](-1[1:_(1)/2(3)]))"},
      {"text/plain, text/html", "32[1:text/plain]"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(FieldShapes("Content-Type: " + std::string(c.value) + "\r\r"), std::string(c.shape) + "\n")
        << c.value;
  }
}

TEST(HeaderParser, ReadsNameLists) {
  // The comment and the blanks around the dot disappear, and the comma at the end adds no empty
  // name.
  EXPECT_EQ(FieldShapes("Newsgroups: comp.mail, (x) de . test,\r\r"), "9(28[1:comp.mail] 28[1:de.test])\n");
}

TEST(HeaderParser, EndsGroupsThatNestTooDeep) {
  std::string nested;
  // Each "a:" opens a group inside the one before. One call per level would need 100,000 stack
  // frames, so the parser has to give up on the depth and go on with the next field.
  for (int i = 0; i < 100'000; ++i) nested += "a:";
  EXPECT_EQ(FieldShapes("To: " + nested + "\rSubject: x\r\r"), "5\n23(-1[1:x])\n");
}

TEST(HeaderParser, KeepsTheSubjectBehindHundredsOfRecipients) {
  std::string recipients;
  // At 57 bytes each, 900 recipients make a field of 51,300 bytes. The last comma and fold must
  // not count as recipient 901.
  for (int i = 0; i < 900; ++i) recipients += "\"Somebody Else\" <somebody.else@department.example.org>,\r ";
  auto header = Parse("To: " + recipients + "\rSubject: x\r\r");
  EXPECT_EQ(header->ChildCount(header->NthChild(header->Root(), 1)), 900u);
  EXPECT_EQ(header->CountFields(HeaderNodeKind::SubjectField), 1u);
}

TEST(HeaderSize, EndsTheHeaderBehindItsLastField) {
  struct Case {
    std::string_view header, body;
  };
  // The expected size is the length of the first string; the second is what must be left to the
  // body. A line of blanks doesn't end the header when a field follows, and loose lines belong to
  // it as long as another field comes later.
  const Case cases[] = {
      {"A: b\r\n c\r\n\r\n", ""},
      {"A: b\r\n \r\n c: d\r\n \r\n e\r\n\r\n", ""},
      {"A: b\r\n \r\nC: d\r\n \r\n", "  One\r\ntwo\r\n\r\n"},
      {"A: b\r\n \r\n", "One\r\ntwo: three\r\n\r\n"},
      {"A: b\r\n", "http://x.org/\r\n\r\n"},
      {"A: b\r\n", "One\r\n two\r\n \r\nthree"},
      {"\r\nFrom a@b\r\nA : b\r\nno field\r\nC: d\r\n", "One two: three\r\n\r\n"},
      {"A: b;\r\nc=d\r\n e\r\n\r\n", ""},
      {"A: b\r\n \r\n", "--c\r\nD: e\r\n\r\n"},
      {"A: hits:\r\n pts rule\r\n---- ----\r\n 0.1 HTML\r\nB: c\r\n\r\n", ""},
      {"A-Encoding: base64\r\nB: \"c\r\nd.pdf\"\r\n\r\n", ""},
      {"A-Encoding: base64\r\n", "T25l\r\n\r\n"},
      {"\r\n", "One\r\n\r\n"},
      {"", "One"},
      {"", ""},
  };
  for (const Case& c : cases) {
    const std::string text = std::string(c.header).append(c.body);
    EXPECT_EQ(HeaderSize(text), c.header.size()) << text;
  }
}

TEST(HeaderParser, LetsAReadErrorThrough) {
  struct BrokenStream : ByteStream {
    // Throws as soon as the parser asks for bytes. Broken fields are skipped quietly, but this
    // error must not be taken for one of them, or a failed read would look like a short header.
    bool Refill() override { throw mac_error(kMacInputOutput); }
  };
  EXPECT_THROW(ParseMailHeader(std::make_unique<BrokenStream>(), HeaderMode::kFields), mac_error);
}

}  // namespace
}  // namespace lark
