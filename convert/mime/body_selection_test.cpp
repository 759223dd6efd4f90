/*
 * Runs whole messages through CollectBodyParts and compares what the sink was offered and what the
 * parts hold afterwards. Selection wraps the given parts in a multipart message and collects them
 * in its constructor, and TextSink writes down each text it gets. DescribeParts shows in brackets
 * the text of parts that still have their stream.
 */
#include <gtest/gtest.h>

#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

// Notes each text with its charset and format, and takes those that don't hold "refuse".
class TextSink : public TextToLkStyled {
 public:
  bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) override {
    std::string text;
    // CR is noted as a bar and LF as a slash, so that the expected strings show which line ends
    // each format gets.
    for (uint8_t c; input.GetChar(c);) text += c == '\r' ? '|' : c == '\n' ? '/' : static_cast<char>(c);
    offered +=
        std::to_string(charsetCode) + "," + std::to_string(static_cast<int>(format)) + " " + text + "\n";
    return text.find("refuse") == std::string::npos;
  }
  void WriteDocument() override {}

  std::string offered;
};

struct Selection {
  explicit Selection(std::string_view parts)
      : message("MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n\n" + std::string(parts) +
                "--b--\n") {
    message.root.CollectBodyParts(sink, charset, desktopMessage);
  }

  ReceivedMessage message;
  TextSink sink;
  uint8_t charset = 2;
  std::unique_ptr<ByteStream> desktopMessage;
};

TEST(CollectBodyParts, OffersTextsAndNamesTheRefusedOnes) {
  // The Greek text is plain ASCII, so only the sink's refusal keeps it; as part 2 at depth 1 it is
  // named "Text12.htm". The named text and message/partial are never offered, whereas the name
  // "Message Body" doesn't make a file. The two Japanese letters arrive as Shift-JIS.
  Selection selection(
      "--b\n\nfirst\n"
      "--b\nContent-Type: text/html; charset=iso-8859-7\n\nrefuse\nthis\n"
      "--b\nContent-Type: text/plain; name=file.txt\n\nfile\n"
      "--b\nContent-Type: text/enriched; name=\"Message Body\"\n\nbody\n"
      "--b\nContent-Type: message/rfc822\n\nSubject: x\n"
      "--b\nContent-Type: message/partial\n\npartial\n"
      "--b\nContent-Type: text/plain; charset=iso-2022-jp\n\n\x1B$BF|K\\\x1B(B\n");
  EXPECT_EQ(selection.sink.offered,
            "1,2 first\n"
            "8,0 refuse|/this\n"
            "1,1 body\n"
            "1,2 Subject: x\n"
            "25,2 \x93\xFA\x96{\n");
  // The charset began as 2, rose to 8 with the second text and was set to 25 by the Japanese one.
  EXPECT_EQ(selection.charset, 25);
  EXPECT_EQ(DescribeParts(selection.message.root),
            "0.0 multipart/mixed\n"
            " 1.1 /\n"
            " 1.2 text/html 'Text12.htm' [refuse|this]\n"
            " 1.3 text/plain 'file.txt' [file]\n"
            " 1.4 text/enriched 'Message Body'\n"
            " 1.5 message/rfc822\n"
            " 1.6 message/partial [partial]\n"
            " 1.7 text/plain\n");
}

TEST(CollectBodyParts, HandsOutTheFirstMessageInTheClientsOwnFormat) {
  // The text before the client's own message has already been offered when that is found. The
  // second such message and the later text keep their streams.
  Selection selection(
      "--b\n\nfirst\n"
      "--b\nContent-Type: application/larkspire\n\nown\n"
      "--b\nContent-Type: application/larkspire\n\nsecond\n"
      "--b\n\nlater\n");
  EXPECT_EQ(selection.sink.offered, "1,2 first\n");
  EXPECT_EQ(selection.desktopMessage->ReadToEnd(), "own");
  EXPECT_EQ(DescribeParts(selection.message.root),
            "0.0 multipart/mixed\n"
            " 1.1 /\n"
            " 1.2 application/larkspire\n"
            " 1.3 application/larkspire [second]\n"
            " 1.4 / [later]\n");
}

TEST(CollectBodyParts, OffersTheOnlyPartWhateverItsName) {
  ReceivedMessage message("MIME-Version: 1.0\nContent-Type: text/plain; name=a.txt\n\nx\n");
  TextSink sink;
  uint8_t charset = 1;
  std::unique_ptr<ByteStream> desktopMessage;
  message.root.CollectBodyParts(sink, charset, desktopMessage);
  // At depth 0 the name doesn't turn the text into a file. The final line end stays, while in a
  // multipart it belongs to the boundary that follows.
  EXPECT_EQ(sink.offered, "1,2 x|\n");
}

}  // namespace
}  // namespace lark
