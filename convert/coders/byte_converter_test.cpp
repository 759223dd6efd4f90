/*
 * Checks the tables between various charsets and the Macintosh set by sending text through a
 * ByteConverter. Through builds the filter for one table and returns its output, which the tests
 * compare with a return trip, with Python's codecs or with literal bytes. The tests on shared and
 * unshared characters divide the 256 Latin-1 bytes between them, 231 to 25.
 */
#include "convert/coders/byte_converter.h"

#include <numeric>

#include "convert/coders/charset_registry.h"
#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

// The byte at index i has the value i, so a converted copy reads as the table itself.
std::string AllBytes() {
  std::string bytes(256, '\0');
  std::iota(bytes.begin(), bytes.end(), '\0');
  return bytes;
}

std::string Through(const ByteTable& table, std::string_view text, Unmapped unmapped = Unmapped::kWriteNul) {
  return RewindableFilterOutput(
      [&](auto source) { return std::make_unique<ByteConverter>(std::move(source), table, unmapped); }, text);
}

TEST(ByteConverter, Latin1TextSurvivesTheWayThereAndBack) {
  std::string mac = Through(ConversionTableToMac(kCharsetLatin1), AllBytes());
  EXPECT_EQ(Through(ConversionTableFromMac(kCharsetLatin1), mac), AllBytes());
  EXPECT_EQ(Through(ConversionTableToMac(kCharsetUsAscii), AllBytes()), mac);
}

TEST(ByteConverter, SharedCharactersAreThoseOfPythonsCodecs) {
  // Where the two sets share a character; 0xDB is the currency sign in the older Macintosh set.
  std::string expected = ToolFolder().Run(R"(python3 -c "
import sys
for b in range(256):
    c = bytes([b]).decode('cp1252', 'replace')
    m = c.replace('\u20ac', '\ufffd').replace('\u00a4', '\u20ac').encode('mac_roman', 'replace')
    sys.stdout.buffer.write(m if m != b'?' or b == 63 else b'\0')
")",
                                          "");
  std::string mac = Through(ConversionTableToMac(kCharsetLatin1), AllBytes());
  // The loop below indexes up to 255, so a script that wrote less has to stop the test here.
  ASSERT_EQ(expected.size(), 256u);
  int shared = 0;
  for (size_t i = 1; i < 256; ++i) {
    // NUL is the script's sign for a character that isn't shared. The real question mark, 63, is
    // kept apart from the one that encode writes for a failure.
    if (expected[i] == 0) continue;
    EXPECT_EQ(mac[i], expected[i]) << i;
    ++shared;
  }
  // The loop leaves out byte 0, whose NUL would look like that sign; the added 1 counts it.
  EXPECT_EQ(shared + 1, 231);
}

TEST(ByteConverter, PairsUpTheCharactersThatAreNotShared) {
  const std::string latin =
      "\x80\x81\x8A\x8D\x8E\x8F\x90\x9A\x9D\x9E\xA6\xAD\xB2\xB3\xB9\xBC\xBD\xBE\xD0\xD7\xDD\xDE\xF0\xFD\xFE";
  const std::string mac =
      "\xAD\xB0\xB7\xB3\xDA\xB6\xC6\xFB\xFF\xBD\xC3\xFD\xC5\xBA\xF5\xB9\xB8\xB2\xF0\xD7\xF9\xDE\xFA\xFE\xDF";
  EXPECT_EQ(Through(ConversionTableToMac(kCharsetLatin1), latin), mac);
}

TEST(ByteConverter, NationalVariantsOfAscii) {
  struct Case {
    const char* charset;
    std::string mac;
    // Some literals are joined from two, as "\x7D"s + "e", because the e would otherwise be read
    // as another hex digit.
    std::string coded;
  };
  // Bullets have no counterpart anywhere; letters fall back to the plain one.
  const Case cases[] = {
      {"iso-646.de", "\x9F\x8E\xA5", "\x7D"s + "e"}, {"iso-646.nl", "\x9F\xD8\xAB", "u["},
      {"iso-646.se", "\x80\x8E\x9F", "[eu"},         {"iso-646.dk", "\xAE\xBE\xA7", "[{b"},
      {"iso-646.es", "\x96\x84\xC0", "|N"},          {"iso-646.fr", "\x8E\x83\xAC", "{@~"},
      {"iso-646.it", "\x8E\x97\x93", "e}~"},         {"iso-646.pt", "\x82\x9A", "\\|"},
      {"iso-646.ch", "\x8F\x99\xA7", "_o"},          {"iso-646.ca", "\x99\xA7", "`"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.charset);
    uint8_t code = CharsetCodeFromName(c.charset);
    // In the German case 0x9F becomes 0x7D, 0x8E falls back to e and 0xA5 is dropped, so three
    // bytes give two.
    EXPECT_EQ(Through(ConversionTableFromMac(code), c.mac, Unmapped::kDrop), c.coded);
    EXPECT_EQ(Through(ConversionTableToMac(code), "aZ#@\x80\xFF", Unmapped::kDrop), "aZ#@");
  }
  EXPECT_EQ(Through(ConversionTableToMac(13), "[\\]^`{|}~"), "\x80\x85\x81\x86\x8E\x8A\x9A\x8C\x9F");
  // Without kDrop the bullet leaves a NUL behind. A plain "\0" literal would compare as an empty
  // string.
  EXPECT_EQ(Through(ConversionTableFromMac(13), "\xA5"), std::string(1, '\0'));
}

TEST(ByteConverter, HasTablesForFourteenCharsets) {
  for (uint8_t code = 0; code < 32; ++code) {
    // Two codes and the twelve from 13 to 24 make the fourteen.
    bool hasTables = code == 1 || code == 2 || (code >= 13 && code <= 24);
    if (hasTables) {
      EXPECT_NO_THROW(ConversionTableToMac(code));
      EXPECT_NO_THROW(ConversionTableFromMac(code));
    } else {
      EXPECT_THROW(ConversionTableToMac(code), mac_error) << int{code};
      EXPECT_THROW(ConversionTableFromMac(code), mac_error) << int{code};
    }
  }
}

}  // namespace
}  // namespace lark
