/*
 * Checks how a message without MIME headers is cut into leaves of text and of encoded files.
 * Leaves parses such a message and describes its tree, a line per part with depth and index, type,
 * name in quotes and content in brackets, where | stands for a line end.
 */
#include <gtest/gtest.h>

#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

constexpr const char* kBinHex = "(This file must be converted with BinHex 4.0)\n:#9k\"4%9:\n";
// The # announces three bytes, the four characters behind it are Cat, and the line with the
// backquote holds no bytes and ends the data.
constexpr const char* kUuencoded = "begin 644 cat.txt\n#0V%T\n`\nend\n";

std::string Leaves(std::string_view body) {
  ReceivedMessage message("Subject: x\n\n" + std::string(body));
  return DescribeParts(message.root);
}

TEST(DecodeLeaf, CutsABodyIntoTextAndFiles) {
  std::string binHexLeaf = "[(This file must be converted with BinHex 4.0)|:#9k\"4%9:]\n";
  EXPECT_EQ(Leaves("one\n" + std::string(kBinHex) + "\ntwo\n" + kUuencoded + "\nthree\n"),
            "0.0 /\n"
            " 1.1 text/plain [one|]\n"
            " 1.2 application/mac-binhex40 " +
                binHexLeaf +
                " 1.3 text/plain [two|]\n"
                " 1.4 application/octet-stream 'cat.txt' [Cat]\n"
                " 1.5 text/plain [three|]\n");
  // Files that follow each other directly leave no empty text leaf between them.
  EXPECT_EQ(Leaves(std::string(kUuencoded) + kBinHex),
            "0.0 /\n"
            " 1.1 application/octet-stream 'cat.txt' [Cat]\n"
            " 1.2 application/mac-binhex40 " +
                binHexLeaf);
}

TEST(DecodeLeaf, LeavesTextAlone) {
  // In the middle of a line, begin starts no file. A doubled dot at the start of a line loses one,
  // as in SMTP.
  EXPECT_EQ(Leaves("We begin 2024 and send\n..x\n"), "0.0 /\n 1.1 text/plain [We begin 2024 and send|.x|]\n");
  EXPECT_EQ(Leaves(""), "0.0 /\n");
}

TEST(DecodeLeaf, KnowsAppleSingleFiles) {
  // The $ announces four bytes, which are the AppleSingle magic number and nothing more.
  EXPECT_EQ(ReceivedMessage("Subject: x\n\nbegin 644 a\n$``46``\n`\nend\n").root.children.at(0)->subtype,
            "applefile");
}

TEST(DecodeLeaf, KeepsAFileWhoseNameIsTooLong) {
  ReceivedMessage message("Subject: x\n\nbegin 644 " + std::string(300, 'n') + "\n#0V%T\n`\nend\n\ntext\n");
  ASSERT_EQ(message.root.children.size(), 2u);
  EXPECT_NE(message.root.children[0]->decodedStream, nullptr);
}

TEST(DecodeLeaf, DetectsTheCharsetOfText) {
  struct Case {
    const char* body;
    uint8_t charset;
  };
  // A lone byte E9 fits neither ASCII nor Japanese, which leaves the charset for undeclared text.
  for (const Case& c : {Case{"plain", 1}, Case{"\x1B$BF|K\\\x1B(B", 26}, Case{"caf\xE9 ", kCharsetUtf8}}) {
    ReceivedMessage message("Subject: x\n\n" + std::string(c.body));
    EXPECT_EQ(message.root.children.at(0)->charset, c.charset) << c.body;
  }
}

TEST(DecodeLeaf, HasALimitOfLeaves) {
  std::string files;
  for (int i = 0; i < 5000; ++i) files += kUuencoded;
  ReceivedMessage message("Subject: x\n\n" + files + kBinHex);
  EXPECT_LE(message.root.children.size(), kMaxMailParts);
  // The BinHex file at the end falls into the rest that stays text.
  EXPECT_EQ(message.root.children.back()->type, "text");
}

}  // namespace
}  // namespace lark
