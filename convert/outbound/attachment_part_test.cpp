/*
 * Tests the attachment writers by putting a small Macintosh file into a part and reading it back.
 * Written, HeaderOf and BodyOf serve the free writers: headers are compared as text, while bodies
 * go through the matching decoders, which must return what went in. DataPart does the writing for
 * AppleDoubleEnclosure, whose output is compared as text throughout. The last tests check the
 * choice of content type against a small table, and the hex form of codes.
 */
#include "convert/outbound/attachment_part.h"

#include <gtest/gtest.h>

#include "convert/coders/apple_single.h"
#include "convert/coders/base64.h"
#include "convert/coders/binhex.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/tool_test_support.h"
#include "convert/coders/uuencode.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/memory_stream.h"
#include "convert/outbound/larkspire_to_internet.h"

namespace lark {
namespace {

// Uuencoded, this takes a line that begins with a dot.
constexpr std::string_view kData = "AB\r\n.\r\nHIJKLMN";

// What a writer makes of a file "a.txt".
template <typename Writer, typename... Arguments>
std::string Written(Writer write, Arguments... arguments) {
  TemporaryHome home;
  VELLO_File file(home.Path("part"));
  file.Open(EngineOpen::kReadWrite);
  // Each call has an output file of its own, so a test can run a writer twice without mixing the
  // results.
  write(file, MakeMacFile(kData, "resources"), arguments...);
  file.Close();
  return home.Read("part");
}

// The body behind the header, as it is read: with CR line ends and single dots.
std::unique_ptr<ByteStream> BodyOf(const std::string& part) {
  // Adding 4 skips the empty line itself, so the part must have a header.
  auto body = std::make_unique<ByteBuffer>(part.substr(part.find("\r\n\r\n") + 4));
  return std::make_unique<CRLFConverter>(std::move(body), LineEnd::kCr, DotHandling::kRemove);
}

std::string HeaderOf(const std::string& part) { return part.substr(0, part.find("\r\n\r\n") + 4); }

class EnclosurePartWriters : public testing::Test {
 protected:
  // The decoder is given the body only, so the name compared here comes from the encoded file and
  // not from the header.
  static void ExpectWholeFile(MacFileStream& file) {
    EXPECT_EQ(file.name, "a.txt");
    EXPECT_EQ(file.ReadToEnd(), kData);
    file.SwitchToResourceFork();
    EXPECT_EQ(file.ReadToEnd(), "resources");
  }

 private:
  TestConversion conversion_;
};

TEST_F(EnclosurePartWriters, UuencodeTheWholeFile) {
  const std::string part = Written(WriteUUEncodeEnclosure, PartHeader::kWrite);
  EXPECT_EQ(HeaderOf(part), "Content-Type: application/uuencode\r\n\r\n");
  // The layers come off in the reverse of the order in which they went on: uuencode first, then
  // the AppleSingle inside it.
  AppleSingleDecoder file(std::make_unique<UUDecoder>(BodyOf(part)));
  ExpectWholeFile(file);
  EXPECT_TRUE(Written(WriteUUEncodeEnclosure, PartHeader::kLeaveOut).starts_with("begin "));
}

TEST_F(EnclosurePartWriters, UuencodeTheDataForkAlone) {
  const std::string part = Written(WriteOctetStreamEnclosure, kCharsetUsAscii, PartHeader::kWrite);
  EXPECT_EQ(HeaderOf(part),
            "Content-Type: application/octet-stream; name=\"a.txt\"\r\n"
            "Content-Transfer-Encoding: x-uuencode\r\n\r\n");
  // kData has 14 bytes, and 32 + 14 is 46, the code of a dot, so the coded line starts with one
  // and gets a second.
  EXPECT_NE(part.find("\r\n.."), std::string::npos) << "a line of 14 bytes begins with a dot";
  EXPECT_EQ(UUDecoder(BodyOf(part)).ReadToEnd(), kData);
  EXPECT_TRUE(
      Written(WriteOctetStreamEnclosure, kCharsetUsAscii, PartHeader::kLeaveOut).starts_with("\r\nbegin "));
}

TEST_F(EnclosurePartWriters, WriteBinHex) {
  const std::string part = Written(WriteBinHexEnclosure, kCharsetUsAscii, PartHeader::kWrite);
  EXPECT_EQ(HeaderOf(part), "Content-Type: application/mac-binhex40; name=\"a.txt\"\r\n\r\n");
  ExpectWholeFile(*MakeBinHexDecoder(BodyOf(part)));
  EXPECT_TRUE(Written(WriteBinHexEnclosure, kCharsetUsAscii, PartHeader::kLeaveOut).starts_with("\r\n("));
}

TEST_F(EnclosurePartWriters, WriteAppleFiles) {
  const std::string contentType = "Content-Type: application/applefile; name=\"a.txt\"\r\n";
  const std::string coded =
      Written(WriteAppleFileEnclosure, kCharsetUsAscii, AppleForm::kSingle, AppleFileCoding::kBase64);
  EXPECT_EQ(HeaderOf(coded), contentType + "Content-Transfer-Encoding: base64\r\n\r\n");
  AppleSingleDecoder file(std::make_unique<Base64Decoder>(BodyOf(coded)));
  ExpectWholeFile(file);

  const std::string raw =
      Written(WriteAppleFileEnclosure, kCharsetUsAscii, AppleForm::kSingle, AppleFileCoding::kRaw);
  EXPECT_EQ(HeaderOf(raw), contentType + "\r\n");
  // kData holds a line with a lone dot, which in SMTP would end the message; finding it unchanged
  // shows that the raw form leaves dots alone.
  EXPECT_NE(raw.find(kData), std::string::npos) << "raw bytes stay as they are";
}

// The part that a file "a.txt" with an empty resource fork becomes.
std::string DataPart(uint8_t encoding, LineEnd lineEnd) {
  TemporaryHome home;
  VELLO_File file(home.Path("part"));
  file.Open(EngineOpen::kReadWrite);
  LarkspireToInternet converter;
  // With no table file the codes count for nothing, so the extension "txt" has to give text/plain.
  const ContentMapping mapping(home.Path("missing"));
  const OutboundOptions options{.textCharset = kCharsetMacAscii, .fileEncoding = encoding};
  constexpr std::string_view kText = "a\r\n.\r\n";
  // The empty resource fork keeps this to a single part, with no wrapper and no header file.
  AppleDoubleEnclosure(converter, file, mapping, options, lineEnd)
      .Write(MakeMacFile(kText, ""), std::make_unique<ByteStreamOnMemory>(kText));
  file.Close();
  return home.Read("part");
}

TEST(AppleDoubleEnclosure, WritesTheDataForkWithItsMacintoshType) {
  const std::string fields =
      "Content-Type: text/plain; name=\"a.txt\";\n"
      "    x-mac-creator=74747874;\n"
      "    x-mac-type=54455854\n"
      "\n";
  // Six bytes make eight base64 characters: CRLF included, the "a" line gives YQ0K and the dot
  // line Lg0K. An empty line follows the coded text, but nothing follows the binary bytes, whose
  // CRLFs stay although the header ends its lines with LF.
  EXPECT_EQ(DataPart(4, LineEnd::kLf), "Content-Transfer-Encoding: base64\n" + fields + "YQ0KLg0K\n\n");
  EXPECT_EQ(DataPart(3, LineEnd::kLf), "Content-Transfer-Encoding: binary\n" + fields + "a\r\n.\r\n");
  EXPECT_TRUE(DataPart(4, LineEnd::kCrLf).ends_with("=54455854\r\n\r\nYQ0KLg0K\r\n\r\n"));
}

TEST(EnclosureContentType, AsksTheExtensionWhenACodeIsUnknown) {
  constexpr FourCharCode kText = FourChars("TEXT"), kEditor = FourChars("ttxt"), kOther = FourChars("WXYZ");
  TemporaryHome home;
  // The columns are extension, creator, type, MIME type and subtype, and each row ends with CR.
  const ContentMapping mapping(home.Write("Content.map",
                                          "txt,ttxt,TEXT,text,plain\r"
                                          "jpg,ogle,JPEG,image,jpeg\r"
                                          "gz,????,????,application,gzip\r"));
  struct Case {
    FourCharCode type;
    FourCharCode creator;
    std::string_view name;
    std::string_view subtype;
  };
  EXPECT_EQ(EnclosureContentType(ContentMapping(home.Path("missing")), kText, kEditor, "a.jpg").subtype,
            "jpeg")
      << "the table of common kinds has no codes";
  // The second case has codes that no row matches, yet they count as known, so "jpg" isn't asked
  // and octet-stream comes out. The last two have no usable extension, so the unknown codes
  // themselves are looked up and match the gz row.
  const Case cases[] = {
      {kText, kEditor, "a.jpg", "plain"},
      {kText, kOther, "a.jpg", "octet-stream"},
      {kText, kUnknownCode, "a.JPG", "jpeg"},
      {kUnknownCode, kUnknownCode, "archive.txt.gz", "gzip"},
      {kUnknownCode, kUnknownCode, ".txt", "plain"},
      {kUnknownCode, kUnknownCode, "a.unknown", "octet-stream"},
      {kUnknownCode, kUnknownCode, "README", "gzip"},
      {kUnknownCode, kUnknownCode, "notes.", "gzip"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(EnclosureContentType(mapping, c.type, c.creator, c.name).subtype, c.subtype) << c.name;
  }
}

TEST(FourCharCodeToHex, WritesTheCharactersInOrder) {
  EXPECT_EQ(FourCharCodeToHex(FourChars("TEXT")), "54455854");
  // The first digit is a zero, which has to stay.
  EXPECT_EQ(FourCharCodeToHex(0x0A00FF01), "0A00FF01");
}

}  // namespace
}  // namespace lark
