/*
 * Parses small MIME messages and compares the enclosures that come out of them with plain text.
 * Multipart and ApplePart build a message as a string, Collect parses it and lets the root part
 * hand its files to EnclosureNotes, and the tests compare the notes it returns. The content map in
 * Collect has just two lines, so the codes tell whether a lookup took place.
 */
#include <gtest/gtest.h>

#include "convert/coders/apple_single_encoder.h"
#include "convert/coders/base64.h"
#include "convert/coders/binhex_text.h"
#include "convert/core/memory_stream.h"
#include "convert/mime/mail_part_test_support.h"

namespace lark {
namespace {

// Notes each enclosure as "name type/creator: data fork, resource fork".
class EnclosureNotes : public EnclosureWriter {
 public:
  void AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) override {
    Note(info, dataFork ? dataFork->ReadToEnd() : "", resourceFork ? resourceFork->ReadToEnd() : "");
  }
  void AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) override {
    std::string data = file.ReadToEnd();
    file.SwitchToResourceFork();
    Note(info, data, file.ReadToEnd());
  }
  // CollectEnclosures numbers files without a name by this count, so it has to grow with each
  // enclosure noted.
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

EnclosureNotes Collect(const std::string& messageText) {
  ReceivedMessage message(messageText);
  TemporaryHome home;
  // Each line holds extension, creator, type and media type, so a PDF gets the type "PDF " and the
  // creator CARO.
  ContentMapping mapping(
      home.Write("Content.map", "pdf,CARO,PDF ,application,pdf\rgif,ogle,GIFf,image,gif\r"));
  EnclosureNotes notes;
  message.root.CollectEnclosures(notes, mapping);
  return notes;
}

std::unique_ptr<MacFileStream> MacFile() {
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
  for (char& c : coded) c = c == '\r' ? '\n' : c;
  return "--b\nContent-Type: application/applefile\nContent-Transfer-Encoding: base64\n\n" + coded + "\n";
}

// The image/gif without a name becomes image0 from its type and the count; the image/png is the
// fifth file and so image4. R.x.PDF is looked up by what follows its last dot, whatever the case
// of the letters, while R. has nothing there. The x-mac-type 54455854 is TEXT in hexadecimal. One
// known code is enough to skip the map, so c.pdf keeps an unknown creator.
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
  // The name inside the BinHex file wins over the name outer of its part.
  EXPECT_EQ(notes.text, "Inner name TEXT/ttxt: data, rsrc\nInner name TEXT/ttxt: data, rsrc\n");
  // The dates are checked for the AppleSingle file, because the BinHex one gets the current time
  // for both.
  EXPECT_EQ(notes.infos[1].creationTime, 1'000'000'000);
  EXPECT_EQ(notes.infos[1].modificationTime, 1'000'000'060);
}

TEST(CollectEnclosures, JoinsAnAppleDoublePair) {
  std::string header = ApplePart(AppleForm::kDoubleHeader);
  std::string data = "--b\nContent-Type: image/jpeg; name=outer\n\njpeg\n";
  EXPECT_EQ(Collect(Multipart("appledouble", header + data)).text, "Inner name TEXT/ttxt: jpeg, rsrc\n");
  // Three children are no pair, so each is enclosed by itself.
  EXPECT_EQ(Collect(Multipart("appledouble", header + data + data)).infos.size(), 3u);

  // Without a readable header the pair falls apart into two plain files under their own names.
  std::string broken = "--b\nContent-Type: application/applefile; name=a\n\nbroken\n";
  EXPECT_EQ(Collect(Multipart("appledouble", broken + data)).text,
            "a \?\?\?\?/\?\?\?\?: broken\nouter \?\?\?\?/\?\?\?\?: jpeg\n");
}

// The types promise a Macintosh file that the bodies don't hold. In the last one three characters
// of 6 bits make 2 whole bytes, too few for a BinHex header. The stream is rewound after the
// failed attempt, so the notes show the body from its first byte on.
TEST(CollectEnclosures, EnclosesAsItCameWhatCannotBeDecoded) {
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
  // Case doesn't matter, and the search covers the first 8192 bytes: behind 9000 letters the word
  // delivered comes too late, and the report counts as a failure.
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
