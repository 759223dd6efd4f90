#include "foundation/disk_helpers.h"

#include <gtest/gtest.h>

#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

std::vector<std::string> Scan(DirectoryScanner& scanner, const FileSpec& pattern) {
  std::vector<std::string> paths;
  while (scanner.FindNext()) {
    FileSpec spec = pattern;
    if (scanner.MatchesAttributes() && scanner.GetEntrySpec(spec)) paths.push_back(spec.GetFullPath());
  }
  scanner.EndScan();
  return paths;
}

TEST(DirectoryScanner, NamesTheEntriesOfItsPattern) {
  TemporaryHome home;
  for (const char* name : {"1.ADR", "2.adr", "x.txt", ".hidden"}) home.Write(std::string("Out\\") + name, "");
  home.MakeFolder("Out\\sub");
  const std::string folder = home.Path("Out\\");

  DirectoryScanner scanner;
  const FileSpec addresses(folder + "*.ADR");
  scanner.SetPattern(addresses);
  const std::vector<std::string> both = {folder + "1.ADR", folder + "2.adr"};
  EXPECT_EQ(Scan(scanner, addresses), both);
  EXPECT_EQ(Scan(scanner, addresses), both) << "the next scan starts over";

  const FileSpec all(folder + "*");
  scanner.SetPattern(all, kAttributeDirectory);
  EXPECT_EQ(Scan(scanner, all), std::vector<std::string>{folder + "sub\\*"});
  scanner.SetPattern(FileSpec(folder + "h*.*"));
  FileSpec spec;
  EXPECT_FALSE(scanner.FindNext());
  EXPECT_FALSE(scanner.GetEntrySpec(spec));
}

TEST(DirectoryScanner, LeavesTheProgramInItsFolder) {
  TemporaryHome home;
  const std::string inbox = home.MakeFolder("Mail\\Inbox"), outbox = home.MakeFolder("Mail\\Outbox");
  const std::string before = GetCurrentDirectory();
  ASSERT_TRUE(SetCurrentDirectory(inbox));
  {
    DirectoryScanner scanner;
    EXPECT_TRUE(scanner.ChangeDirectory(FileSpec(outbox, true)));
    EXPECT_EQ(GetCurrentDirectory() + "\\", outbox);
    EXPECT_EQ(scanner.GetCurrentDirectory().GetDirectoryWithSlash(), outbox);
    EXPECT_FALSE(scanner.ChangeDirectory(FileSpec(home.Path("Absent\\*.ADR"))));
  }
  EXPECT_EQ(GetCurrentDirectory() + "\\", inbox);
  SetCurrentDirectory(before);
}

TEST(DiskHelpers, TestAndChangeFilesByPath) {
  TemporaryHome home;
  const std::string file = home.Write("Mail\\a.txt", "x"), folder = home.Path("Mail");
  EXPECT_TRUE(PathExists(folder, kAttributeDirectory));
  EXPECT_FALSE(PathExists(file, kAttributeDirectory));
  EXPECT_TRUE(PathExists(home.Path("Mail\\*.TXT")));
  EXPECT_FALSE(PathExists(home.Path("Mail\\*.DAT")));
  EXPECT_FALSE(PathExists(folder + "\\" + std::string(260, 'x')));

  const std::string other = home.Write("Mail\\b.txt", "");
  EXPECT_FALSE(RenameFilePath(file, other)) << "the name is taken";
  EXPECT_TRUE(DeleteFilePath(other));
  EXPECT_FALSE(DeleteFilePath(other));
  EXPECT_TRUE(RenameFileSpec(FileSpec(file), FileSpec(other)));
  EXPECT_EQ(home.Read("Mail\\b.txt"), "x");
}

}  // namespace

}  // namespace lark
