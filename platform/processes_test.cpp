/*
 * Tests the start of programs and the loading of libraries with real files in a temporary home: a
 * shell script plays the native program, and a copy of a system library plays the installed one.
 */
#include "platform/processes.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(Processes, StartTheNativeProgramOfAWindowsNameWithItsArgumentsAsTheyAre) {
  TemporaryHome home;
  const std::string folder = HostPath(home.MakeFolder("Lark"));
  // Opening a pipe to read waits for the writer, so the test needs no other sign that the script
  // has run.
  ASSERT_EQ(mkfifo((folder + "answer").c_str(), 0600), 0);
  std::ofstream(folder + "larkdesk") << "#!/bin/sh\nprintf '%s|' \"$PWD/\" \"$@\" > answer\n";
  ASSERT_EQ(chmod((folder + "larkdesk").c_str(), 0700), 0);

  ASSERT_TRUE(StartProcess(home.Path("Lark\\LARKDESK.EXE"), {"a b", "$HOME;`id`"}, home.Path("Lark")));
  std::string answer;
  std::getline(std::ifstream(folder + "answer"), answer);  // opens when the program has opened its end
  // The blank, the dollar sign and the backquotes come through unchanged, which shows that no
  // shell has read the arguments on the way.
  EXPECT_EQ(answer, folder + "|a b|$HOME;`id`|");

  EXPECT_FALSE(StartProcess(home.Path("Lark\\LARKMARQUEE.EXE")));
  EXPECT_FALSE(StartProcess("no-such-program-anywhere"));
  EXPECT_FALSE(StartProcess(home.Path("Lark\\LARKDESK.EXE"), {}, home.Path("Gone")));
}

TEST(Processes, LoadLibrariesOnlyFromTheFoldersOfTheProduct) {
  EXPECT_FALSE(LoadedLibrary::Load("NOTTHERE.DLL"));
  EXPECT_FALSE(LoadedLibrary::Load("M.DLL")) << "the system has libm.so, but this program's folder hasn't";
  EXPECT_FALSE(LoadedLibrary::Load("..\\..\\usr\\lib\\M.DLL"));

  TemporaryHome home;
  Dl_info systemLibrary;
  // Finds the file of a library that is surely loadable here, by the address of one of its
  // functions.
  ASSERT_TRUE(dladdr(reinterpret_cast<void*>(&cbrtl), &systemLibrary));
  std::filesystem::copy(systemLibrary.dli_fname, HostPath(home.Path("libinstalled.so")));
  EXPECT_FALSE(LoadedLibrary::Load("INSTALLED.DLL"));
  EXPECT_TRUE(LoadedLibrary::Load("INSTALLED.DLL", home.Path()));
}

}  // namespace
}  // namespace lark
