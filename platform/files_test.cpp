/*
 * Tries the file operations on a real disk, in a fresh temporary home for each test. Files are
 * laid there, then opened, moved, listed or replaced, often under a spelling that differs in case,
 * and the outcome is checked against the exact FileError and against what the disk holds
 * afterwards. Locks are tried between opens of one process and against a child process that gets
 * killed.
 */
#include "platform/files.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// The File is a temporary that closes when the call is over, so a successful try leaves no lock
// for the next check.
FileError TryOpen(const std::string& path, FileShare share, FileCreate create = FileCreate::kOpenExisting) {
  return File().Open(path, FileAccess::kReadWrite, share, create);
}

TEST(Files, ShareAsTheOpensAllow) {
  TemporaryHome home;
  const std::string path = home.Write("a.dat", "text");
  File first;
  ASSERT_EQ(first.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting),
            FileError::kNone);
  EXPECT_EQ(TryOpen(path, FileShare::kReadWrite), FileError::kNone);
  EXPECT_EQ(TryOpen(path, FileShare::kNone), FileError::kSharingViolation);
  // Even a holder that shares the file stops deleting and moving, for these probe with LOCK_EX.
  EXPECT_EQ(DeleteFile(path), FileError::kSharingViolation);
  EXPECT_EQ(MoveFile(path, home.Path("b.dat")), FileError::kSharingViolation);

  // Open closes the file held before, so the object's own shared lock doesn't refuse the unshared
  // one.
  ASSERT_EQ(first.Open(path, FileAccess::kRead, FileShare::kNone, FileCreate::kOpenExisting),
            FileError::kNone);
  EXPECT_EQ(TryOpen(path, FileShare::kReadWrite), FileError::kSharingViolation);
  EXPECT_EQ(TryOpen(path, FileShare::kReadWrite, FileCreate::kCreateAlways), FileError::kSharingViolation);
  EXPECT_EQ(WriteWholeFile(path, "other"), FileError::kSharingViolation);
  EXPECT_EQ(first.Size(), 4u) << "a refused open empties nothing";
  first.Close();
  EXPECT_EQ(DeleteFile(path), FileError::kNone);
}

TEST(Files, AreFreeAgainWhenTheirHolderIsKilled) {
  TemporaryHome home;
  const std::string path = home.Write("a.dat", "");
  // The child sends a byte once it has opened the file; without that the parent might try before
  // the lock is there.
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t holder = fork();
  if (holder == 0) {
    File file;
    file.Open(path, FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting);
    if (write(ready[1], "", 1) == 1) pause();
    // _exit skips destructors, so the child doesn't clean up the home that the parent still uses.
    _exit(0);
  }
  char byte;
  ASSERT_EQ(read(ready[0], &byte, 1), 1);
  EXPECT_EQ(TryOpen(path, FileShare::kReadWrite), FileError::kSharingViolation);
  kill(holder, SIGKILL);
  // When waitpid returns, the system has closed the child's descriptors, and the lock has gone
  // with them.
  waitpid(holder, nullptr, 0);
  EXPECT_EQ(TryOpen(path, FileShare::kNone), FileError::kNone);
  close(ready[0]);
  close(ready[1]);
}

TEST(Files, TellWhyAnOpenFails) {
  TemporaryHome home;
  const std::string path = home.Write("a.dat", "text");
  EXPECT_EQ(TryOpen(home.Path("b.dat"), FileShare::kNone), FileError::kNotFound);
  EXPECT_EQ(TryOpen(home.Path("x\\b.dat"), FileShare::kNone), FileError::kPathNotFound);
  // "A.DAT" is taken by "a.dat", as names are looked up without regard to case.
  EXPECT_EQ(TryOpen(home.Path("A.DAT"), FileShare::kNone, FileCreate::kCreateNew), FileError::kExists);
  EXPECT_EQ(TryOpen(home.Path(), FileShare::kNone), FileError::kAccessDenied);
}

TEST(Files, ReadAndWriteAtAnyPosition) {
  TemporaryHome home;
  File file;
  ASSERT_EQ(file.Open(home.Path("a"), FileAccess::kReadWrite, FileShare::kNone, FileCreate::kCreateNew),
            FileError::kNone);
  // More than 32 bits can hold: cut to 32 bits it would be 705032704, and the checks of Tell and
  // Size would fail.
  constexpr uint64_t kFar = 5'000'000'000;
  EXPECT_EQ(file.Seek(kFar), FileError::kNone);
  EXPECT_EQ(file.Write("end", 3), FileError::kNone);
  EXPECT_EQ(file.Tell(), kFar + 3);
  EXPECT_EQ(file.Size(), kFar + 3);
  file.Seek(kFar + 1);
  char text[8] = {};
  // From kFar + 1 only "nd" is left, so 2 of the 8 bytes asked for arrive.
  EXPECT_EQ(file.Read(text, sizeof text), 2u);
  EXPECT_STREQ(text, "nd");
  EXPECT_EQ(file.SetSize(1), FileError::kNone);
  EXPECT_EQ(file.Size(), 1u);
}

TEST(Files, AreFoundByPatternInAnyCase) {
  TemporaryHome home;
  for (const char* name : {"2.adr", "1.ADR", "x.txt", "plain"}) home.Write(std::string("box\\") + name, "");
  home.MakeFolder("box\\sub.adr");
  struct Case {
    const char* pattern;
    std::vector<std::string> names;
  };
  // The names stand in the order of their upper-case forms, whatever order they were created in.
  // "?.a*r" leaves out "sub.adr", because "?" takes exactly one character.
  const Case cases[] = {
      {"*.ADR", {"1.ADR", "2.adr", "sub.adr"}},
      {"*", {"1.ADR", "2.adr", "plain", "sub.adr", "x.txt"}},
      {"*.*", {"1.ADR", "2.adr", "plain", "sub.adr", "x.txt"}},
      {"?.a*r", {"1.ADR", "2.adr"}},
      {"PLAIN", {"plain"}},
      {"absent", {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.pattern);
    // The folder was made as "box", so its own spelling is put to the test too.
    auto found = FindFiles(home.Path("BOX\\") + c.pattern);
    ASSERT_TRUE(found);
    std::vector<std::string> names;
    for (const FileInfo& file : *found) names.push_back(file.name);
    EXPECT_EQ(names, c.names);
  }
  // A folder that is missing gives none, unlike the missing name above, which gives an empty list.
  EXPECT_FALSE(FindFiles(home.Path("absent\\*")));
}

TEST(Files, MoveOnlyToAFreeNameAndReplaceAnyway) {
  TemporaryHome home;
  const std::string a = home.Write("a", "new"), b = home.Write("b", "old");
  EXPECT_EQ(MoveFile(a, home.Path("B")), FileError::kAlreadyExists);
  EXPECT_EQ(home.Read("b"), "old");
  EXPECT_EQ(ReplaceFile(a, home.Path("B")), FileError::kNone);
  EXPECT_EQ(home.Read("b"), "new");
  EXPECT_FALSE(DoesPathExist(a));
  // The replacement has used up "a", so there is nothing left to move.
  EXPECT_EQ(MoveFile(a, home.Path("c")), FileError::kNotFound);
  EXPECT_EQ(MoveFile(b, home.Path("c")), FileError::kNone);
  EXPECT_EQ(home.Read("c"), "new");
}

TEST(Files, MoveBetweenDisks) {
  TemporaryHome home;
  struct stat here, there;
  // Only a rename between two devices fails with EXDEV and leads to the copying way.
  if (stat("/dev/shm", &there) != 0 || stat("/tmp", &here) != 0 || here.st_dev == there.st_dev) {
    GTEST_SKIP() << "the machine has one disk";
  }
  // The process number keeps runs at the same time apart, as this file lies outside the temporary
  // home.
  const std::string target = "C:\\dev\\shm\\lark-test-" + std::to_string(getpid());
  const std::string source = home.Write("a", "text");
  EXPECT_EQ(MoveFile(source, target), FileError::kNone);
  EXPECT_EQ(ReadWholeFile(target), "text");
  EXPECT_FALSE(DoesPathExist(source));
  // The copy is finished before its rename meets the taken name; the target must survive that.
  EXPECT_EQ(MoveFile(home.Write("a", "more"), target), FileError::kAlreadyExists);
  EXPECT_EQ(DeleteFile(target), FileError::kNone);
}

TEST(Files, AreReplacedWholeAndStayPrivate) {
  TemporaryHome home;
  const std::string path = home.Write("Secret", "old");
  EXPECT_EQ(MakeFilePrivate(path), FileError::kNone);
  File reader;
  reader.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting);
  // Replaces "Secret" under its own spelling. The reader shares the file, so it doesn't stand in
  // the way.
  EXPECT_EQ(WriteWholeFile(home.Path("SECRET"), "longer"), FileError::kNone);

  char text[8] = {};
  // The reader's descriptor still leads to the old file, which has lost its name but not its three
  // bytes.
  EXPECT_EQ(reader.Read(text, sizeof text), 3u) << "who reads meanwhile sees the old text";
  EXPECT_EQ(home.Read("Secret"), "longer");
  struct stat info;
  ASSERT_EQ(stat(HostPath(path).c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  EXPECT_EQ(FindFiles(home.Path("*"))->size(), 1u) << "nothing is left beside it";
}

TEST(Files, AreReplacedBesideTheRemainsOfAProcessWithTheSameNumber) {
  TemporaryHome home;
  const std::string path = home.Write("Secret", "old");
  // Takes the numbers 0 to 999. The counter behind the temporary names runs on through the whole
  // process, so earlier tests may have moved it; it must still fall within this range for the test
  // to meet a taken name.
  for (int i = 0; i < 1000; ++i) {
    const std::string remains = path + ".~" + std::to_string(getpid()) + "-" + std::to_string(i);
    ASSERT_EQ(TryOpen(remains, FileShare::kNone, FileCreate::kCreateNew), FileError::kNone);
  }
  EXPECT_EQ(WriteWholeFile(path, "new"), FileError::kNone);
  EXPECT_EQ(home.Read("Secret"), "new");
}

TEST(Files, TellTheirTimesAndKinds) {
  TemporaryHome home;
  const std::string path = home.Write("a.txt", "text");
  EXPECT_EQ(SetFileTimes(path, 1000, 2000), FileError::kNone);
  auto info = GetFileInfo(home.Path("A.TXT"));
  ASSERT_TRUE(info);
  EXPECT_EQ(info->name, "a.txt");
  EXPECT_EQ(info->size, 4u);
  EXPECT_EQ(info->lastAccess, 1000);
  EXPECT_EQ(info->lastWrite, 2000);
  EXPECT_FALSE(info->isFolder);
  EXPECT_FALSE(FolderExists(path));
  // The home is there, but it is a folder, and FileExists answers only for files.
  EXPECT_FALSE(FileExists(home.Path()));
  EXPECT_EQ(CreateDirectory(home.Path("sub")), FileError::kNone);
  EXPECT_EQ(CreateDirectory(home.Path("SUB")), FileError::kAlreadyExists);
}

}  // namespace
}  // namespace lark
