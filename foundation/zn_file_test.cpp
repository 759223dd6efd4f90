#include "foundation/zn_file.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <ctime>

#include "foundation/message_pump.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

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
      EXPECT_EQ(file.Open(c.mode | binary), !c.needsFile);
      EXPECT_EQ(file.good(), !c.needsFile);
      home.Write("a", "old");
      ASSERT_TRUE(file.Open(c.mode | binary)) << "after a failure too";
      file << 'X';
      EXPECT_EQ(file.Close(), c.after != nullptr);
      EXPECT_EQ(home.Read("a"), c.after ? c.after : "old");
    }
  }
  TemporaryHome home;
  ZnFile file(home.Write("a", "old"));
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
  ZnFileRead(file, two, 2);
  EXPECT_EQ(ZnFileTell(file), 2);
  ZnFileWrite(file, "AB", 2);
  ZnFileRead(file, two, 2);
  EXPECT_EQ(std::string(two, 2), "45");
  ZnFileSeek(file, -1, ZnSeekFrom::kEnd);
  ZnFileRead(file, two, 2);
  EXPECT_EQ(file.gcount(), 1);
  EXPECT_TRUE(file.eof());
  EXPECT_EQ(ZnFileTell(file), -1);
  ZnFileWrite(file, "ignored", 7);
  file.clear();
  ZnFileSeek(file, 4);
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
  EXPECT_TRUE(file.Open(kOpenRead));
}

TEST(ZnFile, TellsAtTheEndWhenTheDiskWasFull) {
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
  ASSERT_TRUE(file.OpenPath(home.Path("DFile"), kOpenRead));
  EXPECT_EQ(file.Delete(), RemoveResult::kRemoved);
  EXPECT_FALSE(file.Exists());
  EXPECT_EQ(home.Read("DFile.DAT"), "");
  EXPECT_EQ(file.Delete(), RemoveResult::kNotFound);
  file = FileSpec(home.MakeFolder("Mail"), true);
  EXPECT_EQ(file.Delete(), RemoveResult::kFailed);

  file = FileSpec(home.Write("Y.DAT", ""));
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
  EXPECT_FALSE(file.RenameToBackup()) << "nothing is there to rename";
  EXPECT_EQ(home.Read("INDEX.BAK"), "new");
}

TEST(MakeUniqueFileSpec, TakesTheFirstFreeNameOfTheClock) {
  TemporaryHome home;
  FakeClock clock(1173103620000);  // 2007-03-05 14:07:00 UTC
  FileSpec spec(home.Path(), true);
  ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
  EXPECT_EQ(spec.GetFullPath(), home.Path("39184577.EML"));
  home.Write("39184577.eml", "");
  ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
  EXPECT_EQ(spec.GetFullPath(), home.Path("49184577.EML"));
}

// Mail may come faster than the clock moves on; each name is found at once all the same.
TEST(MakeUniqueFileSpec, GoesOnBehindTheNamesOfTheSameMoment) {
  TemporaryHome home;
  FakeClock clock(1173103620000);
  FileSpec spec(home.MakeFolder("full"), true);
  constexpr int kCount = 1500;
  const std::clock_t start = std::clock();  // the processor's time: other programs may be busy too
  for (int i = 0; i < kCount; i++) {
    ASSERT_TRUE(MakeUniqueFileSpec(spec, spec, ".EML"));
    home.Write("full\\" + spec.GetFileName(), "");
  }
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  EXPECT_EQ(FindFiles(home.Path("full\\*"))->size(), size_t{kCount});
  FileSpec other(home.MakeFolder("empty"), true);
  ASSERT_TRUE(MakeUniqueFileSpec(other, other, ".EML"));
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
  EXPECT_EQ(FindFiles(home.Path("*.EML"))->size(), 2u);
  EXPECT_EQ(home.Read(second.GetFileName()), "");
  EXPECT_FALSE(MakeUniqueFile(first, FileSpec(home.Path("absent"), true), ".EML"));
}

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

class ZnFileRetryOpenTest : public testing::Test {
 protected:
  // Another process that has the file for itself as long as the time says.
  void HoldFor(std::chrono::microseconds time) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    holder_ = fork();
    if (holder_ == 0) {
      File file;
      file.Open(path_, FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting);
      if (write(ready[1], "", 1) == 1) usleep(static_cast<useconds_t>(time.count()));
      _exit(0);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    close(ready[0]);
    close(ready[1]);
  }
  ~ZnFileRetryOpenTest() override {
    if (holder_ > 0) waitpid(holder_, nullptr, 0);
  }

  TemporaryHome home_;
  std::string path_ = home_.Write("DFile", "records");
  LkTimer timer_{TimerKind::kBackground};
  pid_t holder_ = 0;
};

TEST_F(ZnFileRetryOpenTest, WaitsForAnotherProgramAndServesMessagesMeanwhile) {
  int served = 0;
  WindowHandle window = CreateMessageWindow("test", "", [&](auto, auto, auto, auto) { return served++, 0u; });
  HoldFor(700ms);
  PostMessage(window, kWmUser, 0, 0);

  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_TRUE(file.OpenPath(path_, kOpenRead | kOpenBinary));
  const auto waited = Clock::now() - start;
  EXPECT_GE(waited, 600ms);
  EXPECT_LE(waited, 2000ms);
  EXPECT_EQ(served, 1);
  std::string text;
  file >> text;
  EXPECT_EQ(text, "records");
  DestroyWindow(window);
}

TEST_F(ZnFileRetryOpenTest, WaitsNeitherForAMissingFileNorInOpen) {
  HoldFor(1500ms);
  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(home_.Path("Absent"), kOpenRead));
  file.SetPath(path_);
  EXPECT_FALSE(file.Open(kOpenRead));
  EXPECT_LT(Clock::now() - start, 400ms);
}

TEST_F(ZnFileRetryOpenTest, GivesUpWhenTheProgramQuits) {
  HoldFor(1500ms);
  PostQuitMessage(0);
  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(path_, kOpenRead));
  EXPECT_LT(Clock::now() - start, 400ms);
  EXPECT_TRUE(PumpMessages()) << "the quit stays for the main loop";
  PeekMessage(Peek::kRemove);
}

}  // namespace

}  // namespace lark
