/*
 * Runs the engine's file class against real files in a temporary home folder. The first group
 * checks error numbers, positions, sizes and what reaches the disk after a cut, a second open, a
 * cancel or the loss of the object. The second group starts a conversion with its own work folder,
 * because unique names and scratch files are made there. Several texts are 100'000 bytes long, so
 * that a test deals both with bytes already written out and with a short piece still waiting in
 * memory.
 */
#include "convert/core/vello_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "convert/full_disk_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Answers 0 when nothing was thrown. The failures 1 and -6 expected below are vello_failures, so
// this relies on the handler for mac_error catching those as well.
int32_t ErrorOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const mac_error& error) {
    return error.number;
  }
  return 0;
}

class VelloFile : public testing::Test {
 protected:
  TemporaryHome home;
};

TEST_F(VelloFile, ReportsFailuresAsMacintoshNumbers) {
  VELLO_File missing(home.Path("missing.txt"));
  EXPECT_EQ(ErrorOf([&] { missing.Open(EngineOpen::kRead); }), -43);
  EXPECT_FALSE(missing.IsOpen());
  // A missing folder has a number of its own, -120, apart from the -43 of a missing file.
  EXPECT_EQ(ErrorOf([&] { VELLO_File(home.Path("none\\a.txt")).Open(EngineOpen::kWrite); }), -120);
  EXPECT_EQ(ErrorOf([&] { VELLO_File tooLong(std::string(256, 'a')); }), 1);

  VELLO_File file(home.Write("ten.txt", "0123456789"));
  char buffer[10];
  EXPECT_EQ(ErrorOf([&] { file.Read(1, buffer); }), -36) << "not open";
  file.Open(EngineOpen::kRead);
  // Four bytes before the end of ten is position 6, which leaves too few bytes for the read of ten
  // that follows.
  EXPECT_EQ(file.Seek(SeekFrom::kEnd, -4), 6);
  EXPECT_EQ(ErrorOf([&] { file.Read(10, buffer); }), -39);
  // 10 - 11 gives -1, a position before the start, which is refused.
  EXPECT_EQ(ErrorOf([&] { file.Seek(SeekFrom::kEnd, -11); }), -40);
  EXPECT_TRUE(file.Close());
  EXPECT_TRUE(file.Close()) << "a second close does nothing";
}

TEST_F(VelloFile, WritesCutsAndReadsBack) {
  VELLO_File file(home.Write("a.txt", "old contents"));
  file.Open(EngineOpen::kReadWrite);
  EXPECT_EQ(file.GetSize(), 0);
  file.Write("abcdef");
  // Leaves "abcd", so that three bytes from position 1 are "bcd" and end at 4.
  file.SetSize(4);
  file.Seek(SeekFrom::kStart, 1);
  char buffer[3];
  file.Read(3, buffer);
  EXPECT_EQ(std::string(buffer, 3), "bcd");
  EXPECT_EQ(file.Tell(), 4);

  VELLO_File copy = file;
  file.Close();
  EXPECT_FALSE(copy.IsOpen()) << "copies share the open file";
}

// What was written last waits in memory.
TEST_F(VelloFile, ChangesWhatIsOnTheDiskAndWhatWaits) {
  VELLO_File file(home.Path("a.txt"));
  file.Open(EngineOpen::kReadWrite);
  std::string expected = std::string(100'000, 'x') + "end";
  file.Write(expected.substr(0, 100'000));
  file.Write("end");
  // The text has 100'003 bytes at first. The first position overlaps its end and makes it 100'005,
  // the second appends exactly there, 99'998 straddles the two original writes, and 100'020 lies
  // 11 bytes past the end of 100'009, a gap that must read as zeros.
  for (const size_t position : std::initializer_list<size_t>{100'001, 100'005, 0, 99'998, 100'020}) {
    SCOPED_TRACE(position);
    // Fills the gap with zeros as the file does; replace would throw for a position beyond the end
    // of the string.
    expected.resize(std::max(expected.size(), position));
    expected.replace(position, 4, "1234");
    file.Seek(SeekFrom::kStart, static_cast<int64_t>(position));
    file.Write("1234");
    EXPECT_EQ(file.GetSize(), std::ssize(expected));
    std::string contents(expected.size(), '?');
    file.Seek(SeekFrom::kStart, 0);
    file.Read(contents.size(), contents.data());
    EXPECT_TRUE(contents == expected);
  }
  EXPECT_TRUE(file.Close());
  EXPECT_TRUE(home.Read("a.txt") == expected);
}

TEST_F(VelloFile, CanBeCutOnAFullDisk) {
  VELLO_File file(home.Path("a.txt"));
  file.Open(EngineOpen::kReadWrite);
  const std::string written(100'000, 'x');
  file.Write(written);
  FullDisk disk(written.size());
  file.Write("waits");
  // The waiting bytes lie beyond the new size, so the cut must drop them and Close has nothing
  // left to write.
  file.SetSize(3);
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(home.Read("a.txt"), "xxx");
}

TEST_F(VelloFile, LosesNothingWhenNobodyClosesIt) {
  {
    VELLO_File file(home.Path("a.txt"));
    file.Open(EngineOpen::kWrite);
    file.Write("abc");
    // Opening for reading while "abc" may still wait must write it out first, or the size would be
    // 0.
    file.Open(EngineOpen::kRead);
    EXPECT_EQ(file.GetSize(), 3) << "opened again";
    VELLO_File other(home.Path("b.txt"));
    other.Open(EngineOpen::kWrite);
    other.Write("def");
  }
  EXPECT_EQ(home.Read("a.txt"), "abc");
  EXPECT_EQ(home.Read("b.txt"), "def");
}

TEST_F(VelloFile, KeepsItsNameWhenItCannotBeRenamed) {
  VELLO_File file(home.Write("a.txt", "a"));
  Str255 taken(home.Write("b.txt", "b"));
  EXPECT_FALSE(file.Rename(taken));
  EXPECT_EQ(file.GetName(), home.Path("a.txt"));
  EXPECT_TRUE(file.Rename(Str255(home.Path("c.txt"))));
  EXPECT_TRUE(file.Exists());
  EXPECT_TRUE(file.Delete());
  EXPECT_FALSE(file.Exists());
  EXPECT_FALSE(VELLO_File().Exists());
}

TEST_F(VelloFile, KeepsItsDates) {
  VELLO_File file(home.Write("a.txt", "a"));
  file.SetDates(1'000'000'000, 900'000'000);
  int64_t created, modified;
  file.GetDates(created, modified);
  EXPECT_EQ(modified, 900'000'000);
}

TEST_F(VelloFile, StopsWhenTheConversionIsCancelled) {
  VELLO_File file(home.Path("a.txt"));
  file.Open(EngineOpen::kWrite);
  ConversionParams params;
  params.progressCallback = [] { return false; };
  Conversion running(params);
  EXPECT_EQ(ErrorOf([&] { file.Write("abc"); }), -6);
  // The bytes were taken before the cancellation was thrown, so they count in the size.
  EXPECT_EQ(file.GetSize(), 3);
}

class ScratchFileTest : public testing::Test {
 protected:
  static ConversionParams In(std::string folder) {
    ConversionParams params;
    // The folder's path ends in a separator, as the names appended to it below show, and the
    // parameter is given without it.
    folder.pop_back();
    params.workFolder = std::move(folder);
    return params;
  }

  // The order of these members matters: the conversion is built from the folder, and is destroyed
  // before the home that holds it.
  TemporaryHome home;
  std::string folder = home.MakeFolder("work");
  Conversion conversion{In(folder)};
};

TEST_F(ScratchFileTest, TakesTheFirstFreeName) {
  home.Write("work\\Text0000.tmp", "mine");
  // A folder occupies a name just as a file does, so 0000 and 0001 are both passed over.
  home.MakeFolder("work\\Text0001.tmp");
  EXPECT_EQ(MakeUniqueWorkFileName("Text", "tmp"), folder + "Text0002.tmp");
  EXPECT_EQ(home.Read("work\\Text0002.tmp"), "");
  EXPECT_EQ(home.Read("work\\Text0000.tmp"), "mine");
  EXPECT_EQ(MakeUniqueWorkFileName("Vello", "tmp"), folder + "Vello000.tmp");
}

TEST_F(ScratchFileTest, GivesUpWhenAllNamesAreTaken) {
  // Seven letters leave room for one digit, thus ten names; eight letters leave none, thus a
  // single name.
  for (int i = 0; i < 10; ++i) MakeUniqueWorkFileName("Sevenlt", "tmp");
  EXPECT_THROW(MakeUniqueWorkFileName("Sevenlt", "tmp"), mac_error);
  MakeUniqueWorkFileName("EightLtr", "tmp");
  EXPECT_THROW(MakeUniqueWorkFileName("EightLtr", "tmp"), mac_error);
  EXPECT_THROW(MakeUniqueWorkFileName("none\\x", "tmp"), mac_error);
  EXPECT_THROW(MakeUniqueWorkFileName("Vello", std::string(250, 'x')), vello_failure);
}

TEST_F(ScratchFileTest, GoesWithItsObject) {
  {
    ScratchFile scratch;
    VELLO_File& file = scratch.GetFile();
    file.Write("work");
    EXPECT_FALSE(VELLO_File(folder + "Vello000.tmp").Exists()) << "a short text needs no file";
    file.Write(std::string(100'000, 'x'));
    EXPECT_TRUE(VELLO_File(folder + "Vello000.tmp").Exists());
    file.Write("end");
    EXPECT_EQ(file.GetSize(), 100'007);
    // After 4 + 100'000 bytes the "end" starts at 100'004, so reading from 100'003 takes the last
    // x and all of it.
    for (const int64_t position : {0, 100'003}) {
      char text[4];
      file.Seek(SeekFrom::kStart, position);
      file.Read(sizeof text, text);
      EXPECT_EQ(std::string(text, sizeof text), position == 0 ? "work" : "xend");
    }
  }
  EXPECT_FALSE(VELLO_File(folder + "Vello000.tmp").Exists());
}

}  // namespace
}  // namespace lark
