/*
 * Checks the Base64 filters against fixed texts and, with random bytes, against the base64
 * command-line tool in both directions. The fixed cases pin down how a text ends in each tested
 * style and what becomes of foreign characters and cut groups.
 */
#include "convert/coders/base64.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

std::string Encode(std::string_view bytes, const Base64Style& style = kBase64ForParts) {
  return RewindableFilterOutput(
      [&](auto source) { return std::make_unique<Base64Encoder>(std::move(source), style); }, bytes);
}

std::string Decode(std::string_view text) {
  return RewindableFilterOutput(
      [](auto source) { return std::make_unique<Base64Decoder>(std::move(source)); }, text);
}

TEST(Base64, EndsAsItsStyleSays) {
  // 57 bytes are 19 groups of three and give 19 * 4 = 76 characters, exactly one full line.
  const std::string line(57, '\0');
  const std::string codedLine(76, 'A');
  EXPECT_EQ(Encode(""), "\r");
  EXPECT_EQ(Encode("abc"), "YWJj\r\r");
  EXPECT_EQ(Encode("a"), "YQ==\r\r");
  EXPECT_EQ(Encode(line), codedLine + "\r\r");
  EXPECT_EQ(Encode("ab", kBase64ForWords), "YWI=");
  EXPECT_EQ(Encode(line + "ab", kBase64ForWords), codedLine + "YWI=");

  constexpr Base64Style kFramed{.padChar = 0, .endChar = ':'};
  EXPECT_EQ(Encode("", kFramed), ":\r");
  EXPECT_EQ(Encode("ab", kFramed), "YWI:\r");
  EXPECT_EQ(Encode(line, kFramed), codedLine + "\r:\r");
}

TEST(Base64, DecodesAcrossForeignBytes) {
  EXPECT_EQ(Decode("YW\r\n*Jj"), "abc");
  EXPECT_EQ(Decode("YWI="), "ab");
  EXPECT_EQ(Decode("YQ"), "a");
  EXPECT_EQ(Decode("Y"), "");
  EXPECT_EQ(Decode("YWI=YWJj"), "ab\x18X\x98") << "padding doesn't end the text";
}

TEST(Base64, SpeaksWithTheBase64Tool) {
  std::mt19937 random(3);
  ToolFolder tools;
  // 57 bytes fill one line and 3648 fill 64, so the sizes lie on both sides of a line's end.
  for (size_t size : {1, 56, 57, 58, 3647, 3648, 3649, 20000}) {
    SCOPED_TRACE(size);
    std::string bytes = RandomBytes(random, size);
    EXPECT_EQ(tools.Run("base64 -d", CrToLf(Encode(bytes))), bytes);
    EXPECT_EQ(Decode(tools.Run("base64", bytes)), bytes);
  }
}

}  // namespace
}  // namespace lark
