/*
 * Checks how a message is cut into parts and how the two walks then use the parts up.
 * ReceivedMessage writes a text to a file and reads it into a tree: a header that doesn't describe
 * the body leads to DecodeLeaf, a MIME header to ReadContentParams. TextSink and EnclosureNotes
 * stand at the ends of the walks and write down what they get as text to compare. A walk takes the
 * streams it uses out of the tree, so DescribeParts afterwards shows a body in brackets only for
 * what is left.
 */
#include <gtest/gtest.h>

#include "convert/coders/apple_single.h"
#include "convert/coders/base64.h"
#include "convert/coders/binhex.h"
#include "convert/core/memory_stream.h"
#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

constexpr const char* kBinHex = "(This file must be converted with BinHex 4.0)\n:#9k\"4%9:\n";
// The # stands for a line of three bytes (35 - 32 = 3), here "Cat"; the line with the lone
// backquote has length 0 and ends the data.
constexpr const char* kUuencoded = "begin 644 cat.txt\n#0V%T\n`\nend\n";

std::string Leaves(std::string_view body) {
  ReceivedMessage message("Subject: x\n\n" + std::string(body));
  return DescribeParts(message.root);
}

TEST(DecodeLeaf, CutsABodyIntoTextAndFiles) {
  // A BinHex leaf stays coded in the tree, with its notice line, whereas a uuencoded one is
  // decoded already. BinHex is taken apart only by CollectEnclosures.
  std::string binHexLeaf = "[(This file must be converted with BinHex 4.0)|:#9k\"4%9:]\n";
  EXPECT_EQ(Leaves("one\n" + std::string(kBinHex) + "\ntwo\n" + kUuencoded + "\nthree\n"),
            "0.0 /\n"
            " 1.1 text/plain [one|]\n"
            " 1.2 application/mac-binhex40 " +
                binHexLeaf +
                " 1.3 text/plain [two|]\n"
                " 1.4 application/octet-stream 'cat.txt' [Cat]\n"
                " 1.5 text/plain [three|]\n");
  // Files that follow each other directly get no empty text leaf between them.
  EXPECT_EQ(Leaves(std::string(kUuencoded) + kBinHex),
            "0.0 /\n"
            " 1.1 application/octet-stream 'cat.txt' [Cat]\n"
            " 1.2 application/mac-binhex40 " +
                binHexLeaf);
}

TEST(DecodeLeaf, LeavesTextAlone) {
  // A "begin" inside a line starts no file. Of two dots at the start of a line one is dropped, as
  // in mail transport.
  EXPECT_EQ(Leaves("We begin 2024 and send\n..x\n"), "0.0 /\n 1.1 text/plain [We begin 2024 and send|.x|]\n");
  EXPECT_EQ(Leaves(""), "0.0 /\n");
}

TEST(DecodeLeaf, KnowsAppleSingleFiles) {
  // The four bytes of this file are enough to change its subtype, although the "begin" line tells
  // nothing but a name.
  EXPECT_EQ(ReceivedMessage("Subject: x\n\nbegin 644 a\n$``46``\n`\nend\n").root.children.at(0)->subtype,
            "applefile");
}

TEST(DecodeLeaf, KeepsAFileWhoseNameIsTooLong) {
  // 300 characters don't fit in a Str255. The file must still be cut out and decoded, and the text
  // after it must stay a part of its own.
  ReceivedMessage message("Subject: x\n\nbegin 644 " + std::string(300, 'n') + "\n#0V%T\n`\nend\n\ntext\n");
  ASSERT_EQ(message.root.children.size(), 2u);
  EXPECT_NE(message.root.children[0]->decodedStream, nullptr);
}

TEST(DecodeLeaf, DetectsTheCharsetOfText) {
  struct Case {
    const char* body;
    uint8_t charset;
  };
  for (const Case& c : {Case{"plain", 1}, Case{"\x1B$BF|K\\\x1B(B", 26}, Case{"caf\xE9 ", kCharsetUtf8}}) {
    ReceivedMessage message("Subject: x\n\n" + std::string(c.body));
    EXPECT_EQ(message.root.children.at(0)->charset, c.charset) << c.body;
  }
}

TEST(DecodeLeaf, HasALimitOfLeaves) {
  std::string files;
  for (int i = 0; i < 5000; ++i) files += kUuencoded;
  // These would make 5001 leaves. The last one allowed takes all the rest as it stands, which is
  // why it is text and not BinHex.
  ReceivedMessage message("Subject: x\n\n" + files + kBinHex);
  EXPECT_LE(message.root.children.size(), kMaxMailParts);
  EXPECT_EQ(message.root.children.back()->type, "text");
}

// Notes each text with its charset and format, and takes those that don't hold "refuse".
class TextSink : public TextToLkStyled {
 public:
  bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) override {
    std::string text;
    // CR and LF get different signs, so that the notes show which line ends a format is given:
    // HTML keeps CR LF, plain text comes with CR alone.
    for (uint8_t c; input.GetChar(c);) text += c == '\r' ? '|' : c == '\n' ? '/' : static_cast<char>(c);
    // Noted before the answer is given, so a refused text shows up here too.
    offered +=
        std::to_string(charsetCode) + "," + std::to_string(static_cast<int>(format)) + " " + text + "\n";
    return text.find("refuse") == std::string::npos;
  }
  void WriteDocument() override {}

  std::string offered;
};

struct Selection {
  // The parts must end with a line end, or the closing boundary wouldn't begin a line. The walk
  // runs right here, so a test only looks at what it left behind.
  explicit Selection(std::string_view parts)
      : message("MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n\n" + std::string(parts) +
                "--b--\n") {
    message.root.CollectBodyParts(sink, charset, desktopMessage);
  }

  ReceivedMessage message;
  TextSink sink;
  uint8_t charset = 2;
  // Its bytes come from the message file, so it is declared after the message and is destroyed
  // before it.
  std::unique_ptr<ByteStream> desktopMessage;
};

TEST(CollectBodyParts, OffersTextsAndNamesTheRefusedOnes) {
  Selection selection(
      "--b\n\nfirst\n"
      "--b\nContent-Type: text/html; charset=iso-8859-7\n\nrefuse\nthis\n"
      "--b\nContent-Type: text/plain; name=file.txt\n\nfile\n"
      "--b\nContent-Type: text/enriched; name=\"Message Body\"\n\nbody\n"
      "--b\nContent-Type: message/rfc822\n\nSubject: x\n"
      "--b\nContent-Type: message/partial\n\npartial\n"
      "--b\nContent-Type: text/plain; charset=iso-2022-jp\n\n\x1B$BF|K\\\x1B(B\n");
  // First the charset, then the format: 0 for HTML, 1 for enriched, 2 for plain text, which is
  // also used for a part without a type and for an enclosed message. The name file.txt makes a
  // file of its part, but "Message Body" doesn't. The ISO-2022-JP text arrives as Shift-JIS under
  // code 25.
  EXPECT_EQ(selection.sink.offered,
            "1,2 first\n"
            "8,0 refuse|/this\n"
            "1,1 body\n"
            "1,2 Subject: x\n"
            "25,2 \x93\xFA\x96{\n");
  EXPECT_EQ(selection.charset, 25);
  // Only the refused text and the parts that were never offered still have a body. The 12 in the
  // new name matches depth 1 and index 2 of the part.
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
  Selection selection(
      "--b\n\nfirst\n"
      "--b\nContent-Type: application/larkspire\n\nown\n"
      "--b\nContent-Type: application/larkspire\n\nsecond\n"
      "--b\n\nlater\n");
  // The text before the client's own message has been offered already; what comes after stays in
  // the tree, even a second message of that kind.
  EXPECT_EQ(selection.sink.offered, "1,2 first\n");
  EXPECT_EQ(selection.desktopMessage->ReadToEnd(), "own");
  EXPECT_EQ(DescribeParts(selection.message.root),
            "0.0 multipart/mixed\n"
            " 1.1 /\n"
            " 1.2 application/larkspire\n"
            " 1.3 application/larkspire [second]\n"
            " 1.4 / [later]\n");
}

// Here the root itself is the leaf. In a multipart such a name would make it a file, but then this
// message would have no text. Its last line end stays, since no boundary follows to claim it.
TEST(CollectBodyParts, OffersTheOnlyPartWhateverItsName) {
  ReceivedMessage message("MIME-Version: 1.0\nContent-Type: text/plain; name=a.txt\n\nx\n");
  TextSink sink;
  uint8_t charset = 1;
  std::unique_ptr<ByteStream> desktopMessage;
  message.root.CollectBodyParts(sink, charset, desktopMessage);
  EXPECT_EQ(sink.offered, "1,2 x|\n");
}

// Notes each enclosure as "name type/creator: data fork, resource fork".
class EnclosureNotes : public EnclosureWriter {
 public:
  void AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) override {
    // A null fork is noted like an empty one, so the notes can't tell them apart.
    Note(info, dataFork ? dataFork->ReadToEnd() : "", resourceFork ? resourceFork->ReadToEnd() : "");
  }
  void AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) override {
    // The data fork has to be read before the switch, which moves the stream on to the resource
    // fork.
    std::string data = file.ReadToEnd();
    file.SwitchToResourceFork();
    Note(info, data, file.ReadToEnd());
  }
  // Names for nameless files are made from this count, so it must grow with each enclosure.
  size_t EnclosureCount() const override { return infos.size(); }
  void MarkFailedDelivery() override { isFailure = true; }

  std::string text;
  std::vector<EnclosureInfo> infos;
  bool isFailure = false;

 private:
  void Note(const EnclosureInfo& info, const std::string& data, const std::string& resources) {
    text +=
        info.name.Text() + " " + FourCharText(info.fileType) + "/" + FourCharText(info.creator) + ": " + data;
    text += resources.empty() ? "\n" : ", " + resources + "\n";
    infos.push_back(info);
  }
};

std::string Multipart(std::string_view subtype, std::string_view parts) {
  return "MIME-Version: 1.0\nContent-Type: multipart/" + std::string(subtype) + "; boundary=b\n\n" +
         std::string(parts) + "--b--\n";
}

// Runs no CollectBodyParts first, so nothing has been taken out of the tree before. The notes hold
// copies and outlive the message.
EnclosureNotes Collect(const std::string& messageText) {
  ReceivedMessage message(messageText);
  TemporaryHome home;
  ContentMapping mapping(
      home.Write("Content.map", "pdf,CARO,PDF ,application,pdf\rgif,ogle,GIFf,image,gif\r"));
  EnclosureNotes notes;
  message.root.CollectEnclosures(notes, mapping);
  return notes;
}

std::unique_ptr<MacFileStream> MacFile() {
  // The lengths must match the four bytes of each fork. The name differs from the "outer" that the
  // tests give to the parts, which shows whose name wins.
  auto file = std::make_unique<MacFileStream>(std::make_unique<ByteStreamOnMemory>("data"), 4,
                                              std::make_unique<ByteStreamOnMemory>("rsrc"), 4);
  file->name.AssignBytes("Inner name");
  file->fileType = FourChars("TEXT");
  file->creator = FourChars("ttxt");
  file->creationTime = 1'000'000'000;
  file->modificationTime = 1'000'000'060;
  return file;
}

std::string ApplePart(AppleForm form) {
  std::string coded = Base64Encoder(std::make_unique<AppleSingleEncoder>(MacFile(), form)).ReadToEnd();
  // ReceivedMessage makes CR LF from LF only, so the CR line ends of the encoder must become LF
  // first.
  for (char& c : coded) c = c == '\r' ? '\n' : c;
  return "--b\nContent-Type: application/applefile\nContent-Transfer-Encoding: base64\n\n" + coded + "\n";
}

TEST(CollectEnclosures, NamesAndTypesPlainFiles) {
  EXPECT_EQ(Collect(Multipart("mixed",
                              "--b\nContent-Type: image/gif\n\na\n"
                              "--b\nContent-Type: application/x; name=\"R.x.PDF\"\n\nb\n"
                              "--b\nContent-Type: application/x; name=\"R.\"\n\nc\n"
                              "--b\nContent-Type: application/x; name=c.pdf; x-mac-type=54455854\n\nd\n"
                              "--b\nContent-Type: image/png\n\ne\n"
                              "--b\nContent-Type: image/gif; name=Message_body.txt\n\nf\n"))
                .text,
            "image0 GIFf/ogle: a\n"
            "R.x.PDF PDF /CARO: b\n"
            "R. \?\?\?\?/\?\?\?\?: c\n"
            "c.pdf TEXT/\?\?\?\?: d\n"
            "image4 \?\?\?\?/\?\?\?\?: e\n"
            "Message_body.txt GIFf/ogle: f\n");
}

TEST(CollectEnclosures, TakesMacintoshFilesApart) {
  std::string binHex = BinHexEncoder(MacFile()).ReadToEnd();
  for (char& c : binHex) c = c == '\r' ? '\n' : c;
  EnclosureNotes notes =
      Collect(Multipart("mixed", "--b\nContent-Type: application/mac-binhex40; name=outer\n\n" + binHex +
                                     "\n" + ApplePart(AppleForm::kSingle)));
  EXPECT_EQ(notes.text, "Inner name TEXT/ttxt: data, rsrc\nInner name TEXT/ttxt: data, rsrc\n");
  // Only the AppleSingle file is asked for its times, since the BinHex format has no field for
  // them.
  EXPECT_EQ(notes.infos[1].creationTime, 1'000'000'000);
  EXPECT_EQ(notes.infos[1].modificationTime, 1'000'000'060);
}

TEST(CollectEnclosures, JoinsAnAppleDoublePair) {
  std::string header = ApplePart(AppleForm::kDoubleHeader);
  std::string data = "--b\nContent-Type: image/jpeg; name=outer\n\njpeg\n";
  // Name, types and resource fork come from the header part, the data fork from the other one,
  // whose own name and image type don't count.
  EXPECT_EQ(Collect(Multipart("appledouble", header + data)).text, "Inner name TEXT/ttxt: jpeg, rsrc\n");
  // Three parts are no pair, so each becomes an enclosure by itself.
  EXPECT_EQ(Collect(Multipart("appledouble", header + data + data)).infos.size(), 3u);

  // When the header can't be decoded, the pair is given up and both parts are enclosed under their
  // own names.
  std::string broken = "--b\nContent-Type: application/applefile; name=a\n\nbroken\n";
  EXPECT_EQ(Collect(Multipart("appledouble", broken + data)).text,
            "a \?\?\?\?/\?\?\?\?: broken\nouter \?\?\?\?/\?\?\?\?: jpeg\n");
}

TEST(CollectEnclosures, EnclosesAsItCameWhatCannotBeDecoded) {
  // The three fail at different points: no AppleSingle file at all, no colon to start the BinHex
  // data, and data too short for a BinHex header. Each body must still come out from its first
  // byte, whatever the attempt had read.
  EXPECT_EQ(Collect(Multipart("mixed",
                              "--b\nContent-Type: application/applefile; name=a\n\nno such file\n"
                              "--b\nContent-Type: application/mac-binhex40; name=b\n\nno colon\n"
                              "--b\nContent-Type: application/mac-binhex40; name=c\n\n:#9k:\n"))
                .text,
            "a \?\?\?\?/\?\?\?\?: no such file\n"
            "b \?\?\?\?/\?\?\?\?: no colon\n"
            "c \?\?\?\?/\?\?\?\?: :#9k:\n");
}

TEST(CollectEnclosures, MarksReportsOfFailure) {
  struct Case {
    std::string report;
    bool isFailure;
  };
  // A report counts as a failure unless it says delivered or relayed, in any case of letters. In
  // the last one the word stands behind 9000 other characters, too far in to be found, yet the
  // enclosure must still hold the whole report.
  const Case cases[] = {
      {"Action: failed", true},
      {"Action: Delivered", false},
      {"Action: RELAYED", false},
      {std::string(9000, 'x') + " delivered", true},
  };
  for (const Case& c : cases) {
    EnclosureNotes notes =
        Collect(Multipart("report", "--b\nContent-Type: message/delivery-status\n\n" + c.report + "\n"));
    EXPECT_EQ(notes.isFailure, c.isFailure) << c.report.substr(0, 20);
    EXPECT_EQ(notes.text, "Delivery Status DELI/DELI: " + c.report + "\n");
  }
}

}  // namespace
}  // namespace lark
