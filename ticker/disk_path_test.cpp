/*
 * Checks the path functions on plain text first, then the creating and opening functions on real
 * files. The disk tests share a fixture whose TemporaryHome is new for each test, so names such as
 * "file" can be used again without one test seeing another's entries.
 */
#include "ticker/disk_path.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "testing/temporary_home.h"

namespace lark::disk {
namespace {

TEST(DiskPath, TakesNamesApart) {
  struct Case {
    const char* path;
    const char* leaf;
    const char* stem;
    const char* extension;
  };
  // The last case has 34 digits before ".txt". The cut to 30 characters removes the full stop too,
  // so the extension is empty and the leaf equals the stem.
  const Case cases[] = {
      {"C:\\a\\report.txt", "report.txt", "report", ".txt"},
      {"C:\\a\\b.c.txt", "b.c.txt", "b.c", ".txt"},
      {"C:\\a.b\\noext", "noext", "noext", ""},
      {"plain", "plain", "plain", ""},
      {"C:\\0123456789012345678901234567890123.txt", "012345678901234567890123456789",
       "012345678901234567890123456789", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.path);
    EXPECT_EQ(LeafName(MakePath(c.path), false), c.leaf);
    EXPECT_EQ(LeafName(MakePath(c.path), true), c.stem);
    EXPECT_EQ(Extension(MakePath(c.path)), c.extension);
  }
  // Two backslashes stand at the end and just one is dropped.
  EXPECT_EQ(PathText(MakePath("C:\\a\\\\")), "C:\\a\\");
}

TEST(DiskPath, FindsItsNeighboursAndItsFolder) {
  EXPECT_EQ(MakePath("C:\\a\\b").Sibling("c").Text(), "C:\\a\\c");
  // The Path constructor keeps the backslash at the end, unlike MakePath, so this covers the
  // removal within ReplaceLeaf.
  EXPECT_EQ(Path("C:\\a\\b\\").Sibling(std::nullopt).Text(), "C:\\a");
  EXPECT_EQ(MakePath("C:\\a").Sibling(std::nullopt).Text(), "C:");
  try {
    // "C:" has no backslash, so there is nothing to cut at, and the exception carries the path as
    // its text.
    MakePath("C:").Sibling(std::nullopt);
    FAIL() << "a drive lies in no folder";
  } catch (const bad_path& error) {
    EXPECT_STREQ(error.what(), "C:");
  }
}

TEST(DiskPath, RandomNamesKeepTheBeginningAndTheExtension) {
  // Puts '#' for every digit, so that random names can be compared. The leaves given to it must
  // have no digits of their own.
  const auto form = [](const char* leaf) {
    std::string name = RandomName(leaf);
    std::ranges::replace_if(
        name, [](char c) { return c >= '0' && c <= '9'; }, '#');
    return name;
  };
  EXPECT_EQ(form("report.txt"), "report############.txt");
  EXPECT_EQ(form("a.txt.b"), "a.txt############.b");
  // Only the first 12 characters stay, and without a full stop nothing follows the digits.
  EXPECT_EQ(form("a name without an end"), "a name witho############");
  EXPECT_NE(RandomName("a"), RandomName("a"));
}

class DiskCreationTest : public testing::Test {
 protected:
  // Makes a full path below the temporary home, as the functions under test don't know that
  // folder.
  Path At(const char* path) const { return MakePath(home_.Path(path)); }

  TemporaryHome home_;
};

TEST_F(DiskCreationTest, LeavesWhatIsThereAlone) {
  home_.Write("file", "old");
  home_.MakeFolder("folder");
  struct Case {
    const char* name;
    Path (*create)(const Path&, ClashPolicy);
    ClashPolicy policy;
    // kOther is a new entry under another name: the answer is neither empty nor the wanted path.
    enum { kEmpty, kSame, kClash, kOther } result;
  };
  // The rows share one "file" and one "folder", so no row may change these two. Entries made by
  // kRename rows have random names and don't disturb later rows.
  const Case cases[] = {
      {"file", CreateNewFile, ClashPolicy::kSkip, Case::kEmpty},
      {"file", CreateNewFile, ClashPolicy::kFail, Case::kClash},
      {"file", CreateNewFile, ClashPolicy::kReuse, Case::kSame},
      {"file", CreateNewFile, ClashPolicy::kRename, Case::kOther},
      {"folder", CreateNewFile, ClashPolicy::kSkip, Case::kEmpty},
      {"folder", CreateNewFile, ClashPolicy::kReuse, Case::kClash},
      {"folder", CreateNewFile, ClashPolicy::kRename, Case::kOther},
      {"folder", CreateNewDirectory, ClashPolicy::kSkip, Case::kEmpty},
      {"folder", CreateNewDirectory, ClashPolicy::kFail, Case::kClash},
      {"folder", CreateNewDirectory, ClashPolicy::kReuse, Case::kSame},
      {"folder", CreateNewDirectory, ClashPolicy::kRename, Case::kOther},
      {"file", CreateNewDirectory, ClashPolicy::kReuse, Case::kClash},
      {"file", CreateNewDirectory, ClashPolicy::kRename, Case::kClash},
  };
  for (const Case& c : cases) {
    // The distance from the start of the array is the row number, counted from 0; it needs `c` to
    // be a reference into the array.
    SCOPED_TRACE(std::string(c.name) + ", case " + std::to_string(&c - cases));
    if (c.result == Case::kClash) {
      EXPECT_THROW(c.create(At(c.name), c.policy), name_clash);
      continue;
    }
    const Path made = c.create(At(c.name), c.policy);
    // Two comparisons tell three results apart: kEmpty gives true and false, kSame false and true,
    // kOther false twice.
    EXPECT_EQ(made == Path(), c.result == Case::kEmpty);
    EXPECT_EQ(made == At(c.name), c.result == Case::kSame);
    if (c.result != Case::kOther) continue;
    EXPECT_TRUE(made.Exists(c.create == CreateNewFile ? EntryKind::kFile : EntryKind::kDirectory));
  }
  // The old contents show that no row emptied or replaced the file.
  EXPECT_EQ(home_.Read("file"), "old");
}

TEST_F(DiskCreationTest, MakesTheFoldersAboveFirst) {
  const Path deep = At("a\\b\\c");
  // Neither "a" nor "a\b" exists yet. kFail concerns the last name only, so missing folders are
  // made and the answer is the wanted path.
  EXPECT_EQ(CreateNewFile(deep, ClashPolicy::kFail), deep);
  EXPECT_TRUE(deep.Exists(EntryKind::kFile));
  EXPECT_FALSE(deep.Exists(EntryKind::kDirectory));
  // "c" is a file by now, and making it as the parent folder is what throws.
  EXPECT_THROW(CreateNewFile(At("a\\b\\c\\d"), ClashPolicy::kFail), name_clash) << "a file is no folder";
}

TEST_F(DiskCreationTest, OpensFilesAsTheCLibraryDoes) {
  EXPECT_FALSE(OpenFile(At("file"), "rb").IsOpen());
  // The file object ends with each call, so each mode starts from a fresh opening. Exactly 3 bytes
  // are written, which every text must have.
  const auto write = [&](const char* mode, const char* text) {
    File file = OpenFile(At("file"), mode);
    EXPECT_EQ(file.Write(text, 3), FileError::kNone) << mode;
  };
  write("wb", "one");
  write("ab", "two");
  // The contents go from "one" to "onetwo", and "r+b" then overwrites the first three bytes
  // without cutting the rest.
  write("r+b", "ONE");
  EXPECT_EQ(home_.Read("file"), "ONEtwo");
  // "w" empties the file first; otherwise "newtwo" would be left.
  write("w", "new");
  EXPECT_EQ(home_.Read("file"), "new");
}

}  // namespace
}  // namespace lark::disk
