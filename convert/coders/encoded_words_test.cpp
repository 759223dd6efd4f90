/*
 * Checks the decoding of header texts by flattening each result into one string that shows the
 * charset code and the bytes of its runs. The tables pair an input with that string, where 1 is
 * us-ascii and 2 is Latin-1. Further tests cover the cut at the buffer's end and the unfolding of
 * comments.
 */
#include "convert/coders/encoded_words.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

// Runs as "code:text|code:text".
std::string Runs(ConstCharsetText text) {
  std::string runs;
  for (CharsetRun run = text.FirstRun(); !run.IsEnd(); run.Next()) {
    if (!runs.empty()) runs += '|';
    runs += std::to_string(run.CharsetCode()) + ':' + std::string(run.Text());
  }
  return runs;
}

TEST(EncodedWords, BecomeRunsOfTheirCharset) {
  struct Case {
    std::string_view text, runs;
  };
  // Neighbouring words are joined before they are read: C3 from the first and A9 21 from the
  // second give "\xE9!". The euro sign split over two words becomes \x80 in the same way.
  const Case cases[] = {
      {"", ""},
      {"=?ISO-8859-1?Q?Caf=E9?=", "2:Caf\xE9"},
      {"=?iso-8859-1?b?Q2Fm6Q==?= noir", "2:Caf\xE9|1: noir"},
      {"=?iso-8859-1?Q?a_b?=", "2:a b"},
      {"a=b", "1:a=b"},
      {"=?x-none?Q?caf=E9?=", "1:caf?"},
      {"=?iso-8859-1?X?a_c?=", "2:a_c"},
      {"=?iso-8859-1?Q?abc", "2:abc"},
      {"=?iso-8859-1?Q?Who?_Me?\?= =?iso-8859-1?q?b? c? d", "2:Who? Me?b|1: c? d"},
      {"=?iso-8859-1?Q", "1:=?iso-8859-1?Q"},
      {"=?iso-8859-1?Q?a?= =?iso-8859-1?Q?b?=", "2:ab"},
      {"=?iso-8859-1?Q?a?=\r =?iso-8859-1?Q?b?=", "2:ab"},
      {"=?iso-8859-1?Q?a?=\r b", "2:a|1:\r b"},
      {"=?utf-8?Q?a?=\r =?utf-8?Q?b?= =?utf-8?Q?c?=", "2:abc"},
      {"=?utf-8?Q?Zo=C3?=\r =?UTF-8?B?qSE=?=", "2:Zo\xE9!"},
      {"=?utf-8?Q?=E2=82?==?utf-8?Q?=AC?= =?iso-8859-2?Q?=B3?=", "2:\x80l"},
  };
  for (const Case& c : cases) EXPECT_EQ(Runs(DecodeEncodedWords(c.text).Text()), c.runs) << c.text;
}

TEST(EncodedWords, ALongTextIsCutAndNotLost) {
  EXPECT_EQ(Runs(DecodeEncodedWords(std::string(300, 'x')).Text()), "1:" + std::string(253, 'x'));
  // The leading "x" makes the cut at 253 fall between pairs, 1 + 126 * 2. Without it only 252
  // bytes fit, as a two-byte character is never halved.
  std::string pairs = "x";
  while (pairs.size() < 300) pairs += "\x82\xA0";
  EXPECT_EQ(Runs(DecodeEncodedWords(pairs).Text()), "1:" + pairs.substr(0, 253));
  EXPECT_EQ(Runs(DecodeEncodedWords(pairs.substr(1)).Text()), "1:" + pairs.substr(1, 252));

  // Ten words of 50 letters make 500, and the folds between them vanish, so a single run fills the
  // buffer.
  std::string words;
  for (int i = 0; i < 10; ++i) words += "=?iso-8859-1?Q?" + std::string(50, 'y') + "?=\r ";
  EXPECT_EQ(Runs(DecodeEncodedWords(words).Text()), "2:" + std::string(253, 'y'));
}

TEST(EncodedWords, CommentsLoseTheirFoldsAndBackslashes) {
  struct Case {
    std::string_view comment, text;
  };
  // A backslash before a fold or at the very end quotes nothing and stays. Blanks go only between
  // two encoded words, so the one before "d" remains.
  const Case cases[] = {
      {"(a \t\r b)", "(a b)"},
      {"(a\\)b (c) \\\\", "(a)b (c) \\"},
      {"(quotes a fold\\\r b\\", "(quotes a fold\\ b\\"},
      {"(=?utf-8?Q?a?=\r =?utf-8?Q?b?= =?utf-8?Q?c?=\r d)", "(=?utf-8?Q?a?==?utf-8?Q?b?==?utf-8?Q?c?= d)"},
  };
  for (const Case& c : cases) EXPECT_EQ(DecodeCommentText(c.comment), c.text);
}

}  // namespace
}  // namespace lark
