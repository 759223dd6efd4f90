/*
 * Checks the exports for installation programs at two levels. LarkGroupsTest puts a handler in the
 * program manager's place and compares the command texts, including those that must not be sent.
 * StartMenuTest loads the library by name as an installer does, works in a temporary home, and has
 * a Python script read the resulting menu by the desktop's rules. The last case runs a second
 * process beside this one to see that neither loses the other's groups.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>

#include "platform/paths.h"
#include "platform/peer_process_test_support.h"
#include "platform/processes.h"
#include "platform/program_manager.h"
#include "progman/larkgroups.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Listens in the program manager's place.
class LarkGroupsTest : public testing::Test {
 protected:
  // The handler keeps a pointer to this fixture, which is why the destructor has to take it out
  // again. Its answer decides whether a call gives 1 or 0.
  LarkGroupsTest() {
    SetProgramManagerHandler([this](std::string_view command) {
      sent_ = command;
      return isThere_;
    });
  }
  ~LarkGroupsTest() override { SetProgramManagerHandler({}); }

  std::string sent_;
  bool isThere_ = true;
};

TEST_F(LarkGroupsTest, SendsEachCommandAsTheProgramManagerKnowsIt) {
  struct Case {
    std::function<int()> call;
    const char* command;
  };
  // The calls are wrapped in lambdas so that they run one at a time in the loop, where sent_ still
  // holds the command of the call just made.
  const Case cases[] = {
      {[] { return pmCreateGroup("Tools (x86)", nullptr); }, "[CreateGroup(Tools (x86))]"},
      {[] { return pmCreateGroup("Tools", ""); }, "[CreateGroup(Tools)]"},
      {[] { return pmCreateGroup("Tools", "C:\\G\\TOOLS.GRP"); }, "[CreateGroup(Tools,C:\\G\\TOOLS.GRP)]"},
      {[] { return pmShowGroup("name", 3); }, "[ShowGroup(name,3)]"},
      {[] { return pmDeleteGroup("name"); }, "[DeleteGroup(name)]"},
      {[] { return pmReload("name"); }, "[ReloadGroup(name)]"},
      {[] { return pmAddItem("cmd", "name", "", 2, "dir"); }, "[AddItem(cmd,name,,,,,dir)]"},
      {[] { return pmAddItem("cmd", "name", "icon", 2, "dir"); }, "[AddItem(cmd,name,icon,2,,,dir)]"},
      {[] { return pmAddItem("cmd", "name", nullptr, 2, nullptr); }, "[AddItem(cmd,name,,,,,)]"},
      {[] { return pmDeleteItem("name"); }, "[DeleteItem(name)]"},
      {[] { return pmReplaceItem("name"); }, "[ReplaceItem(name)]"},
      {[] { return pmExit(5); }, "[ExitProgman(1)]"},
      {[] { return pmExit(0); }, "[ExitProgman(0)]"},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(c.call(), 1) << c.command;
    EXPECT_EQ(sent_, c.command);
  }
  isThere_ = false;
  EXPECT_EQ(pmDeleteGroup("name"), 0);
}

TEST_F(LarkGroupsTest, SendsNothingThatWouldMeanSomethingElse) {
  // The frame "[DeleteGroup()]" has 15 characters, which leaves 240 for the name. One more makes
  // 256 and is refused.
  const std::string longest(255 - std::string("[DeleteGroup()]").size(), 'n');
  EXPECT_EQ(pmDeleteGroup(longest.c_str()), 1);
  // Forgets the one command that was sent, so that the check at the end covers all the refused
  // ones.
  sent_.clear();
  EXPECT_EQ(pmDeleteGroup((longest + "n").c_str()), 0);
  for (const char* name :
       {static_cast<const char*>(nullptr), "", "x)][DeleteGroup(y", "x)  ]", "two\nlines"}) {
    SCOPED_TRACE(name ? name : "null");
    EXPECT_EQ(pmCreateGroup(name, "C:\\G\\TOOLS.GRP"), 0);
    EXPECT_EQ(pmShowGroup(name, 1), 0);
    EXPECT_EQ(pmDeleteItem(name), 0);
    EXPECT_EQ(pmAddItem(name, "name", nullptr, 0, nullptr), 0);
    EXPECT_EQ(pmAddItem("cmd", name, nullptr, 0, nullptr), 0);
  }
  EXPECT_EQ(sent_, "");
}

// An installation program: it finds the library's exports by their names.
class Installer {
 public:
  Installer() : library_(LoadedLibrary::Load("LARKGROUPS.DLL")) {}

  // The function type is made from the types of the arguments as passed, with no conversion to
  // those of the export. They must match its declaration exactly.
  template <typename... Arguments>
  void Call(const char* name, Arguments... arguments) const {
    using Export = int (*)(Arguments...);
    EXPECT_EQ(reinterpret_cast<Export>(library_->Find(name))(arguments...), 1) << name;
  }

  void AddItem(const char* commandLine, const char* name, const char* icon = nullptr,
               const char* workingFolder = nullptr) const {
    // A plain 0 would be passed as an int, while the export takes a uint32_t.
    Call("pmAddItem", commandLine, name, icon, uint32_t{0}, workingFolder);
  }

  std::string Groups() const {
    const auto getGroups = reinterpret_cast<decltype(&pmGetGroups)>(library_->Find("pmGetGroups"));
    // A null answer becomes "none", to tell a missing program manager from one without groups,
    // which gives "". The text is copied into the result before free() runs.
    const std::unique_ptr<char, void (*)(void*)> groups(getGroups(), std::free);
    return groups ? groups.get() : "none";
  }

 private:
  std::unique_ptr<LoadedLibrary> library_;
};

class StartMenuTest : public testing::Test {
 protected:
  StartMenuTest() {
    home_.Write("Config\\menus\\applications.menu",
                "<Menu><Name>Applications</Name><DefaultMergeDirs/></Menu>");
    home_.Write("reader.py", R"(
import xdg.Menu
def show(menu, path):
    for entry in menu.getEntries():
        if isinstance(entry, xdg.Menu.Menu):
            show(entry, path + entry.getName() + ": ")
        else:
            item = entry.DesktopEntry
            print(path + item.getName(), item.getExec(), item.getPath(), item.getIcon(), sep=" | ")
show(xdg.Menu.parse("applications.menu"), "")
)");
  }

  // The user's application menu, as a program sees it that only knows the desktop's own rules.
  std::string ReadMenu() const {
    const std::string folder = HostPath(home_.Path());
    // The search paths point to a folder named none, which keeps the machine's own menus and
    // programs out of the result. The locale makes Python print UTF-8, and 2>&1 brings its error
    // messages into the text, where a failed comparison shows them.
    const std::string command =
        "cd '" + folder + "' && XDG_CONFIG_HOME=$PWD/Config XDG_CONFIG_DIRS=$PWD/none " +
        "XDG_DATA_HOME=$PWD/Data XDG_DATA_DIRS=$PWD/none LC_ALL=C.UTF-8 " + "/usr/bin/python3 reader.py 2>&1";
    const std::unique_ptr<FILE, int (*)(FILE*)> reader(popen(command.c_str(), "r"), pclose);
    std::string text;
    // An int can tell EOF from a byte 0xFF, which a char could not.
    for (int c; (c = fgetc(reader.get())) != EOF;) text += static_cast<char>(c);
    return text;
  }

  TemporaryHome home_;
};

TEST_F(StartMenuTest, HoldsTheGroupThatAnInstallerMakes) {
  const Installer installer;
  installer.Call("pmCreateGroup", "Larkspire \xA9", "");
  installer.AddItem("/bin/sh -c \"echo 100%\"", "Read mail", "/usr/share/pixmaps/lark.png", "C:\\usr");
  installer.AddItem("/bin/ls", "Draw; forms");
  EXPECT_EQ(installer.Groups(), "Larkspire \xA9\n");
  EXPECT_EQ(ReadMenu(),
            "Larkspire ©: Draw; forms | \"/bin/ls\" |  | ls\n"
            "Larkspire ©: Read mail | \"/bin/sh\" \"-c\" \"echo 100%%\" | /usr | "
            "/usr/share/pixmaps/lark.png\n");

  installer.Call("pmDeleteItem", "Draw; forms");
  EXPECT_EQ(ReadMenu().find("Draw"), std::string::npos);
  installer.Call("pmDeleteGroup", "Larkspire \xA9");
  EXPECT_EQ(ReadMenu(), "");
  EXPECT_EQ(installer.Groups(), "");
}

constexpr int kManyGroups = 20;

void InstallMany(const std::string& who) {
  const Installer installer;
  for (int i = 0; i < kManyGroups; ++i) {
    installer.Call("pmCreateGroup", (who + std::to_string(i)).c_str(), "");
    installer.AddItem("/bin/ls", who.c_str());
  }
}

// Not a test of its own: the prefix keeps it out of normal runs, and the case below starts it by
// name in a second process.
TEST(OtherInstaller, DISABLED_Installs) { InstallMany("other"); }

TEST_F(StartMenuTest, KeepsWhatTwoInstallersAddAtTheSameTime) {
  PeerProcess other("OtherInstaller.DISABLED_Installs");
  InstallMany("this");
  // The menu may only be read once the other process has made its last group.
  EXPECT_TRUE(other.WaitForEnd());
  const std::string menu = ReadMenu();
  for (int i = 0; i < kManyGroups; ++i) {
    for (const std::string who : {"this", "other"}) {
      // The ": " after the number keeps "this1" from being found in "this11".
      EXPECT_NE(menu.find(who + std::to_string(i) + ": " + who + " | "), std::string::npos) << who << i;
    }
  }
}

}  // namespace
}  // namespace lark
