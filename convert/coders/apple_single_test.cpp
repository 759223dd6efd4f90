/*
 * Checks the AppleSingle encoder against exact bytes and the decoder against those bytes, handmade
 * tables and damaged input. Table builds a header for entries whose offsets a test chooses, so the
 * data appended to it must begin at 26 plus 12 for each entry. The fixture's TearDown runs after
 * the decoders in a test are gone, and then finds any work file they left.
 */
#include "convert/coders/apple_single.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/errors.h"
#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

// Spaces may stand anywhere, even inside a pair. A single digit left at the end is dropped, and
// stoi throws on a pair that doesn't begin with a number.
std::string FromHex(std::string_view digits) {
  std::string bytes;
  std::string pair;
  for (char digit : digits) {
    if (digit != ' ') pair += digit;
    if (pair.size() < 2) continue;
    bytes.push_back(static_cast<char>(std::stoi(pair, nullptr, 16)));
    pair.clear();
  }
  return bytes;
}

// Nothing may stay behind in the work folder.
class AppleSingle : public testing::Test {
 protected:
  void TearDown() override { EXPECT_EQ(conversion.CountWorkFiles(), 0u); }

  TestConversion conversion;
};

std::unique_ptr<MacFileStream> MakeDatedFile() {
  auto file = MakeMacFile("Hello", "RR");
  file->finderFlags = 0x0100;
  file->creationTime = AppleSingleBaseTime() + 1;
  // A second before the base must be written as ffffffff, which shows that dates are signed.
  file->modificationTime = AppleSingleBaseTime() - 1;
  return file;
}

// Type TEXT, creator ttxt, the flags, then zeros for location, folder and extended information;
// the dates follow, the last two marked as never set.
const std::string kFinderAndDates =
    "54455854 74747874 0100 0000 0000 0000 00000000000000000000000000000000"
    "00000001 ffffffff 80000000 80000000";

TEST_F(AppleSingle, HoldsTheWholeFile) {
  const std::string expected =
      FromHex(
          "00051600 00020000 00000000000000000000000000000000 0005"
          "00000009 00000056 00000020 00000008 00000076 00000010 00000003 00000086 00000005"
          "00000001 0000008b 00000005 00000002 00000090 00000002" +
          kFinderAndDates) +
      "a.txtHelloRR";
  EXPECT_EQ(AppleSingleEncoder(MakeDatedFile(), AppleForm::kSingle).ReadToEnd(), expected);

  // Blocks of 1 and 7 bytes split numbers and entries between reads. The data fork isn't the last
  // entry here, so it also goes through a work file.
  for (size_t blockSize : {1, 7, 4096}) {
    AppleSingleDecoder file(std::make_unique<BlockSource>(expected, blockSize));
    EXPECT_EQ(file.name, "a.txt");
    EXPECT_EQ(FourCharText(file.fileType) + FourCharText(file.creator), "TEXTttxt");
    EXPECT_EQ(file.finderFlags, 0x0100);
    EXPECT_EQ(file.creationTime - AppleSingleBaseTime(), 1);
    EXPECT_EQ(file.modificationTime - AppleSingleBaseTime(), -1);
    EXPECT_EQ(file.ReadToEnd(), "Hello");
    file.SwitchToResourceFork();
    EXPECT_EQ(file.ReadToEnd(), "RR");
  }
}

TEST_F(AppleSingle, AppleDoubleLeavesTheDataForkOut) {
  const std::string expected = FromHex(
                                   "00051607 00020000 00000000000000000000000000000000 0004"
                                   "00000009 0000004a 00000020 00000008 0000006a 00000010"
                                   "00000003 0000007a 00000005 00000002 0000007f 00000002" +
                                   kFinderAndDates) +
                               "a.txtRR";
  // Four entries put the first data at 26 + 48 = 74, or 0x4a. No entry has the id 1, though the
  // file has a data fork.
  EXPECT_EQ(AppleSingleEncoder(MakeDatedFile(), AppleForm::kDoubleHeader).ReadToEnd(), expected);
  AppleSingleDecoder file(std::make_unique<ByteStreamOnMemory>(expected));
  EXPECT_EQ(file.ReadToEnd(), "");
  file.SwitchToResourceFork();
  EXPECT_EQ(file.ReadToEnd(), "RR");
}

TEST_F(AppleSingle, UnarReadsIt) {
  ToolFolder tools;
  std::string coded = AppleSingleEncoder(MakeDatedFile(), AppleForm::kSingle).ReadToEnd();
  tools.Run("unar -q -D -k visible in", coded);
  EXPECT_EQ(tools.Read("a.txt"), "Hello");
  // The tool writes the resource fork to a file of its own, itself with a header that this decoder
  // reads.
  AppleSingleDecoder resource(std::make_unique<BlockSource>(tools.Read("a.txt.rsrc"), 100));
  resource.SwitchToResourceFork();
  EXPECT_EQ(resource.ReadToEnd(), "RR");
}

// Header and table; entries as id, offset, length.
std::string Table(std::initializer_list<std::array<uint32_t, 3>> entries) {
  // These are 25 bytes, ending with the high byte of the count; the low byte follows. The version
  // differs from the encoder's, which the decoder must accept.
  std::string table = FromHex("00051600 00010000 00000000000000000000000000000000 00");
  table.push_back(static_cast<char>(entries.size()));
  for (const auto& entry : entries) {
    for (uint32_t number : entry) table += FourCharText(number);
  }
  return table;
}

TEST_F(AppleSingle, ReadsEntriesInTheOrderOfTheirData) {
  // The second data fork doesn't count; neither does a kind that nobody knows.
  std::string coded =
      Table({{2, 90, 3}, {1, 86, 4}, {77, 93, 2}, {1, 95, 1}, {3, 96, 50}}) + "dataresxxyname";
  // The data starts at 86, after five entries: data, res, xx, y, name. The name claims 50 bytes,
  // but 4 are left. Both forks have entries after them and so wait in work files.
  AppleSingleDecoder file(std::make_unique<BlockSource>(coded, 5));
  EXPECT_EQ(file.name, "name") << "the source ends inside it";
  EXPECT_EQ(FourCharText(file.fileType), "????");
  EXPECT_EQ(file.ReadToEnd(), "data");
  file.SwitchToResourceFork();
  EXPECT_EQ(file.ReadToEnd(), "res");
}

TEST_F(AppleSingle, ReadsTheShortEntriesOfNewerSystems) {
  const std::string coded =
      Table({{9, 62, 10}, {3, 72, 7}, {1, 79, 4}}) + std::string(8, '\0') + "\x01\x02" + "u\u0308.txtdata";
  // The 10 bytes of Finder information hold an empty type and creator and the flags 0x0102. The
  // name takes 7 bytes, as the combining mark needs two, and becomes 5.
  AppleSingleDecoder file(std::make_unique<ByteStreamOnMemory>(coded));
  EXPECT_EQ(file.name, "\x9F.txt");
  EXPECT_EQ(file.fileType, kUnknownCode);
  EXPECT_EQ(file.finderFlags, 0x0102);
  EXPECT_EQ(file.ReadToEnd(), "data");
}

TEST_F(AppleSingle, RefusesWhatCannotBeRight) {
  // The count lies at bytes 24 and 25; 0x21 is 33, one more than the decoder takes. The explicit
  // length keeps the zero byte in the replacement.
  std::string tooMany = Table({}).replace(24, 2, "\0\x21", 2);
  const std::string damaged[] = {"",
                                 "abc",
                                 "nothing of the kind",
                                 Table({}).substr(0, 25),
                                 tooMany,
                                 Table({{1, 38, 0xFFFFFFFF}}),
                                 Table({{1, 38, 5}}).substr(0, 30)};
  for (const std::string& coded : damaged) {
    try {
      AppleSingleDecoder file(std::make_unique<ByteStreamOnMemory>(coded));
      ADD_FAILURE() << coded;
    } catch (const vello_failure& failure) {
      EXPECT_EQ(FourCharText(failure.code), "Strm");
    }
  }
  // A name of 256 bytes is one too long. The data fork before it already has a work file, which
  // must go although the constructor throws.
  EXPECT_THROW(AppleSingleDecoder(std::make_unique<ByteStreamOnMemory>(Table({{1, 50, 3}, {3, 53, 256}}))),
               vello_failure);
}

}  // namespace
}  // namespace lark
