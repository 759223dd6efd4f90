/*
 * Sends a file "a.txt" with two forks through each of the writers and checks what comes back.
 * Written produces the bytes of a part, and HeaderOf and BodyOf cut it at the first empty line.
 * The header is then compared as text, while the body runs through decoders that mirror the
 * encoders. Leaving the header out is tested by how the output begins.
 */
#include "convert/outbound/enclosure_part_writers.h"

#include <gtest/gtest.h>

#include "convert/coders/apple_single_decoder.h"
#include "convert/coders/base64.h"
#include "convert/coders/binhex_text.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/tool_test_support.h"
#include "convert/coders/uuencode.h"
#include "convert/core/byte_buffer.h"
#include "convert/core/crlf_converter.h"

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
  // The writer takes ownership of the file made here; the remaining arguments follow in the
  // writer's own order.
  write(file, MakeMacFile(kData, "resources"), arguments...);
  file.Close();
  return home.Read("part");
}

// The body behind the header, as it is read: with CR line ends and single dots.
std::unique_ptr<ByteStream> BodyOf(const std::string& part) {
  // Meant for parts with a header, as the first empty line marks the cut.
  auto body = std::make_unique<ByteBuffer>(part.substr(part.find("\r\n\r\n") + 4));
  return std::make_unique<CRLFConverter>(std::move(body), LineEnd::kCr, DotHandling::kRemove);
}

std::string HeaderOf(const std::string& part) { return part.substr(0, part.find("\r\n\r\n") + 4); }

class EnclosurePartWriters : public testing::Test {
 protected:
  // Checks the name and both forks. Since the decoders get just the body, the name must have
  // travelled inside the coding.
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
  AppleSingleDecoder file(std::make_unique<UUDecoder>(BodyOf(part)));
  ExpectWholeFile(file);
  // Alone among the writers that take a PartHeader, this one puts no CRLF before the body when its
  // header is left out.
  EXPECT_TRUE(Written(WriteUUEncodeEnclosure, PartHeader::kLeaveOut).starts_with("begin "));
}

TEST_F(EnclosurePartWriters, UuencodeTheDataForkAlone) {
  const std::string part = Written(WriteOctetStreamEnclosure, kCharsetUsAscii, PartHeader::kWrite);
  EXPECT_EQ(HeaderOf(part),
            "Content-Type: application/octet-stream; name=\"a.txt\"\r\n"
            "Content-Transfer-Encoding: x-uuencode\r\n\r\n");
  // The 14 bytes of kData make one line whose length character is 32 + 14 = 46, a dot, which the
  // writer doubles.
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
  // Searched for rather than compared, as AppleSingle puts a header and the other entries around
  // the data.
  EXPECT_NE(raw.find(kData), std::string::npos) << "raw bytes stay as they are";
}

}  // namespace
}  // namespace lark
