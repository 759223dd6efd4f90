/*
 * Feeds random texts, put together from pieces of mail syntax, to the header parser and to the
 * reader of whole messages, and checks rules that must hold whatever comes out. One test writes
 * the parsed headers again; the other reads a message into parts and hands its texts and files to
 * Sink, which reads them to the end. The seeds are fixed, so a round that fails will fail again in
 * the next run.
 */
#include <gtest/gtest.h>

#include <random>

#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

// Pieces that mean something to the parsers, put together without sense.
constexpr std::string_view kPieces[] = {
    "\n",
    "\n",
    "\n\n",
    "\n ",
    "\r",
    "\t",
    " ",
    "\"",
    "\\",
    "(",
    ")",
    "[",
    "]",
    "<",
    ">",
    "@",
    ",",
    ";",
    ":",
    "=",
    ".",
    "?=",
    "=?iso-8859-1?Q?",
    "=?iso-2022-jp?B?GyRC",
    "=E9",
    "a",
    "text",
    "\xE9",
    "\x7F",
    "255",
    "+0100",
    "12:30",
    "Dec",
    "To: ",
    "Subject: ",
    "Date: ",
    "MIME-Version: 1.0\n",
    "Content-Type: ",
    "Content-Disposition: ",
    "X-A: ",
    "multipart/mixed; boundary=b\n",
    "multipart/alternative; boundary=c\n",
    "multipart/appledouble; boundary=b\n",
    "text/html; charset=iso-2022-jp\n",
    "application/applefile\n",
    "application/mac-binhex40\n",
    "application/larkspire\n",
    "message/delivery-status\n",
    "Content-Transfer-Encoding: ",
    "base64\n",
    "quoted-printable\n",
    "uuencode\n",
    "\n--b\n",
    "\n--c\n",
    "\n--b--\n",
    "\n--c--\n",
    "\nbegin 644 x\n",
    "#0V%T\n",
    "\nend\n",
    "\n(This file must be converted with BinHex 4.0)\n:",
    ":\n",
};

// mt19937 yields the same numbers on each platform, and taking the remainder keeps that, which the
// distributions of the standard library don't promise. A piece that stands twice in the table,
// such as the line end, is twice as likely.
std::string RandomText(std::mt19937& random, size_t pieces) {
  std::string text;
  while (pieces-- > 0) text += kPieces[random() % std::size(kPieces)];
  return text;
}

class Sink : public TextToLkStyled, public EnclosureWriter {
 public:
  bool Convert(ByteIStream& input, uint8_t, TextFormat) override {
    size_t length = 0;
    for (uint8_t c; input.GetChar(c);) ++length;
    // The parity sends HandleBodyPart both ways: a text that is taken may be dropped, one that is
    // refused stays to be enclosed.
    return length % 2 == 0;
  }
  void WriteDocument() override {}
  void AddEnclosure(const EnclosureInfo&, ByteStream* dataFork, ByteStream* resourceFork) override {
    // Reading to the end makes a decoder go through the damaged data too.
    if (dataFork) dataFork->SkipToEnd();
    if (resourceFork) resourceFork->SkipToEnd();
  }
  void AddMacFileEnclosure(const EnclosureInfo&, MacFileStream& file) override {
    file.SkipToEnd();
    file.SwitchToResourceFork();
    file.SkipToEnd();
  }
  size_t EnclosureCount() const override { return 0; }
  void MarkFailedDelivery() override {}
};

int64_t LengthOfBodies(const CMailPart& part) {
  int64_t length = part.bodyLength;
  for (const auto& child : part.children) length += LengthOfBodies(*child);
  return length;
}

TEST(HostileMessage, HeadersAreReadAndWrittenWithoutHarm) {
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    std::string text = RandomText(random, 40);
    for (char& c : text) c = c == '\n' ? '\r' : c;
    for (HeaderMode mode : {HeaderMode::kFields, HeaderMode::kRaw}) {
      auto header = ParseMailHeader(std::make_unique<ByteStreamOnMemory>(text), mode);
      header->GetAddressList(HeaderNodeKind::ToField);
      header->GetContentTypeParam("boundary");
      // A mac_error is accepted from writing alone; one from the parser or the lookups above
      // escapes and fails the test.
      try {
        EXPECT_TRUE(header->Write()->Bytes().ends_with('\r'));
      } catch (const mac_error&) {
        // A text may outgrow a string when it is converted.
      }
    }
  }
}

TEST(HostileMessage, PartTreesStayInsideTheirMessage) {
  std::mt19937 random(2);
  TemporaryHome home;
  ContentMapping mapping(home.Path("Content.map"));
  for (int round = 0; round < 100; ++round) {
    // Three rounds out of four, on average, declare MIME version 1, the others 0.
    std::string text =
        "MIME-Version: " + std::to_string(random() % 4 > 0) + "\nContent-Type: multipart/mixed; boundary=b\n";
    text += "\n--b\n" + RandomText(random, 60);
    SCOPED_TRACE(text);
    ReceivedMessage message(text);
    // Leaves that are cut from a body may count beside the body itself, so the sum has room for
    // twice the text.
    EXPECT_LE(LengthOfBodies(message.root), static_cast<int64_t>(2 * text.size()));
    Sink sink;
    uint8_t charset = 1;
    std::unique_ptr<ByteStream> desktopMessage;
    // The texts go first: one that the sink has used up loses its stream, and CollectEnclosures
    // passes over parts without one.
    message.root.CollectBodyParts(sink, charset, desktopMessage);
    message.root.CollectEnclosures(sink, mapping);
  }
}

}  // namespace
}  // namespace lark
