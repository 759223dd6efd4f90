#include "convert/core/line_tools.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LineTools, EmptyLineEndsAHeader) {
  struct Case {
    std::string_view text;
    std::string_view rest;
  };
  const Case cases[] = {
      {"a: b\r\n\r\nbody", "body"}, {"a\n\nbody", "body"},   {"a\r\r\nbody", "body"},
      {"a\n\r\nbody", "body"},      {"a\r\n\nbody", "body"}, {"a\r\rbody", "body"},
      {"a\n\rbody", "body"},        {"a\r\nb\r\n", ""},      {"\r\na\r\n\r\nbody", "body"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    ByteStreamOnMemory stream(c.text);
    SkipPastBlankLine(stream);
    EXPECT_EQ(stream.ReadToEnd(), c.rest);
  }
}

TEST(LineTools, StepOverPartsOfALine) {
  ByteStreamOnMemory stream(" \t--x-y rest\r\r\n\n");
  SkipBlanks(stream);
  EXPECT_TRUE(ConsumeDoubleDash(stream));
  EXPECT_FALSE(SkipLineEnd(stream));
  stream.GetByte();
  EXPECT_FALSE(ConsumeDoubleDash(stream));
  EXPECT_EQ(stream.PeekByte(), 'y');
  SkipRestOfLine(stream);
  EXPECT_EQ(stream.Available(), 3);
  EXPECT_TRUE(SkipLineEnd(stream));
  EXPECT_TRUE(SkipLineEnd(stream));
  EXPECT_FALSE(SkipLineEnd(stream));
  SkipRestOfLine(stream);
  SkipBlanks(stream);
}

class BoundaryTest : public testing::Test {
 protected:
  TemporaryHome home;
};

TEST_F(BoundaryTest, FindsTheDelimiterLinesOfTheBodiesAroundIt) {
  std::string body =
      "\r\n\r\n--X1\r\none --X1\r\n--X10\r\ninner\r\n--X10--\r\n--X1-\r\n--X1 \t\r\ntwo\n--X1\n\r\n--X1-- "
      "\r\nepilogue";
  VELLO_File file(home.Write("body", body));
  file.Open(EngineOpen::kRead);

  struct Case {
    std::vector<std::string> boundaries;
    std::vector<std::string> lines;  // as they were found, from the level on
  };
  const Case cases[] = {
      {{"X1"}, {"1 --X1", "1 --X1 \t", "1 --X1-- "}},
      {{"X10", "X1"}, {"2 --X1", "1 --X10", "1 --X10--", "2 --X1 \t", "2 --X1-- "}},
      {{"X2"}, {}},
  };
  for (const Case& c : cases) {
    FileStream stream(file);
    stream.Skip(4);
    std::vector<std::string> lines;
    BoundaryLine line;
    while ((line = FindBoundaryLine(stream, c.boundaries)).level > 0) {
      auto start = static_cast<size_t>(line.position) + 2;
      lines.push_back(std::to_string(line.level) + ' ' +
                      body.substr(start, static_cast<size_t>(stream.Tell()) - start));
      EXPECT_EQ(line.morePartsFollow, lines.back().find("--", 4) == std::string::npos);
      EXPECT_EQ(stream.PeekByte(), '\r');
    }
    EXPECT_EQ(lines, c.lines);
    EXPECT_EQ(line.position, std::ssize(body));
    EXPECT_TRUE(stream.AtEnd());
  }
}

TEST_F(BoundaryTest, WritesDelimiterLines) {
  VELLO_File file(home.Path("out"));
  file.Open(EngineOpen::kWrite);
  WriteFirstBoundaryLine(file, "B");
  WriteBoundaryLine(file, "B");
  WriteClosingBoundary(file, "B");
  EXPECT_THROW(WriteBoundaryLine(file, std::string(252, 'B')), vello_failure);
  EXPECT_THROW(WriteClosingBoundary(file, std::string(248, 'B')), vello_failure);
  file.Close();
  EXPECT_EQ(home.Read("out"), "--B\r\n\r\n--B\r\n\r\n--B--\r\n");
}

}  // namespace
}  // namespace lark
