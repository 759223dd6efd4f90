/*
 * Runs the lexer over short headers in memory and compares what comes out with expected values.
 * Tokens() steps one lexer to the end of its input and gathers the codes, which the table test and
 * the linear time test use. The other two tests look at the source after construction and at the
 * text of the first token.
 */
#include "convert/header/mail_lexer.h"

#include <gtest/gtest.h>

#include <vector>

#include "convert/core/memory_stream.h"

namespace lark {
namespace {

std::vector<int> Tokens(std::string_view header) {
  ByteStreamOnMemory source(header);
  std::vector<int> tokens;
  // The constructor has already made the first token current, so the code is stored before
  // NextToken runs. The end code is stored too, which is why each expected list closes with -1.
  for (MailLexer lexer(source); tokens.empty() || tokens.back() != TokenEndOfInput; lexer.NextToken()) {
    tokens.push_back(lexer.Token());
  }
  return tokens;
}

TEST(MailLexer, CutsAHeaderIntoTokens) {
  struct Case {
    const char* header;
    std::vector<int> tokens;
  };
  // In "[a[b]" the search from the first bracket stops at the second, which a domain literal can't
  // hold. So the first comes out as a byte, and the second still opens a literal.
  const Case cases[] = {
      {"", {-1}},
      {"Subject: Hi\r\rbody", {258, ':', 256, 258, 257, -1}},
      {"To: a,\r b\r\r", {258, ':', 256, 258, ',', 256, 258, 257, -1}},
      {"  \r \r\tx", {256, 258, -1}},
      {"a=b text/plain", {258, '=', 258, 256, 258, -1}},
      {"=?iso-8859-1?Q?Caf=E9?=", {259, -1}},
      {"=?iso-8859-1?X?abc?=", {'=', 258, '=', -1}},
      {"=?iso-8859-1?Q?cut", {259, -1}},
      {"(a (b) c)", {262, -1}},
      {"(a \\) b)x", {262, 258, -1}},
      {"(a =?us-ascii?Q?b)c?= d)x", {262, 258, -1}},
      {"(never closed\rx", {262, 257, 258, -1}},
      {"(quotes the line end\\\rx", {262, 257, 258, -1}},
      {"\"a\r b\"[1.2]", {260, 261, -1}},
      {"\"ab\rX", {'"', 258, 257, 258, -1}},
      {"\"ab\\\rX\"", {'"', 258, '\\', 257, 258, '"', -1}},
      {"[a[b]", {'[', 258, 261, -1}},
      {"\xE9\n", {0xE9, '\n', -1}},
  };
  for (const Case& c : cases) EXPECT_EQ(Tokens(c.header), c.tokens) << c.header;
}

TEST(MailLexer, TakesNothingBehindTheEmptyLine) {
  ByteStreamOnMemory source("A: b\r\rbody");
  MailLexer lexer(source);
  EXPECT_EQ(source.ReadToEnd(), "body");
}

TEST(MailLexer, GivesTheContentsOfAQuotedStringWithSingleBlanks) {
  ByteStreamOnMemory source("\"Lee,\r \t  \\\"Ann\\\"\"");
  EXPECT_EQ(MailLexer(source).TokenText(), "Lee, \\\"Ann\\\"");
}

// Each opening byte would search the whole rest of the header for its closing one.
TEST(MailLexer, TakesLinearTimeForHostileQuotes) {
  // Each backslash quotes the opening byte behind it, which would otherwise end the search at
  // once.
  for (std::string_view piece : {"\"\\", "[\\", "(", "=?"}) {
    std::string header;
    while (header.size() < 200'000) header += piece;
    EXPECT_GT(Tokens(header).size(), 1u) << piece;
  }
}

}  // namespace
}  // namespace lark
