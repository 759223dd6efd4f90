/*
 * Checks the stream's view of a file against the bytes on the disk, which the tests write and read
 * back past the stream. The tests of unique names stop the clock at a fixed time, so the expected
 * digits can be worked out. The tests of the waiting open hold the file from within the same
 * process and let a timer free it.
 */
#include "foundation/zn_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>

#include "foundation/message_pump.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Runs each mode as text and as binary, first without a file and then on one that holds "old". The
// same object is used for both, so an open must also work after a failed or still open one.
TEST(ZnFile, OpensAsTheModeSays) {
  struct Case {
    int mode;
    bool needsFile;
    const char* after;  // what "old" is when "X" was written; null when writing fails
  };
  const Case cases[] = {
      {kOpenRead, true, nullptr},
      {kOpenWrite, false, "X"},
      {kOpenWrite | kOpenTruncate, false, "X"},
      {kOpenWrite | kOpenAtEnd, false, "X"},
      {kOpenWrite | kOpenAppend, false, "oldX"},
      {kOpenRead | kOpenWrite, true, "Xld"},
      {kOpenRead | kOpenWrite | kOpenAtEnd, true, "oldX"},
      {kOpenRead | kOpenWrite | kOpenTruncate, false, "X"},
  };
  for (const Case& c : cases) {
    for (int binary : {0, kOpenBinary}) {
      SCOPED_TRACE(c.mode | binary);
      TemporaryHome home;
      ZnFile file(home.Path("a"));
      // Only the modes that can create a file succeed here.
      EXPECT_EQ(file.Open(c.mode | binary), !c.needsFile);
      EXPECT_EQ(file.good(), !c.needsFile);
      home.Write("a", "old");
      ASSERT_TRUE(file.Open(c.mode | binary)) << "after a failure too";
      file << 'X';
      // In read mode the X is accepted into the buffer and refused by the disk only when Close
      // writes it, so the failure shows here.
      EXPECT_EQ(file.Close(), c.after != nullptr);
      EXPECT_EQ(home.Read("a"), c.after ? c.after : "old");
    }
  }
  TemporaryHome home;
  ZnFile file(home.Write("a", "old"));
  // These combinations are unknown, so the open must fail without emptying the file.
  EXPECT_FALSE(file.Open(kOpenTruncate));
  EXPECT_FALSE(file.Open(kOpenRead | kOpenAppend));
  EXPECT_EQ(home.Read("a"), "old");
}

TEST(ZnFile, KeepsOneLineEndInTextAndAnotherOnTheDisk) {
  TemporaryHome home;
  ZnFile file(home.Path("a"));
  ASSERT_TRUE(file.Open(kOpenWrite));
  file << "one\ntwo" << std::endl;
  EXPECT_EQ(home.Read("a"), "one\r\ntwo\r\n") << "written by the flush";
  file.Close();

  // The first CR LF lies across the end of the read buffer.
  const std::string longLine(8191, 'x');
  // Behind the long line come a lone CR, a CR before a CR LF and a CR as the last byte. In text
  // only the CRs directly before an LF may vanish; the binary read below must return every byte.
  home.Write("a", longLine + "\r\nb\rc\r\r\nd\r");
  ASSERT_TRUE(file.Open(kOpenRead));
  std::string text(std::istreambuf_iterator<char>(file), {});
  EXPECT_EQ(text, longLine + "\nb\rc\r\nd\r");
  ASSERT_TRUE(file.Open(kOpenRead | kOpenBinary));
  text.assign(std::istreambuf_iterator<char>(file), {});
  EXPECT_EQ(text, longLine + "\r\nb\rc\r\r\nd\r");
}

TEST(ZnFile, ReadsAndWritesAtOnePosition) {
  TemporaryHome home;
  ZnFile file(home.Write("a", "0123456789"));
  ASSERT_TRUE(file.Open(kOpenRead | kOpenWrite | kOpenBinary));
  char two[2];
  // Reads all ten bytes ahead though only two are taken, so the position must come from the reader
  // and not from the file.
  ZnFileRead(file, two, 2);
  EXPECT_EQ(ZnFileTell(file), 2);
  ZnFileWrite(file, "AB", 2);
  // The read first writes the waiting AB to positions 2 and 3 and then goes on at 4.
  ZnFileRead(file, two, 2);
  EXPECT_EQ(std::string(two, 2), "45");
  ZnFileSeek(file, -1, ZnSeekFrom::kEnd);
  // Only the 9 is left for a read of two, which sets the fail state as well as the end; hence the
  // position of -1 and the ignored write.
  ZnFileRead(file, two, 2);
  EXPECT_EQ(file.gcount(), 1);
  EXPECT_TRUE(file.eof());
  EXPECT_EQ(ZnFileTell(file), -1);
  ZnFileWrite(file, "ignored", 7);
  file.clear();
  ZnFileSeek(file, 4);
  // From 4 two further to 6, where the C replaces the 6.
  ZnFileSeek(file, 2, ZnSeekFrom::kCurrent);
  ZnFileWrite(file, "C", 1);
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(home.Read("a"), "01AB45C789");
}

TEST(ZnFile, TellsPositionsInTextAsTheyAreOnTheDisk) {
  TemporaryHome home;
  ZnFile file(home.Write("a", "1\r\n\r\nlast"));
  ASSERT_TRUE(file.Open(kOpenRead));
  std::string line;
  std::getline(file, line);
  std::getline(file, line);
  const int64_t position = ZnFileTell(file);
  // The stream gave three characters, "1\n\n", but they take five bytes on the disk.
  EXPECT_EQ(position, 5);
  std::getline(file, line);
  file.clear();
  ZnFileSeek(file, position);
  std::getline(file, line);
  EXPECT_EQ(line, "last");
}

TEST(ZnFile, FailsWhileAnotherHoldsTheFileForItself) {
  TemporaryHome home;
  ZnFile file(home.Write("a", ""));
  File other;
  other.Open(home.Path("a"), FileAccess::kRead, FileShare::kNone, FileCreate::kOpenExisting);
  EXPECT_FALSE(file.Open(kOpenRead));
  other.Close();
  // The failed attempt leaves the object usable, and the same one opens as soon as the other lets
  // go.
  EXPECT_TRUE(file.Open(kOpenRead));
}

TEST(ZnFile, TellsAtTheEndWhenTheDiskWasFull) {
  // Ten bytes wait in the buffer until Close tries to write them. 100,000 exceed the block of 8192
  // and are refused during the output itself, so Close must still remember the loss.
  for (size_t size : {10, 100'000}) {
    SCOPED_TRACE(size);
    ZnFile file("C:\\dev\\full");
    ASSERT_TRUE(file.Open(kOpenRead | kOpenWrite | kOpenBinary));
    file << std::string(size, 'x');
    EXPECT_FALSE(file.Close());
  }
}

TEST(ZnFile, DeletesTheFileThatItOpened) {
  TemporaryHome home;
  home.Write("DFile", "");
  home.Write("DFile.DAT", "");
  ZnFile file(home.Path("X.DAT"));
  // OpenPath renames the object from X.DAT to DFile, and Delete must follow the new name exactly,
  // leaving DFile.DAT alone.
  ASSERT_TRUE(file.OpenPath(home.Path("DFile"), kOpenRead));
  EXPECT_EQ(file.Delete(), RemoveResult::kRemoved);
  EXPECT_FALSE(file.Exists());
  EXPECT_EQ(home.Read("DFile.DAT"), "");
  EXPECT_EQ(file.Delete(), RemoveResult::kNotFound);
  // A folder is there but can't be deleted as a file, which is a failure and not a missing file.
  file = FileSpec(home.MakeFolder("Mail"), true);
  EXPECT_EQ(file.Delete(), RemoveResult::kFailed);

  file = FileSpec(home.Write("Y.DAT", ""));
  // The overlong path takes the object's name away, so the Delete that follows can't hit Y.DAT.
  EXPECT_FALSE(file.OpenPath(home.Path(std::string(260, 'x')), kOpenWrite));
  EXPECT_EQ(file.Delete(), RemoveResult::kNotFound);
  EXPECT_EQ(home.Read("Y.DAT"), "") << "it has another name since";
}

TEST(ZnFile, PutsABackupInThePlaceOfTheOldOne) {
  TemporaryHome home;
  home.Write("INDEX.BAK", "old");
  ZnFile file(home.Write("INDEX.DAT", "new"));
  FileSpec backup;
  EXPECT_TRUE(file.RenameToBackup(&backup));
  EXPECT_EQ(backup.GetFullPath(), home.Path("INDEX.BAK"));
  EXPECT_EQ(home.Read("INDEX.BAK"), "new");
  // INDEX.DAT went with the first rename; the failed second one must not cost the backup.
  EXPECT_FALSE(file.RenameToBackup()) << "nothing is there to rename";
  EXPECT_EQ(home.Read("INDEX.BAK"), "new");
}

TEST(MakeUniqueFileSpec, TakesTheFirstFreeNameOfTheClock) {
  TemporaryHome home;
  // The low 32 bits of this time are 577548192. The first number tried is one more, 577548193,
  // which reversed and cut to eight digits gives 39184577.
  FakeClock clock(1173103620000);  // 2007-03-05 14:07:00 UTC
  FileSpec spec(home.Path(), true);
  ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
  EXPECT_EQ(spec.GetFullPath(), home.Path("39184577.EML"));
  // Written in lower case, yet it must count as taken. The next number ends in 4, so only the
  // first digit of the name changes.
  home.Write("39184577.eml", "");
  ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
  EXPECT_EQ(spec.GetFullPath(), home.Path("49184577.EML"));
}

// Mail may come faster than the clock moves on: the search doesn't begin anew for each.
TEST(MakeUniqueFileSpec, GoesOnBehindTheNamesOfTheSameMoment) {
  TemporaryHome home;
  FakeClock clock(1173103620000);
  FileSpec spec(home.MakeFolder("full"), true);
  std::vector<std::string> names;
  for (int i = 0; i < 4; i++) {
    ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
    names.push_back(spec.GetFileName());
    home.Write("full\\" + names.back(), "");
  }
  // Frees a name in the middle. The search still finds the clock's first number taken, jumps
  // behind the last one given and so passes the gap.
  DeleteFile(home.Path("full\\" + names[1]));
  ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
  EXPECT_EQ(std::ranges::count(names, spec.GetFileName()), 0);
  FileSpec other(home.MakeFolder("empty"), true);
  ASSERT_TRUE(MakeUniqueFileSpec(other, other, ".EML"));
  // In an empty folder the first number is free at once, so the numbers remembered from the other
  // folder play no part.
  EXPECT_EQ(other.GetFileName(), "39184577.EML");
}

TEST(MakeUniqueFile, LeavesTheNameToNobodyElse) {
  TemporaryHome home;
  FakeClock clock(1173103620000);
  const FileSpec folder(home.Path(), true);
  FileSpec first, second;
  ASSERT_TRUE(MakeUniqueFile(first, folder, ".EML"));
  ASSERT_TRUE(MakeUniqueFile(second, folder, ".EML"));
  EXPECT_EQ(first.GetFullPath(), home.Path("39184577.EML"));
  // The first call left a file behind, so the second had to take another name though the clock
  // stands still.
  EXPECT_EQ(FindFiles(home.Path("*.EML"))->size(), 2u);
  EXPECT_EQ(home.Read(second.GetFileName()), "");
  // A missing folder is no taken name, so the search stops instead of trying thousands of numbers.
  EXPECT_FALSE(MakeUniqueFile(first, FileSpec(home.Path("absent"), true), ".EML"));
}

using namespace std::chrono_literals;

// Somebody else has the file for himself.
class ZnFileRetryOpenTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(holder_.Open(path_, FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting),
              FileError::kNone);
  }

  // Must stay before path_, whose initializer writes the file through it.
  TemporaryHome home_;
  std::string path_ = home_.Write("DFile", "records");
  File holder_;
  LkTimer timer_{TimerKind::kBackground};
};

TEST_F(ZnFileRetryOpenTest, WaitsUntilItIsFreeAndServesMessagesMeanwhile) {
  int ticks = 0;
  timer_.AddItem(
      [&] {
        // Lets go at the second tick, about a second after the start, so the first attempt is sure
        // to fail and only a retry can succeed.
        if (++ticks == 2) holder_.Close();
      },
      500ms);
  ZnFileRetryOpen file;
  EXPECT_TRUE(file.OpenPath(path_, kOpenRead | kOpenBinary));
  std::string text;
  file >> text;
  EXPECT_EQ(text, "records");
}

TEST_F(ZnFileRetryOpenTest, WaitsNeitherForAMissingFileNorInOpen) {
  WindowHandle window = CreateMessageWindow("test", "", DefWindowProc);
  PostMessage(window, kWmUser, 0, 0);
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(home_.Path("Absent"), kOpenRead));
  // Open uses the object's own name, so the held file is named first.
  file.SetPath(path_);
  EXPECT_FALSE(file.Open(kOpenRead));
  EXPECT_TRUE(PeekMessage(Peek::kKeep)) << "a wait would have served it";
  DestroyWindow(window);
}

TEST_F(ZnFileRetryOpenTest, GivesUpWhenTheProgramQuits) {
  // Posted before the wait begins, so the first pumping finds it and the loop ends without using
  // up its retries.
  PostQuitMessage(0);
  const auto start = std::chrono::steady_clock::now();
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(path_, kOpenRead));
  EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << "a third of its patience";
  EXPECT_TRUE(PumpMessages()) << "the quit stays for the main loop";
  // Removes the quit, which would otherwise remain for later tests.
  PeekMessage(Peek::kRemove);
}

}  // namespace

}  // namespace lark
