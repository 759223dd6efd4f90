/*
 * Fixed byte strings pin down the run-length code and the CRC; random files then go through
 * encoder and decoder together and to outside tools. The last tests cover a source that fails,
 * headers that are cut and the search for files in a longer text.
 */
#include "convert/coders/binhex.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

std::string EncodeRuns(std::string_view bytes) {
  return RewindableFilterOutput(
      [](auto source) { return std::make_unique<ByteRunEncoder>(std::move(source)); }, bytes);
}

std::string DecodeRuns(std::string_view bytes) {
  return RewindableFilterOutput(
      [](auto source) { return std::make_unique<ByteRunDecoder>(std::move(source)); }, bytes);
}

TEST(BinHex, RunsAreCountedFromThreeOn) {
  EXPECT_EQ(EncodeRuns("AAAABB\x90"),
            "A\x90\x04"
            "BB\x90\0"s);
  // The first marker is written as 90 00; then 90 03 counts it together with the two behind it.
  EXPECT_EQ(EncodeRuns("\x90\x90\x90"), "\x90\0\x90\x03"s);
  // 300 bytes are read as a block of 255 (FF) and one of 45 (2D).
  EXPECT_EQ(EncodeRuns(std::string(300, 'A')),
            "A\x90\xFF"
            "A\x90\x2D");
  // Step by step: 90 04 adds three A, 90 01 nothing, 90 00 a marker and 90 02 one more of it. The
  // marker at the end has no count and gives nothing.
  EXPECT_EQ(DecodeRuns("A\x90\x04\x90\x01\x90\0\x90\x02\x90"s), "AAAA\x90\x90");
  // With no byte before it, a run repeats the decoder's starting value 0, here twice.
  EXPECT_EQ(DecodeRuns("\x90\x03"), "\0\0"s);
  EXPECT_EQ(DecodeRuns("\x90\x01"), "");
}

TEST(BinHex, CrcIsTheCommonOne) {
  uint16_t crc = 0;
  BinHexCrc16(crc, "1234");
  // Fed in two pieces, as the CRC has to carry on from one block to the next.
  BinHexCrc16(crc, "56789\0\0"s);
  EXPECT_EQ(crc, 0x31C3);
}

TEST(BinHex, WritesTheText) {
  EXPECT_EQ(BinHexEncoder(MakeMacFile("Hello\r", "")).ReadToEnd(),
            "(This file must be converted with BinHex 4.0)\r"
            ":\"@%ZG(Kd!&4&@&4dG(Kd!*!&\"J#3\"$9R5'9XE'm0EiS!!!:\r");
}

TEST(BinHex, AnyFileComesBack) {
  std::mt19937 random(5);
  for (int round = 0; round < 40; ++round) {
    SCOPED_TRACE(round);
    // Few different bytes make many runs.
    std::string data = RandomBytes(random, random() % 600, round % 2 ? "\x90\x90\x90\x90"s + "A" : "");
    // Every third round has an empty resource fork.
    std::string resource = RandomBytes(random, round % 3 ? random() % 600 : 0);
    std::string text = BinHexEncoder(MakeMacFile(data, resource)).ReadToEnd();
    // Blocks of 1 to 300 characters let groups, markers and counts be cut by a block's end.
    auto file = MakeBinHexDecoder(std::make_unique<BlockSource>(text, 1 + random() % 300));
    EXPECT_EQ(file->name, "a.txt");
    EXPECT_EQ(FourCharText(file->fileType) + FourCharText(file->creator), "TEXTttxt");
    if (round % 4) {
      EXPECT_EQ(file->ReadToEnd(), data);
    } else {
      file->Skip(std::ssize(data) / 2);  // the switch skips the rest
    }
    file->SwitchToResourceFork();
    EXPECT_EQ(file->ReadToEnd(), resource);
  }
}

TEST(BinHex, SpeaksWithMacutilsAndUnar) {
  std::mt19937 random(6);
  std::string data = RandomBytes(random, 5000, "abc\x90");
  std::string resource = RandomBytes(random, 3000);
  std::string text = CrToLf(BinHexEncoder(MakeMacFile(data, resource)).ReadToEnd());
  ToolFolder tools;
  tools.Run("hexbin -c -3 in", text);  // -c: our first line is one character longer
  EXPECT_EQ(tools.Read("a.txt.data"), data);
  EXPECT_EQ(tools.Read("a.txt.rsrc"), resource);
  tools.Run("mv in a.hqx && unar -q -D -f -k skip a.hqx", text);
  EXPECT_EQ(tools.Read("a.txt"), data);

  std::string foreign = tools.Run("binhex -d in", data);
  EXPECT_EQ(MakeBinHexDecoder(std::make_unique<ByteStreamOnMemory>(foreign))->ReadToEnd(), data);
}

TEST(BinHex, ASourceThatFailsIsNoEndOfTheFork) {
  auto file = std::make_unique<MacFileStream>(std::make_unique<BlockSource>("Hello", 2, 4), 5, nullptr, 0);
  // Reading has to throw here, as a quiet end would put a matching CRC behind a fork that is too
  // short.
  EXPECT_THROW(BinHexEncoder(std::move(file)).ReadToEnd(), vello_failure);
}

TEST(BinHex, RefusesCutHeaders) {
  auto decode = [](std::string_view text) { MakeBinHexDecoder(std::make_unique<ByteStreamOnMemory>(text)); };
  EXPECT_THROW(decode("no colon"), vello_stream_no_data);
  EXPECT_THROW(decode("(header)\r:"), vello_stream_no_data);
  // The 15 characters hold 11 whole bytes: the name with its length (6), the version (1) and the
  // file type (4). The creator is missing.
  EXPECT_THROW(decode(":\"@%ZG(Kd!&4&@&4"), vello_failure);
}

TEST(BinHex, FindsFilesInTexts) {
  const std::string header = "(This file must be converted with BinHex 4.0)\r\n";
  const std::string first = header + " \t:\"@%ZG(Kd\r\n!&4&:", second = header + ":abc:";
  // Two headers have to be passed over: one is followed by an empty line instead of a colon, the
  // other by n, o and 7, which aren't in the alphabet.
  const std::string text = "text\r\n" + header + "\r\n:blank line before:\r\n" + header + ":no7:\r\n" +
                           first + " \r\n\r\n" + second;
  TemporaryHome home;
  VELLO_File file(home.Write("text", text));
  file.Open(EngineOpen::kRead);
  FileStream stream(file);
  for (const std::string& expected : {first, second}) {
    auto found = FindBinHexStart(stream);
    ASSERT_TRUE(found);
    EXPECT_EQ(text.substr(static_cast<size_t>(found->begin), static_cast<size_t>(found->end - found->begin)),
              expected);
  }
  EXPECT_FALSE(FindBinHexStart(stream));
  EXPECT_TRUE(stream.AtEnd());
}

}  // namespace
}  // namespace lark
