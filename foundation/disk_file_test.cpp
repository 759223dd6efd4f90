#include "foundation/disk_file.h"

#include <gtest/gtest.h>

#include "foundation/errors.h"
#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

DirectorySpec Folder(const TemporaryHome& home) {
  return DirectorySpec::DirectorySpecChild(DirectorySpec(), home.Path());
}

template <typename Operation>
int32_t WinErrorOf(Operation operation) {
  try {
    operation();
  } catch (const win_error& error) {
    return error.code();
  }
  return 0;
}

TEST(DirectorySpec, NamesFoldersBelowOthers) {
  TemporaryHome home;
  const DirectorySpec root;
  EXPECT_TRUE(root.IsRoot());
  const DirectorySpec drive = DirectorySpec::DirectorySpecChild(root, "C:");
  EXPECT_EQ(drive.Path(), "C:\\");
  EXPECT_FALSE(drive.IsRoot());
  EXPECT_THROW(DirectorySpec::DirectorySpecChild(root, "1:"), assert_error);
  EXPECT_EQ(DirectorySpec::DirectorySpecChild(drive, "\\").Path(), "C:\\");
  EXPECT_EQ(DirectorySpec::DirectorySpecChild(drive, "x\\").Path(), "C:\\x\\");

  const DirectorySpec folder = Folder(home);
  for (const char* name : {"b", "a", "a"}) DirectorySpec::DirectorySpecChild(folder, name, true);
  home.Write("file", "");
  EXPECT_EQ(folder.CountSubdirectories(), 2);
  EXPECT_EQ(folder.GetSubdirectory(2).Path(), home.Path("b\\"));
  EXPECT_EQ(WinErrorOf([&] { folder.GetSubdirectory(3); }), 18);
  const DirectorySpec absent = DirectorySpec::DirectorySpecChild(folder, "absent");
  EXPECT_EQ(WinErrorOf([&] { absent.CountSubdirectories(); }), 3);
  EXPECT_EQ(WinErrorOf([&] { DirectorySpec::DirectorySpecChild(absent, "x", true); }), -1);
}

TEST(DirectorySpec, KnowsTheSpecialFolders) {
  TemporaryHome home;
  EXPECT_EQ(DirectorySpec::DirectorySpecSpecial(kProgramFolder).Path(), GetCurrentDirectory() + "\\");
  EXPECT_EQ(DirectorySpec::DirectorySpecSpecial(kSystemFolder).Path(), GetSystemDirectory() + "\\");
  EXPECT_EQ(DirectorySpec::DirectorySpecSpecial(kTemporaryFolder).Path(), GetTempPath());
  EXPECT_TRUE(DirectorySpec::DirectorySpecSpecial(kRootFolder).IsRoot());
  EXPECT_EQ(WinErrorOf([] { DirectorySpec::DirectorySpecSpecial(0); }), -1);
}

TEST(DiskFile, ReadsAndWritesAtItsPosition) {
  TemporaryHome home;
  DiskFile file(Folder(home), "Prefs");
  EXPECT_FALSE(file.Exists());
  file.Create();
  EXPECT_TRUE(file.Exists());
  EXPECT_THROW(file.Create(), assert_error);

  file.Open(2);
  file.Write(10, "0123456789");
  EXPECT_EQ(file.GetLength(), 10u);
  file.SetLength(6);
  file.Write(1, "X");
  file.Seek(2, -2);
  file.Seek(3, 1);
  char text[8] = {};
  file.Read(1, text);
  EXPECT_STREQ(text, "X");
  file.Seek(7, 4);
  EXPECT_THROW(file.Read(4, text), assert_error) << "past the end";
  EXPECT_NE(WinErrorOf([&] { file.Seek(1, -1); }), 0);
  file.Close();
  EXPECT_EQ(home.Read("Prefs"), "012345X");
}

TEST(DiskFile, RefusesWhatItsModeDoesNotAllow) {
  TemporaryHome home;
  home.Write("Prefs", "text");
  DiskFile file(Folder(home), "Prefs"), other(Folder(home), "Prefs");
  char byte;
  EXPECT_THROW(file.Read(1, &byte), assert_error);
  EXPECT_THROW(file.Close(), assert_error);

  file.Open(1);
  EXPECT_THROW(file.Open(1), assert_error);
  EXPECT_THROW(file.SetLength(1), assert_error);
  EXPECT_THROW(file.Read(-1, &byte), assert_error);
  EXPECT_EQ(WinErrorOf([&] { file.Write(1, "x"); }), 5);
  EXPECT_EQ(WinErrorOf([&] { other.Open(4); }), 32);
  file.Close();

  file.Open(4);
  other.Open(4);
  file.Close();
  other.Close();
  file.Open(0);
  EXPECT_EQ(WinErrorOf([&] { file.Read(1, &byte); }), 5);
}

TEST(DiskFile, ChecksItsName) {
  TemporaryHome home;
  EXPECT_THROW(DiskFile(Folder(home), ""), assert_error);
  EXPECT_EQ(WinErrorOf([&] { DiskFile(Folder(home), std::string(255, 'x')); }), 111);
  DiskFile longest(Folder(home), std::string(254, 'x'));
  EXPECT_EQ(WinErrorOf([&] { longest.Open(1); }), 2);
}

}  // namespace
}  // namespace lark
