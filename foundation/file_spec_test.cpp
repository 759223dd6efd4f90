#include "foundation/file_spec.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(FileSpec, TakesPathsApart) {
  struct Case {
    std::string path;
    bool isDirectory;
    int drive;
    std::string folder, name, extension, fullPath;
  };
  const Case cases[] = {
      {"C:\\Mail\\Inbox\\1234.EML", false, 2, "C:\\Mail\\Inbox\\", "1234", ".EML",
       "C:\\Mail\\Inbox\\1234.EML"},
      {"\\\\server\\share\\x.txt", false, -1, "\\\\server\\share\\", "x", ".txt", "\\\\server\\share\\x.txt"},
      {"c:\\name.ext", false, 2, "C:\\", "name", ".ext", "C:\\name.ext"},
      {"\\name.ext", false, -1, "\\", "name", ".ext", "\\name.ext"},
      {"dir\\name", false, -1, "dir\\", "name", "", "dir\\name"},
      {"C:\\a.b\\name", false, 2, "C:\\a.b\\", "name", "", "C:\\a.b\\name"},
      {"a.b.c", false, -1, "", "a.b", ".c", "a.b.c"},
      {"C:\\Mail\\DFile.", false, 2, "C:\\Mail\\", "DFile", ".", "C:\\Mail\\DFile"},
      {"C:\\Mail.old", true, 2, "C:\\Mail.old\\", "", "", "C:\\Mail.old"},
      {"C:\\", true, 2, "C:\\", "", "", "C:\\"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.path);
    FileSpec spec(c.path, c.isDirectory);
    EXPECT_EQ(spec.Drive(), c.drive);
    EXPECT_EQ(spec.GetDirectoryWithSlash(), c.folder);
    EXPECT_EQ(spec.GetName(), c.name);
    EXPECT_EQ(spec.GetExtension(), c.extension);
    EXPECT_EQ(spec.GetFullPath(), c.fullPath);
  }
}

TEST(FileSpec, RefusesWhatNamesNoFile) {
  const std::string longText(261, 'x');
  struct Case {
    std::string path;
    FileSpecError error;
  };
  const Case cases[] = {
      {"", FileSpecError::kEmptyPath},
      {"1:\\x", FileSpecError::kBadDrive},
      {"C:\\a\\\\b\\x", FileSpecError::kEmptyFolderName},
      {"C:\\a\\\\x", FileSpecError::kEmptyFolderName},
      {longText, FileSpecError::kNameTooLong},
      {"C:\\a\\x." + longText, FileSpecError::kExtensionTooLong},
      {"C:\\" + std::string(150, 'a') + "\\" + std::string(150, 'b') + "\\x", FileSpecError::kFolderTooLong},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.path);
    FileSpec spec("C:\\Mail\\old.txt");
    EXPECT_EQ(spec.SetPath(c.path), c.error);
    EXPECT_EQ(FileSpec(c.path).GetFullPath(), "") << "half a path would name another file";
  }
  EXPECT_EQ(FileSpec().SetPath("", true), FileSpecError::kEmptyPath) << "no folder is not the root";
  EXPECT_EQ(FileSpec().SetParts('C', longText, "", "", true), FileSpecError::kFolderNameTooLong);
}

TEST(FileSpec, ReplacesOnlyThePartsThatATextHolds) {
  FileSpec spec("C:\\Mail\\INDEX.DAT");
  spec.SetPath(".BAK");
  EXPECT_EQ(spec.GetFullPath(), "C:\\Mail\\INDEX.BAK");
  spec.SetPath("12345678");
  EXPECT_EQ(spec.GetFullPath(), "C:\\Mail\\12345678.BAK");
  spec.SetPath("C:\\Other", true);
  EXPECT_EQ(spec.GetFullPath(), "C:\\Other\\12345678.BAK");
  spec.ParsePath("D:\\DFile", true);
  EXPECT_EQ(spec.GetFullPath(), "D:\\DFile");
}

TEST(FileSpec, GoesDownIntoFolders) {
  for (const char* folder : {"Sub", "\\Sub", "Sub\\"}) {
    SCOPED_TRACE(folder);
    FileSpec spec("C:\\Mail\\x.txt");
    EXPECT_EQ(spec.AppendDirectory(folder), FileSpecError::kNone);
    EXPECT_EQ(spec.GetFullPath(), "C:\\Mail\\Sub\\x.txt");
  }
  FileSpec empty;
  empty.AppendDirectory("C:\\Mail");
  EXPECT_EQ(empty.GetDirectory(), "C:\\Mail");
}

TEST(FileSpec, FindsItsFile) {
  TemporaryHome home;
  FileSpec spec(home.Write("Mail\\a.txt", "12345"));
  EXPECT_TRUE(spec.Exists());
  uint32_t size = 0;
  uint16_t date = 0;
  EXPECT_TRUE(spec.GetFileInfo(nullptr, &size, &date));
  EXPECT_EQ(size, 5u);
  EXPECT_GT(date >> 9, 40) << "years since 1980";
  spec.SetPath("b");
  EXPECT_FALSE(spec.Exists());
  EXPECT_FALSE(spec.GetFileInfo(nullptr, &size, nullptr));
}

}  // namespace
}  // namespace lark
