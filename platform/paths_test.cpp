/*
 * Lays files down under host names and checks that Windows paths lead to them, and that host paths
 * turned into Windows texts lead back. Files are made in a temporary home, where LARK_HOME also
 * puts the special folders. The test about another user's folder changes the environment, and has
 * to put LARK_HOME back for those that follow.
 */
#include "platform/paths.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(Paths, FindWhatLiesOnTheDiskInAnotherCase) {
  TemporaryHome home;
  const std::string root = HostPath(home.Path());
  std::filesystem::create_directories(root + "mail/inbox/b\xC3\xBCro");
  std::ofstream(root + "mail/inbox/dfile") << "x";

  EXPECT_EQ(HostPath(home.Path("Mail\\InBox\\DFile")), root + "mail/inbox/dfile");
  EXPECT_EQ(HostPath(home.Path("Mail\\InBox\\B\xDCRO\\")), root + "mail/inbox/b\xC3\xBCro/");
  EXPECT_EQ(HostPath(home.Path("MAIL\\INBOX\\New\\Sub")), root + "mail/inbox/New/Sub");
  EXPECT_EQ(PathFromHost(root + "mail/inbox"), home.Path("mail\\inbox"));

  std::ofstream(root + "mail/inbox/DFile") << "y";
  EXPECT_EQ(HostPath(home.Path("Mail\\InBox\\DFile")), root + "mail/inbox/DFile")
      << "the exact name counts first";

  std::ofstream(root + "mail/ab.EML") << "x";
  std::ofstream(root + "mail/aB.eml") << "y";
  // TriedSpelling counts through the cases of the five letters, the first letter being the highest
  // bit and 0 meaning upper case: aB.eml is 10111, or 23, and so comes before ab.EML, 11000, or
  // 24.
  EXPECT_EQ(HostPath(home.Path("Mail\\AB.Eml")), root + "mail/aB.eml") << "then the first in byte order";
}

TEST(Paths, ReachNamesThatWindowsCannotSpellUnlessTwoLookTheSame) {
  TemporaryHome home;
  const std::string root = HostPath(home.Path());
  std::ofstream(root + "\xD1\x8E.txt") << "x";
  EXPECT_EQ(HostPath(home.Path("?.TXT")), root + "\xD1\x8E.txt");
  // Both names now read "?.txt" above, so neither is taken and the question mark stays, a name
  // that no file here has.
  std::ofstream(root + "\xD1\x80.txt") << "y";
  EXPECT_FALSE(FileExists(home.Path("?.txt")));
}

TEST(Paths, LeadBackToTheNameThatTheyWereMadeOf) {
  TemporaryHome home;
  const std::string root = HostPath(home.Path());
  const std::string order = root + "\u0437\u0430\u043A\u0430\u0437.frm";
  const std::string sheet = root + "\u0444\u043E\u0440\u043C\u0430.frm";
  std::ofstream(order) << "order";
  std::ofstream(sheet) << "sheet";
  EXPECT_EQ(ReadWholeFile(PathFromHost(order)), "order");
  EXPECT_EQ(ReadWholeFile(PathFromHost(sheet)), "sheet");
  std::set<std::string> contents;
  const auto found = FindFiles(home.Path("*.frm"));
  ASSERT_TRUE(found);
  for (const FileInfo& file : *found) {
    contents.insert(ReadWholeFile(home.Path(file.name)).value_or(""));
  }
  EXPECT_EQ(contents, (std::set<std::string>{"order", "sheet"}));

  // The text still stands for the deleted name. A mere search of the folder would find the sheet
  // as the only match, and the write would go there.
  std::filesystem::remove(order);
  EXPECT_EQ(WriteWholeFile(PathFromHost(order), "new"), FileError::kNone);
  EXPECT_EQ(ReadWholeFile(PathFromHost(sheet)), "sheet") << "another file that looks the same";
  EXPECT_TRUE(std::filesystem::exists(order));

  std::ofstream(root + "\u0434.txt") << "letter";
  std::ofstream(root + "?.txt") << "question";
  EXPECT_EQ(ReadWholeFile(PathFromHost(root + "\u0434.txt")), "letter");
  EXPECT_EQ(ReadWholeFile(PathFromHost(root + "?.txt")), "question");

  const std::string folder = root + "\u0434\u0430";
  std::filesystem::create_directory(root + "\u043D\u0435");
  std::filesystem::create_directories(folder + "/Data");
  EXPECT_EQ(HostPath(PathFromHost(folder + "/Data") + "\\New"), folder + "/Data/New");
}

TEST(Paths, LeadNowhereFromOtherDrivesServersAndCutTexts) {
  // The length 9 takes in the zero byte; without it the view would end after "C:\tmp".
  for (std::string_view path : {std::string_view("D:\\tmp"), std::string_view("\\\\server\\share\\x"),
                                std::string_view("C:\\tmp\0\\x", 9)}) {
    SCOPED_TRACE(path);
    EXPECT_EQ(HostPath(path), "");
    EXPECT_FALSE(DoesPathExist(path));
  }
}

TEST(Paths, ReachTheHostsRootAsADrive) {
  EXPECT_EQ(HostPath("C:"), "/");
  EXPECT_EQ(HostPath("c:\\"), "/");
  EXPECT_EQ(PathFromHost("/"), "C:\\");
}

TEST(Paths, KeepAllSpecialFoldersInLarkHome) {
  TemporaryHome home;
  for (const std::string& folder :
       {GetWindowsDirectory(), GetSystemDirectory(), GetTempPath(), GetApplicationDataFolder()}) {
    EXPECT_TRUE(folder.starts_with(home.Path())) << folder;
    EXPECT_TRUE(FolderExists(folder)) << folder;
  }
  struct stat info;
  ASSERT_EQ(stat(RuntimeFolder().c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0700u);
  EXPECT_TRUE(PathFromHost(RuntimeFolder()).starts_with(home.Path()));
}

// Logs and passwords lie there, and not all of them are files that the programs have made.
TEST(Paths, LetNobodyElseIntoTheFoldersThatTheyMake) {
  const TemporaryHome home;
  // MadeFolder sets the mode only on a folder that it has just made, so this needs a fresh home.
  for (const std::string& folder : {GetWindowsDirectory(), GetApplicationDataFolder()}) {
    struct stat info {};
    ASSERT_EQ(stat(HostPath(folder).c_str(), &info), 0) << folder;
    EXPECT_EQ(info.st_mode & 0777, 0700u) << folder;
  }
}

// With a folder of ours in the place of his own, he couldn't start a program any more.
TEST(Paths, LeaveNoFolderInTheRuntimeFolderOfAnotherUser) {
  const TemporaryHome home;
  const std::string others = HostPath(home.MakeFolder("others"));
  if (chown(others.c_str(), 1, 1) != 0) GTEST_SKIP() << "only the administrator can try it";
  // Copied, since the pointer from getenv may not outlast the unsetenv.
  const std::string larkHome = getenv("LARK_HOME");
  unsetenv("LARK_HOME");
  setenv("XDG_RUNTIME_DIR", others.c_str(), 1);
  // Once the other user's folder is refused, RuntimeFolder turns to the temporary one, which this
  // keeps inside the home.
  setenv("TMPDIR", larkHome.c_str(), 1);
  EXPECT_FALSE(RuntimeFolder().starts_with(others)) << RuntimeFolder();
  EXPECT_TRUE(std::filesystem::is_empty(others));
  unsetenv("TMPDIR");
  unsetenv("XDG_RUNTIME_DIR");
  setenv("LARK_HOME", larkHome.c_str(), 1);
}

TEST(Paths, NameTheRunningProgram) {
  EXPECT_TRUE(GetModuleFileName().ends_with("\\platform_test")) << GetModuleFileName();
  // Twelve letters are more than TriedSpelling tries, so this spelling is found by reading the
  // folder.
  EXPECT_TRUE(FileExists(GetProgramFolder() + "\\PLATFORM_TEST"));
}

}  // namespace
}  // namespace lark
