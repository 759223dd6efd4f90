#include "convert/core/file_stream.h"

#include <gtest/gtest.h>

#include "convert/core/filter_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class FileStreamTest : public testing::Test {
 protected:
  VELLO_File& OpenWith(std::string_view contents) {
    file = VELLO_File(home.Write("in.txt", contents));
    file.Open(EngineOpen::kRead);
    return file;
  }

  TemporaryHome home;
  VELLO_File file;
};

// Larger than a buffer, with every place recognisable.
std::string Numbers() {
  std::string text;
  for (int i = 10000; i < 20000; ++i) text += std::to_string(i);
  return text;
}

TEST_F(FileStreamTest, ReadsRangesInAnyOrder) {
  std::string text = Numbers();
  FileStream stream(OpenWith(text));
  EXPECT_EQ(stream.ReadToEnd(), text);
  EXPECT_EQ(stream.Tell(), 50000);
  EXPECT_EQ(stream.PercentDone(), 100);

  struct Case {
    int64_t start, length;
  };
  const Case cases[] = {{5, 10}, {10, 40000}, {49990, -1}, {32760, 20}, {3, 0}, {0, 50000}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.start);
    std::string expected = text.substr(static_cast<size_t>(c.start), static_cast<size_t>(c.length));
    stream.SetRange(c.start, c.length);
    EXPECT_EQ(stream.Available(), std::ssize(expected));
    EXPECT_EQ(stream.ReadToEnd(), expected);
    stream.Reset();
    EXPECT_EQ(stream.Tell(), c.start);
    EXPECT_EQ(stream.ReadToEnd(), expected);
  }
}

TEST_F(FileStreamTest, PartsAndWholeAreReadInTurn) {
  std::string text = Numbers();
  FileStream stream(OpenWith(text));
  stream.Skip(100);
  EXPECT_EQ(stream.PeekByte(), text[100]);
  auto known = stream.MakeSubStream(50, 40000);
  auto far = stream.MakeSubStream(45000, -1);
  for (size_t i = 0; i < 5000; ++i) {
    ASSERT_EQ(known->GetByte(), text[50 + i]);
    ASSERT_EQ(far->GetByte(), text[45000 + i]);
    ASSERT_EQ(stream.GetByte(), text[100 + i]);
  }
  EXPECT_TRUE(far->AtEnd());
  EXPECT_EQ(known->ReadToEnd(), text.substr(5050, 35000));
}

TEST_F(FileStreamTest, SkipsAndStepsBackWithinTheFile) {
  std::string text = Numbers();
  FileStream stream(OpenWith(text));
  stream.SetRange(1000, 48000);
  stream.Skip(40000);
  EXPECT_EQ(stream.GetByte(), text[41000]);
  stream.StepBack(1);
  EXPECT_EQ(stream.GetByte(), text[41000]);
  stream.StepBack(40500);
  EXPECT_EQ(stream.Tell(), 501);
  EXPECT_EQ(stream.GetByte(), text[501]);
  stream.StepBack(10000);
  EXPECT_EQ(stream.Tell(), 0);
  stream.Skip(1'000'000);
  EXPECT_EQ(stream.Tell(), 49000);
  EXPECT_TRUE(stream.AtEnd());
}

TEST_F(FileStreamTest, FindsPatternsAcrossBuffers) {
  std::string text(32766, 'x');
  text += "\r\n--b;\r\n--b";
  FileStream stream(OpenWith(text));
  EXPECT_EQ(stream.FindBytes("\r\n--b"), 32766);
  EXPECT_EQ(stream.GetByte(), ';');
  EXPECT_EQ(stream.FindBytes("\r\n--b"), 32772);
  EXPECT_EQ(stream.FindBytes("\r\n--b"), std::nullopt);
  EXPECT_TRUE(stream.AtEnd());

  auto part = stream.MakeSubStream(32767, FileStream::kToEnd);
  EXPECT_EQ(part->FindBytes("\r\n--b"), 32772) << "a pattern begins before the range";
}

TEST_F(FileStreamTest, FindsPatternsLongerThanItsBuffer) {
  std::string pattern(5000, 'p');
  FileStream stream(OpenWith("xx" + pattern + "yy"), 10);
  EXPECT_EQ(stream.FindBytes(pattern), 2);
  EXPECT_EQ(stream.ReadToEnd(), "yy");
}

TEST_F(FileStreamTest, StopsAtABytePermittedNowhereBeforeThePattern) {
  FileStream stream(OpenWith(" \t :x:"));
  EXPECT_EQ(stream.FindBytes(":", " \t"), 3);
  EXPECT_EQ(stream.FindBytes(":", " \t"), std::nullopt);
  EXPECT_EQ(stream.GetByte(), 'x');
}

TEST_F(FileStreamTest, FollowsAFileThatGrows) {
  file = VELLO_File(home.Path("work.tmp"));
  file.Open(EngineOpen::kReadWrite);
  FileStream stream(file);
  EXPECT_EQ(stream.PercentDone(), -1);
  EXPECT_TRUE(stream.AtEnd());
  file.Write("grown");
  stream.SetRange(0, FileStream::kToEnd);
  EXPECT_EQ(stream.ReadToEnd(), "grown");
}

TEST_F(FileStreamTest, CopiesAsMuchAsIsAskedAndThere) {
  struct Case {
    int64_t count;
    size_t copied;
  };
  for (const Case& c : {Case{kWholeStream, 40000}, Case{50000, 40000}, Case{33000, 33000}, Case{0, 0}}) {
    SCOPED_TRACE(c.count);
    VELLO_File out(home.Path("out.txt"));
    out.Open(EngineOpen::kWrite);
    std::string text = Numbers().substr(0, 40000);
    BlockSource source(text, 700);
    CopyStreamToFile(source, out, c.count);
    out.Close();
    EXPECT_EQ(home.Read("out.txt"), text.substr(0, c.copied));
  }
}

}  // namespace
}  // namespace lark
