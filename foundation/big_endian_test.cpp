/*
 * Checks the big-endian reader, writer and 16-bit number against bytes written out by hand,
 * including length bytes that are too large, reads past the end and a record that goes from the
 * writer to the reader.
 */
#include "foundation/big_endian.h"

#include <gtest/gtest.h>

#include <sstream>

#include "foundation/errors.h"

namespace lark {
namespace {

TEST(BigEndianReader, KeepsInsideAFieldWhateverItsLengthByteSays) {
  struct Case {
    const char* what;
    std::vector<uint8_t> field;
    std::string_view text;
  };
  // The 'x' lies behind the text and must not appear in it; in the last case only three bytes
  // follow the length byte, whatever it says.
  const Case cases[] = {
      {"plain", {2, 'a', 'b', 'x'}, "ab"},
      {"empty", {0, 'a', 'b', 'x'}, ""},
      {"full", {3, 'a', 'b', 'c'}, "abc"},
      {"length past the field", {255, 'a', 'b', 'c'}, "abc"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(BigEndianReader(c.field).PascalText(4), c.text);
  }
}

TEST(BigEndianReader, RefusesToReadPastTheRecord) {
  const uint8_t five[] = {0x12, 0x34, 0x56, 0x78, 0x9A};
  BigEndianReader reader(five);
  EXPECT_EQ(reader.Word(), 0x1234);
  EXPECT_THROW(reader.Long(), data_corrupt);
  EXPECT_THROW(reader.SkipTo(6), data_corrupt);
  // After the Word three of five bytes are left. Neither failed call may have moved the position.
  EXPECT_EQ(reader.Left(), 3u);
  // Going back to offset 1 leaves exactly the four bytes of a Long, so the Byte after it must
  // fail.
  reader.SkipTo(1);
  EXPECT_EQ(reader.Long(), 0x3456789Au);
  EXPECT_THROW(reader.Byte(), data_corrupt);
}

TEST(BigEndianWriter, MakesWhatTheReaderReads) {
  BigEndianWriter writer;
  // Holds the place that SetLong fills in at the end.
  writer.Long(0);
  writer.Word(0xFEDC);
  writer.Byte(7);
  writer.PascalText("much too long", 5);
  writer.PascalText("ab", 5);
  writer.FillTo(20);
  writer.SetLong(0, 0x80000001);
  // 4 + 2 + 1 + 5 + 5 makes 17 bytes, and FillTo adds three zeros. The length is given because the
  // text contains zeros, and the literal is split because "ab" would otherwise count as hex digits
  // of \x02.
  EXPECT_EQ(writer.Record(), std::string("\x80\0\0\x01\xFE\xDC\x07\x04much\x02"
                                         "ab\0\0\0\0\0",
                                         20));
  BigEndianReader reader(writer.Record());
  EXPECT_EQ(reader.Long(), 0x80000001);
  reader.Skip(3);
  EXPECT_EQ(reader.PascalText(5), "much");
}

TEST(BigEndianInt16, LiesInRecordsHighByteFirst) {
  BigEndianInt16 number = 0x0102;
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(&number), 2), "\x01\x02");
  number |= 0x8000;
  number &= 0xFF00;
  // 0x0102 becomes 0x8102 and then 0x8100.
  EXPECT_EQ(number, 0x8100);
  std::istringstream stream("\x12\x34");
  ReadBigEndianInt16(stream, number);
  EXPECT_EQ(number, 0x1234);
}

}  // namespace
}  // namespace lark
