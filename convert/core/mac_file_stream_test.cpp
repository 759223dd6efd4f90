/*
 * Reads forks from small sources in memory and checks that each ends at its length or at the end
 * of its source, whichever comes first, and that the switch finds the start of the second fork.
 */
#include "convert/core/mac_file_stream.h"

#include <gtest/gtest.h>

#include "convert/core/filter_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

std::unique_ptr<ByteStream> Fork(std::string_view bytes) { return std::make_unique<BlockSource>(bytes, 4); }

TEST(MacFileStream, ReadsOneForkAfterTheOther) {
  struct Case {
    const char* what;
    std::unique_ptr<ByteStream> data;
    int64_t dataLength;
    std::unique_ptr<ByteStream> resource;
    int64_t resourceLength;
    std::string_view first, second;
  };
  // In the third case the data fork claims 4 bytes but has 2; the missing ones must not come out
  // of the resource fork.
  Case cases[] = {
      {"both forks", Fork("data"), 4, Fork("resource"), 8, "data", "resource"},
      {"a fork ends after its length", Fork("0123456789"), 6, nullptr, 0, "012345", ""},
      {"a fork that is too short takes nothing of the other", Fork("da"), 4, Fork("resource"), 8, "da",
       "resource"},
      {"one stream for both", Fork("dataresource"), 4, nullptr, 8, "data", "resource"},
      {"no forks", nullptr, 0, nullptr, 0, "", ""},
  };
  // By reference, because the streams are moved out of each case.
  for (Case& c : cases) {
    SCOPED_TRACE(c.what);
    MacFileStream file(std::move(c.data), c.dataLength, std::move(c.resource), c.resourceLength);
    EXPECT_EQ(file.ReadToEnd(), c.first);
    file.SwitchToResourceFork();
    EXPECT_EQ(file.ReadToEnd(), c.second);
  }
}

TEST(MacFileStream, SkipsADataForkThatIsNotRead) {
  MacFileStream file(Fork("dataforkresource"), 8, nullptr, 8);
  // Reading one byte can bring more into the window, so the switch has to skip only what the
  // window hasn't shown.
  EXPECT_EQ(file.GetByte(), 'd');
  file.SwitchToResourceFork();
  EXPECT_EQ(file.ReadToEnd(), "resource");
}

TEST(MacFileStream, CopiesBothForksIntoOneFile) {
  TemporaryHome home;
  VELLO_File out(home.Path("both"));
  out.Open(EngineOpen::kWrite);
  MacFileStream file(Fork("abc"), 3, Fork("defg"), 4);
  CopyBothForksToFile(file, out);
  out.Close();
  EXPECT_EQ(home.Read("both"), "abcdefg");
}

}  // namespace
}  // namespace lark
