/*
 * Tests reading across the borders of blocks, the two ways in which data can end, and the streams
 * that hold or join data. Sources with tiny blocks make even short texts need several windows, and
 * sources that fail show that an error is not taken for the end.
 */
#include "convert/core/byte_stream.h"

#include <gtest/gtest.h>

#include "convert/core/byte_filter.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

TEST(ByteStream, ReadGivesWhatThereIs) {
  BlockSource stream("abcdefg", 3);
  char buffer[10];
  // Four bytes need a second block of three; Tell must not count the bytes of it that are still
  // unread.
  EXPECT_EQ(stream.Read(buffer, 4), 4u);
  EXPECT_EQ(stream.Tell(), 4);
  EXPECT_EQ(stream.PeekByte(), 'e');
  EXPECT_EQ(stream.Read(buffer, 10), 3u);
  EXPECT_EQ(std::string(buffer, 3), "efg");
  EXPECT_EQ(stream.Read(buffer, 10), 0u);
  EXPECT_THROW(stream.GetByte(), vello_stream_no_data);
}

TEST(ByteStream, ReadsNumbersMostSignificantByteFirst) {
  using namespace std::string_view_literals;
  // The sv literals keep the zero bytes, at which a plain C string would end. 1 * 256 + 2 is 258.
  EXPECT_EQ(ByteStreamOnMemory("\0\0\1\2"sv).ReadInt32BE(), 258);
  EXPECT_EQ(ByteStreamOnMemory("\xFF\xFE"sv).ReadInt16BE(), -2);
  EXPECT_EQ(ByteStreamOnMemory("TEXT"sv).ReadUInt32BE(), FourChars("TEXT"));
  ByteStreamOnMemory three("\0\0\1"sv);
  try {
    three.ReadInt32BE();
    FAIL() << "a number was made of three bytes";
  } catch (const vello_failure& failure) {
    EXPECT_EQ(failure.number, -1);
    EXPECT_EQ(failure.code, FourChars("Strm"));
  }
}

TEST(ByteStream, SkippingEndsQuietlyAtTheEndButNotAtAnError) {
  BlockSource whole("abcdefg", 3);
  whole.SkipToEnd();
  EXPECT_TRUE(whole.AtEnd());
  BlockSource cancelled("abcdefg", 3, 5);
  EXPECT_THROW(cancelled.SkipToEnd(), vello_failure);
}

TEST(ByteBuffer, CanBeWrittenWhileItIsReadAndReadAgain) {
  // Longer than the buffer's block of 1024, with a different last byte, so that a lost or repeated
  // piece shows.
  std::string text(3000, 'x');
  text.back() = 'y';
  ByteBuffer buffer;
  buffer.Write(text);
  EXPECT_EQ(buffer.GetByte(), 'x');
  // Writes while a window is open: data_ may move, but the window lies in a copy.
  ByteBuffer more("more");
  buffer.AppendStream(more);
  buffer.AppendStr255(Str255("."));
  EXPECT_EQ(buffer.ReadToEnd(), text.substr(1) + "more.");
  buffer.PutByte('!');
  // Having reached the end is not final; a byte written later can be read.
  EXPECT_EQ(buffer.ReadToEnd(), "!");
  buffer.Reset();
  EXPECT_EQ(buffer.ReadToEnd(), text + "more.!");
}

TEST(ConcatStream, ReadsBothPartsInPlace) {
  auto part = [](const char* text) { return std::make_unique<BlockSource>(text, 2); };
  ConcatStream both(part("abc"), part("defg"));
  EXPECT_EQ(both.GetByte(), 'a');
  // The first part is not used up yet, so both can still be rewound.
  both.Reset();
  EXPECT_EQ(both.ReadToEnd(), "abcdefg");
  EXPECT_EQ(ConcatStream(part(""), part("x")).ReadToEnd(), "x");
  EXPECT_EQ(ConcatStream(nullptr, nullptr).ReadToEnd(), "");
}

TEST(ConcatStream, AnErrorInTheFirstPartIsNotItsEnd) {
  // Taking the error for the end of the first part would go on with "def" and hide the loss.
  ConcatStream both(std::make_unique<BlockSource>("abc", 2, 2), std::make_unique<BlockSource>("def", 2));
  EXPECT_THROW(both.ReadToEnd(), vello_failure);
}

}  // namespace
}  // namespace lark
