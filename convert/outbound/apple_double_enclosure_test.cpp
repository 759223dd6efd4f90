/*
 * Writes a small file through AppleDoubleEnclosure into a temporary folder and compares the bytes,
 * then checks the choice of a MIME type and the spelling of codes against tables. DataPart builds
 * a fresh converter and output file for each call, so the checks don't depend on one another.
 */
#include "convert/outbound/apple_double_enclosure.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"
#include "convert/coders/tool_test_support.h"
#include "convert/outbound/larkspire_to_internet.h"

namespace lark {
namespace {

// The part that a file "a.txt" with an empty resource fork becomes.
std::string DataPart(uint8_t encoding, LineEnd lineEnd) {
  TemporaryHome home;
  VELLO_File file(home.Path("part"));
  file.Open(EngineOpen::kReadWrite);
  LarkspireToInternet converter;
  // There is no such file, so the mapping has to do with what it knows by itself.
  const ContentMapping mapping(home.Path("missing"));
  const OutboundOptions options{.textCharset = kCharsetMacAscii, .fileEncoding = encoding};
  // Line ends and a lone dot are what a conversion of text would change.
  constexpr std::string_view kData = "a\r\n.\r\n";
  AppleDoubleEnclosure(converter, file, mapping, options, lineEnd)
      .Write(MakeMacFile(kData, ""), std::make_unique<ByteStreamOnMemory>(kData));
  // Closed before it is read back, so that everything has reached the file.
  file.Close();
  return home.Read("part");
}

TEST(AppleDoubleEnclosure, WritesTheDataForkWithItsMacintoshType) {
  const std::string fields =
      "Content-Type: text/plain; name=\"a.txt\";\n"
      "    x-mac-creator=74747874;\n"
      "    x-mac-type=54455854\n"
      "\n";
  // Encoding 4 is base64 and 3 is binary. The six bytes give eight characters without padding, and
  // two line ends follow; the binary form has the data and nothing behind it.
  EXPECT_EQ(DataPart(4, LineEnd::kLf), "Content-Transfer-Encoding: base64\n" + fields + "YQ0KLg0K\n\n");
  EXPECT_EQ(DataPart(3, LineEnd::kLf), "Content-Transfer-Encoding: binary\n" + fields + "a\r\n.\r\n");
  // The line end changes the header and the base64 lines, but not the coded data.
  EXPECT_TRUE(DataPart(4, LineEnd::kCrLf).ends_with("=54455854\r\n\r\nYQ0KLg0K\r\n\r\n"));
}

TEST(EnclosureContentType, AsksTheExtensionWhenACodeIsUnknown) {
  constexpr FourCharCode kText = FourChars("TEXT"), kEditor = FourChars("ttxt"), kOther = FourChars("WXYZ");
  TemporaryHome home;
  // A row holds extension, creator, type and the two halves of the MIME type, and ends with a CR.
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
  // "README" and "notes." have no extension and are looked up by their unknown codes, which find
  // the row with question marks. "a.JPG" shows that case doesn't count.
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
  // A leading zero must survive, as must a zero byte in the middle.
  EXPECT_EQ(FourCharCodeToHex(0x0A00FF01), "0A00FF01");
}

}  // namespace
}  // namespace lark
