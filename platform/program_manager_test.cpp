/*
 * Sends command texts to the program manager in a temporary home and checks what they leave
 * behind: the list of groups and the item files in Data\applications. An item's file carries two
 * numbers, its group's and its own within the group, so larkgroups-2-1.desktop shows where an item
 * went. The chosen group carries over from one command to the next, so their order matters.
 */
#include "platform/program_manager.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/files.h"
#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class ProgramManagerTest : public testing::Test {
 protected:
  // True tells no more than that there is a program manager: ignored commands give it too, so
  // effects need checks of their own.
  static void Execute(std::initializer_list<std::string_view> commands) {
    for (const std::string_view command : commands) EXPECT_TRUE(ExecuteProgmanCommand(command));
  }

  // The lines of an item's file that begin with this key; empty without the item.
  std::string Value(const std::string& file, const std::string& key) const {
    // The line break in front lets the first line match like the others; a missing file leaves a
    // text without any key.
    const std::string text = "\n" + ReadWholeFile(home_.Path("Data\\applications\\" + file)).value_or("");
    std::string values;
    // Joins the values of all matching lines, so a second Exec line smuggled in by a name would
    // show.
    for (size_t at = text.find("\n" + key + "="); at != text.npos; at = text.find("\n" + key + "=", at + 1)) {
      const size_t start = at + key.size() + 2;
      values += text.substr(start, text.find('\n', start) - start);
    }
    return values;
  }

  TemporaryHome home_;
};

TEST_F(ProgramManagerTest, AddsItemsToTheGroupThatWasChosenLast) {
  // The first item comes before any group and must take no number. "a" finds A, "missing" leaves A
  // chosen, and creating "b" chooses the B that is there.
  Execute({"[AddItem(/bin/ls,too early,,,,,)]", "[CreateGroup(A)]", "[CreateGroup(B,C:\\B.GRP)]",
           "[AddItem(/bin/ls,in B,,,,,)]", "[ShowGroup(a,1)]", "[ShowGroup(missing,1)]",
           "[AddItem(/bin/ls,in A,,,,,)]", "[CreateGroup(b)]", "[AddItem(/bin/ls,also in B,,,,,)]"});
  EXPECT_EQ(RequestProgmanGroups(), "A\nB\n");
  EXPECT_EQ(Value("larkgroups-1-1.desktop", "Name"), "in A");
  EXPECT_EQ(Value("larkgroups-2-1.desktop", "Name"), "in B");
  EXPECT_EQ(Value("larkgroups-2-2.desktop", "Name"), "also in B");

  Execute({"[DeleteGroup(B)]", "[AddItem(/bin/ls,too late,,,,,)]", "[CreateGroup(C)]"});
  EXPECT_EQ(RequestProgmanGroups(), "A\nC\n");
  EXPECT_EQ(Value("larkgroups-2-1.desktop", "Name"), "");
}

TEST_F(ProgramManagerTest, PutsTheNextItemInThePlaceOfAReplacedOne) {
  // Place 1 is free, yet the new item must go to 2, which was replaced. Adding 3 again changes the
  // item of that name where it stands.
  Execute({"[CreateGroup(A)]", "[AddItem(/bin/ls,1,,,,,)]", "[AddItem(/bin/ls,2,,,,,)]",
           "[AddItem(/bin/ls,3,,,,,)]", "[DeleteItem(1)]", "[ReplaceItem(2)]", "[AddItem(/bin/ls,new,,,,,)]",
           "[AddItem(/bin/cat,3,,,,,)]"});
  EXPECT_EQ(Value("larkgroups-1-1.desktop", "Name"), "");
  EXPECT_EQ(Value("larkgroups-1-2.desktop", "Name"), "new");
  EXPECT_EQ(Value("larkgroups-1-3.desktop", "Exec"), "\"/bin/cat\"");
}

TEST_F(ProgramManagerTest, StartsTheProgramThatTheCommandLineNames) {
  const std::string program = home_.Write("My Programs\\larkdraft", "");
  ASSERT_EQ(chmod(HostPath(program).c_str(), 0700), 0);
  const std::string named = home_.Path("My Programs\\LARKDRAFT.EXE");
  const std::string found = "\"" + HostPath(program) + "\"";
  struct Case {
    std::string commandLine;
    std::string exec;
  };
  // The folder's name has a blank, so an unquoted path must be told from its arguments. Quotes may
  // also enclose both together. A program that isn't there keeps its path, in the host's form. In
  // the last case, quoting makes c\d into c\\d, and the doubling then gives four backslashes.
  const Case cases[] = {
      {named, found},
      {named + " /new  x", found + " \"/new\" \"x\""},
      {'"' + named + '"', found},
      {'"' + named + "\" /file:\"a, b\" 5\"", found + " \"/file:a, b\" \"5\""},
      {'"' + named + " 1,2\"", found + " \"1,2\""},
      {"\"C:\\not there\\yet\"", "\"/not there/yet\""},
      {"/not/there -x", "\"/not/there\" \"-x\""},
      // A value of a desktop entry doubles every backslash.
      {"/bin/ls `a` $b c\\d %f", "\"/bin/ls\" \"\\\\`a\\\\`\" \"\\\\$b\" \"c\\\\\\\\d\" \"%%f\""},
  };
  Execute({"[CreateGroup(A)]"});
  for (const Case& c : cases) {
    Execute({"[AddItem(" + c.commandLine + ",name,,,,,)]"});
    EXPECT_EQ(Value("larkgroups-1-1.desktop", "Exec"), c.exec) << c.commandLine;
  }
}

TEST_F(ProgramManagerTest, ShowsTheProgramsOwnPictureWhereNoOtherIsGiven) {
  struct Case {
    std::string icon;
    std::string shown;
  };
  const Case cases[] = {{",", "cat"},
                        {"C:\\bin\\CAT.EXE,2", "cat"},
                        {"mail-read,0", "mail-read"},
                        {"C:\\usr\\cat.png,0", "/usr/cat.png"}};
  Execute({"[CreateGroup(A)]"});
  for (const Case& c : cases) {
    Execute({"[AddItem(/bin/cat -n,name," + c.icon + ",,,)]"});
    EXPECT_EQ(Value("larkgroups-1-1.desktop", "Icon"), c.shown) << c.icon;
  }
}

TEST_F(ProgramManagerTest, TakesNamesAsData) {
  const std::string names[] = {"..\\..\\x", "../../x",   "a)][DeleteGroup(A", "a\nExec=/bin/false",
                               "\\nExec=x", " 5\" disk", "\"a, b\""};
  Execute({"[CreateGroup(A)]"});
  for (const std::string& name : names) {
    SCOPED_TRACE(name);
    Execute({"[AddItem(/bin/ls," + name + ",,,,,)]"});
    EXPECT_EQ(Value("larkgroups-1-1.desktop", "Exec"), "\"/bin/ls\"");
    Execute({"[DeleteItem(" + name + ")]"});
    EXPECT_FALSE(FileExists(home_.Path("Data\\applications\\larkgroups-1-1.desktop")));
    // Creating a group chooses it, so A must be chosen again for the next name.
    Execute({"[CreateGroup(" + name + ")]", "[DeleteGroup(" + name + ")]", "[ShowGroup(A,1)]"});
    EXPECT_EQ(RequestProgmanGroups(), "A\n");
  }
}

TEST_F(ProgramManagerTest, IgnoresWhatItDoesntUnderstand) {
  // A proper AddItem has seven fields; these have eight, two, or seven with an empty name. A
  // deletion that was obeyed would take A from the list.
  Execute({"[CreateGroup(A)]", "[AddItem(/bin/ls,a,b,,,,,)]", "[AddItem(/bin/ls,a)]",
           "[AddItem(/bin/ls,,,,,,)]", "[CreateGroup()]", "[CreateGroup(a,b,c)]", "[DeleteGroup(A,b)]",
           "DeleteGroup(A)", "[DeleteGroup]", "[ReloadGroup(A)]", "[ExitProgman(1)]", "[", ""});
  EXPECT_EQ(RequestProgmanGroups(), "A\n");
  EXPECT_EQ(Value("larkgroups-1-1.desktop", "Name"), "");
}

TEST_F(ProgramManagerTest, NamesNoDamagedGroup) {
  Execute({"[CreateGroup(A)]", "[CreateGroup(B)]"});
  home_.Write("Data\\desktop-directories\\larkgroups-1.directory", "");
  EXPECT_EQ(RequestProgmanGroups(), "B\n");
}

TEST_F(ProgramManagerTest, IsAbsentWithoutAPlaceForMenus) {
  // A file in the folder's place keeps the menus from being stored. The list is then nullopt, not
  // empty.
  home_.Write("Config\\menus", "a file");
  EXPECT_FALSE(ExecuteProgmanCommand("[CreateGroup(A)]"));
  EXPECT_EQ(RequestProgmanGroups(), std::nullopt);
}

}  // namespace
}  // namespace lark
