/*
 * Checks block-wise output, the taking of plain text, and the RTF scanners. The scanner tests
 * share a fixture that puts a fresh port over each piece of RTF, and look at what the scanner left
 * unread in the source.
 */
#include "convert/core/char_ports.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "convert/core/memory_stream.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(VelloConvertorStream, WritesWholeBlocksAndTheRestWhenItIsFlushed) {
  TemporaryHome home;
  VELLO_File file(home.Path("out"));
  file.Open(EngineOpen::kWrite);
  // One byte more than a block: the file has 4096 bytes before the Flush, and the last 'x' is
  // still held back.
  std::string text(4097, 'x');
  ByteStreamOnMemory source(text);
  VelloConvertorStream port(source, file);
  for (uint8_t c; port.GetChar(c);) port.PutChar(c);
  EXPECT_EQ(file.GetSize(), 4096);
  port.Flush();
  file.Close();
  EXPECT_EQ(home.Read("out"), text);
}

TEST(VelloConvertorStream, TakesPlainTextUpToADoubledBlankOrASignWithAMeaning) {
  VELLO_File none;
  ByteStreamOnMemory source("one line of text  two<b> three\r");
  VelloConvertorStream port(source, none);
  std::vector<std::string> taken;
  // Each round reads one byte that isn't recorded and then takes a run. The lost bytes are 'o',
  // the second blank, '<' and the CR, behind which nothing is left to take.
  for (uint8_t c; port.GetChar(c);) taken.emplace_back(port.TakePlainText());
  EXPECT_EQ(taken, (std::vector<std::string>{"ne line of text ", "two", "b> three", ""}));
}

class RtfPort : public testing::Test {
 protected:
  ByteIStream& Over(std::string_view rtf) {
    text_ = std::make_unique<ByteStreamOnMemory>(rtf);
    port_ = std::make_unique<VelloConvertorStream>(*text_, none_);
    return *port_;
  }
  std::string Rest() { return text_->ReadToEnd(); }

 private:
  // port_ refers to text_ and none_ and is declared last, so it is destroyed before them.
  VELLO_File none_;
  std::unique_ptr<ByteStreamOnMemory> text_;
  std::unique_ptr<VelloConvertorStream> port_;
};

TEST_F(RtfPort, ReadsControlWords) {
  std::string word;
  uint8_t stop;
  EXPECT_TRUE(ReadRtfControlWord('f', Over("onttbl{\\f0"), word, stop));
  EXPECT_EQ(word, "fonttbl");
  EXPECT_EQ(stop, '{');
  EXPECT_TRUE(ReadRtfControlWord('l', Over("i-360,"), word, stop));
  EXPECT_EQ(word, "li-360");
  EXPECT_EQ(stop, ',');
  // The word is complete, but no byte came to end it, so the answer is false.
  EXPECT_FALSE(ReadRtfControlWord(0, Over("par"), word, stop));
  EXPECT_EQ(word, "par");
  EXPECT_FALSE(ReadRtfControlWord(0, Over(std::string(300, 'x')), word, stop))
      << "longer than any control word";
  EXPECT_EQ(word.size(), 255u);
}

TEST_F(RtfPort, SkipsGroups) {
  EXPECT_TRUE(SkipRtfGroup(Over("a}b"), 'x'));
  EXPECT_EQ(Rest(), "b");
  // The first brace is escaped. The second backslash pair is a backslash by itself, so the brace
  // behind it does close the inner group.
  EXPECT_TRUE(SkipRtfGroup(Over("\\}x{y\\\\}z}rest"), 'x'));
  EXPECT_EQ(Rest(), "rest");
  EXPECT_TRUE(SkipRtfGroup(Over("inner}outer}rest"), '{'));
  EXPECT_EQ(Rest(), "rest");
  // The inner group closes, but the outer one is still open when the input ends on a backslash.
  EXPECT_FALSE(SkipRtfGroup(Over("a{b}\\"), 'x'));
}

}  // namespace
}  // namespace lark
