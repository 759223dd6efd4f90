/*
 * Checks uuencoding in both directions against text written out by hand, against the uuencode and
 * uudecode programs, and inside longer texts. Encode and Decode put a filter over a source and
 * collect its output, so that most cases are plain pairs of strings. The search for a block runs
 * on a real file, as it needs a FileStream.
 */
#include "convert/coders/uuencode.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

std::string Encode(std::string_view bytes, const std::string& name = "a.txt") {
  return RewindableFilterOutput(
      [&](auto source) { return std::make_unique<UUEncoder>(std::move(source), Str255(name)); }, bytes);
}

std::string Decode(std::string_view text) {
  return RewindableFilterOutput([](auto source) { return std::make_unique<UUDecoder>(std::move(source)); },
                                text);
}

TEST(UUEncode, WritesWholeBlocks) {
  EXPECT_EQ(Encode(""), "begin 644 a.txt\r`\rend\r");
  // A line starts with its length plus 32: '#' is 35, so three bytes. Cat is 43 61 74 in hex, in
  // groups of six bits 16, 54, 5 and 52, which plus 32 give 0V%T.
  EXPECT_EQ(Encode("Cat"), "begin 644 a.txt\r#0V%T\r`\rend\r");
  // One byte more than a line holds: 'M' is 77, for 45 bytes in 60 characters, and '!' stands for
  // the one left over, filled up to four characters.
  EXPECT_EQ(Encode(std::string(46, '\0')), "begin 644 a.txt\rM" + std::string(60, '`') + "\r!````\r`\rend\r");
  // A CR in the name would end the begin line early.
  EXPECT_EQ(Encode("", "a\rb"), "begin 644 a_b\r`\rend\r");
  EXPECT_NO_THROW(Encode("", std::string(53, 'n')));
  EXPECT_THROW(UUEncoder(nullptr, Str255(std::string(54, 'n'))), mac_error);
}

TEST(UUEncode, DecodesDamagedLinesByThemselves) {
  struct Case {
    const char* what;
    std::string text, bytes;
  };
  // The length at the start of a line decides how much it gives: '&' promises six bytes, so three
  // lost ones come out as zeros, while characters beyond the length are ignored. A last line
  // without its CR gives nothing.
  const Case cases[] = {
      {"plain", "begin 644 a\r#0V%T\r`\rend\r", "Cat"},
      {"CR LF", "begin 644 a\r\n#0V%T\r\n#0V%T\r\n \r\nend\r\n", "CatCat"},
      {"lost blanks at the end of a line", "begin 644 a\r&0V%T\r#0V%T\r`\rend\r", "Cat\0\0\0Cat"s},
      {"lost line of length 0", "begin 644 a\r#0V%T\r\rend\r", "Cat"},
      {"empty line", "begin 644 a\r\r#0V%T\r`\rend\r", "Cat"},
      {"checksum behind the data", "begin 644 a\r#0V%TX\r`\rend\r", "Cat"},
      {"endless line", "begin 644 a\r#0V%T" + std::string(100000, 'x') + "\r#0V%T\r`\r", "CatCat"},
      {"cut inside a line", "begin 644 a\r#0V%T\r#0V%", "Cat"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Decode(c.text), c.bytes);
  }
}

TEST(UUEncode, TheDecoderKnowsTheName) {
  // Blocks of four bytes split the begin line, which must be put together before the constructor
  // returns, since Name is asked before anything is read.
  UUDecoder decoder(std::make_unique<BlockSource>("begin 755 my report.doc\r`\rend\r", 4));
  EXPECT_EQ(decoder.Name(), "my report.doc");
  UUDecoder behindText(std::make_unique<BlockSource>("\rThe file:\rbegin 0755 report.doc\r#0V%T\r`\r", 4));
  EXPECT_EQ(behindText.Name(), "report.doc");
  EXPECT_EQ(behindText.ReadToEnd(), "Cat");
  EXPECT_THROW(UUDecoder(std::make_unique<BlockSource>("begin 644 a.t", 4)), vello_stream_no_data);
}

TEST(UUEncode, SpeaksWithSharutils) {
  std::mt19937 random(4);
  ToolFolder tools;
  // The sizes lie around the 45 bytes of a line; 4050 is 90 full lines with no short one behind
  // them.
  for (size_t size : {1, 44, 45, 46, 4050, 20000}) {
    SCOPED_TRACE(size);
    std::string bytes = RandomBytes(random, size);
    EXPECT_EQ(tools.Run("uudecode -o /dev/stdout", CrToLf(Encode(bytes))), bytes);
    EXPECT_EQ(Decode(LfToCr(tools.Run("uuencode a.txt", bytes))), bytes);
  }
}

TEST(UUEncode, FindsBlocksInTexts) {
  struct Case {
    const char* what;
    std::string before, block, after;
  };
  const std::string block = "begin 644 x\r\n#0V%T\r\n`\r\nend";
  const Case cases[] = {
      {"at the start", "", block, " \r\n\r\nmore"},
      {"at the end of the data", "text\r\n", block, ""},
      {"after sentences", "we begin 100 tests\r\nbegin now, begin \r\nbegin 12\r\n", block, "\r\nmore"},
      {"a word that begins like its end", "", "begin 644 x\r\nending\r\nsend\r\nend", "\r\nmore"},
      {"none", "we begin 100 tests by the end", "", ""},
      {"no end", "begin 644 x\r\n#0V%T\r\nthe end", "", ""},
      {"cut behind begin", "text\r\nbegin ", "", ""},
      {"cut in the mode", "text\r\nbegin 644", "", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TemporaryHome home;
    VELLO_File file(home.Write("text", c.before + c.block + c.after));
    file.Open(EngineOpen::kRead);
    FileStream text(file);
    auto found = FindUUEncodeBegin(text);
    ASSERT_EQ(found.has_value(), !c.block.empty());
    // Without a block the position of the stream is not fixed, so there is nothing more to
    // compare.
    if (!found) continue;
    EXPECT_EQ(found->begin, std::ssize(c.before));
    EXPECT_EQ(found->end, std::ssize(c.before + c.block));
    EXPECT_EQ(text.ReadToEnd(), c.after.empty() ? "" : "more");
  }
}

}  // namespace
}  // namespace lark
