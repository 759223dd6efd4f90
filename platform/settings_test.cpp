/*
 * Tests settings in a temporary home, both by the values that come back and by the exact text of
 * the files. Files written by hand stand for users and their editors. Two tests use a second
 * thread, to let writers compete and to write while the folder is locked.
 */
#include "platform/settings.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <future>
#include <thread>

#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(Settings, ReadsWhatAUserWrote) {
  TemporaryHome home;
  // The indented semicolon still makes a comment, so the later sDate counts. sTime stands in
  // another section, and its line has no end.
  home.Write("Windows\\WIN.INI",
             "; formats\r\n[intl]\r\n ;sDate=x\r\n sDate = . \r\niTime=1\r\ns1159=\" "
             "AM\"\r\nempty=\r\n\r\n[other]\r\nsTime=-");
  EXPECT_EQ(GetProfileString("INTL", "SDATE", "/"), ".");
  EXPECT_EQ(GetProfileString("intl", "s1159", ""), " AM");
  EXPECT_EQ(GetProfileString("intl", "sTime", ":"), ":");
  EXPECT_EQ(GetProfileString("other", "sTime", ":"), "-");
  EXPECT_EQ(GetProfileInt("intl", "iTime", 0), 1);
  EXPECT_EQ(GetProfileInt("intl", "empty", 7), 7);
  EXPECT_EQ(GetPrivateProfileInt("intl", "iTime", 5, "ABSENT.INI"), 5);
}

// Editors write UTF-8, the programs Windows-1252.
TEST(Settings, ReadsEachLineWhoeverWroteIt) {
  TemporaryHome home;
  // The first two lines are UTF-8, the third is Windows-1252. Callers get Windows-1252 for both,
  // with the euro sign as 0x80.
  const std::string file = home.Write("a.ini", "[Büro]\nprice=5 €\nplace=K\xF6ln\n");
  EXPECT_EQ(GetPrivateProfileString("B\xFCro", "price", "", file), "5 \x80");
  EXPECT_EQ(GetPrivateProfileString("B\xFCro", "place", "", file), "K\xF6ln");
}

// Some editors put a mark in front of UTF-8.
TEST(Settings, KnowsTheFirstLineBehindAMark) {
  TemporaryHome home;
  const std::string file = home.Write("a.ini", "\xEF\xBB\xBF[one]\nkey=old\n");
  EXPECT_EQ(GetPrivateProfileString("one", "key", "", file), "old");
  EXPECT_TRUE(WritePrivateProfileString("one", "key", "new", file));
  EXPECT_EQ(home.Read("a.ini"), "\xEF\xBB\xBF[one]\nkey=new\n");
}

TEST(Settings, ChangesOneLineAndKeepsTheOthers) {
  TemporaryHome home;
  // The last line has no end, so adding to [two] must first complete it.
  const std::string file = home.Write("a.ini", "; mine\n[one]\nkey=old\n\n[two]\nkey = 2");
  EXPECT_TRUE(WritePrivateProfileString("ONE", "Key", "new", file));
  EXPECT_TRUE(WritePrivateProfileString("one", "more", " x ", file));
  // Nothing is written for an equal value: "key = 2" keeps its blanks in the text expected below.
  EXPECT_TRUE(WritePrivateProfileString("two", "key", "2", file)) << "it stands there already";
  EXPECT_TRUE(WritePrivateProfileString("two", "more", "", file));
  EXPECT_TRUE(WritePrivateProfileString("three", "key", "3", file));
  EXPECT_EQ(home.Read("a.ini"),
            "; mine\n[one]\nKey=new\nmore=\" x \"\n\n[two]\nkey = 2\nmore=\n[three]\nkey=3\n");
  EXPECT_EQ(GetPrivateProfileString("one", "more", "", file), " x ");
}

TEST(Settings, ReadsBackWhatHasQuotes) {
  TemporaryHome home;
  // Covers a lone quote, which is written as it is, and texts that need a further pair of quotes
  // because they begin and end with quotes or blanks.
  for (const char* text : {"\"", "\"a\"", "\"a\" \"b\"", "\"\"a\" b\"", " \"a\" ", " a\"b", "a \"b\""}) {
    EXPECT_TRUE(WritePrivateProfileString("one", "key", text, "a.ini"));
    EXPECT_EQ(GetPrivateProfileString("one", "key", "", "a.ini"), text);
  }
}

TEST(Settings, RefusesTextsThatWouldBecomeOtherSettings) {
  TemporaryHome home;
  // Written as it is, this value would open a section b with a setting of its own.
  EXPECT_FALSE(WritePrivateProfileString("a", "key", "x\n[b]\nkey=y", "t.ini"));
  EXPECT_FALSE(WritePrivateProfileString("a]", "key", "x", "t.ini"));
  EXPECT_FALSE(WritePrivateProfileString("a", "k=ey", "x", "t.ini"));
  EXPECT_FALSE(WritePrivateProfileString("a", ";key", "x", "t.ini"));
}

TEST(Settings, LosesNoChangeWhenSeveralWriteAtOnce) {
  TemporaryHome home;
  // Every write replaces the whole file, so one based on an outdated reading would drop a key of
  // the other thread. Each key lost takes 1 from the sum of 40.
  auto writeTwenty = [](char writer) {
    for (int i = 0; i < 20; i++) {
      WritePrivateProfileString("s", writer + std::to_string(i), "1", "busy.ini");
    }
  };
  std::thread other(writeTwenty, 'a');
  writeTwenty('b');
  other.join();
  int sum = 0;
  for (int i = 0; i < 20; i++) {
    sum += GetPrivateProfileInt("s", "a" + std::to_string(i), 0, "busy.ini") +
           GetPrivateProfileInt("s", "b" + std::to_string(i), 0, "busy.ini");
  }
  EXPECT_EQ(sum, 40);
}

// Whoever may read a folder can lock it, for as long as he likes.
TEST(Settings, AreWrittenWhileAnotherUserHoldsTheirFolder) {
  TemporaryHome home;
  // flock belongs to the open file, not to the process, so this lock stands in the way of the
  // writing thread as another user's would.
  const int folder = open(HostPath(GetWindowsDirectory()).c_str(), O_RDONLY | O_DIRECTORY);
  ASSERT_EQ(flock(folder, LOCK_EX), 0);
  auto written =
      std::async(std::launch::async, [] { return WritePrivateProfileString("one", "key", "new", "A.INI"); });
  EXPECT_EQ(written.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  // Releases the lock before get, so a writer that did wait for it can finish and the test fails
  // instead of hanging.
  close(folder);
  EXPECT_TRUE(written.get());
}

TEST(Settings, KeepsTheRootsOfTheRegistryApart) {
  TemporaryHome home;
  const char* key = "Software\\Zenoby\\Larkspire";
  EXPECT_TRUE(WriteRegistryText(RegistryRoot::kCurrentUser, key, "InstallPath", "C:\\lark\\"));
  // The largest 32-bit number, which must not turn negative or be cut on its way through the text.
  EXPECT_TRUE(WriteRegistryNumber(RegistryRoot::kCurrentUser, key, "Runs", 0xFFFFFFFF));
  EXPECT_EQ(ReadRegistryText(RegistryRoot::kCurrentUser, key, "installpath"), "C:\\lark\\");
  EXPECT_EQ(ReadRegistryNumber(RegistryRoot::kCurrentUser, key, "Runs"), 0xFFFFFFFF);
  // The value is there, but its text isn't a number.
  EXPECT_EQ(ReadRegistryNumber(RegistryRoot::kCurrentUser, key, "InstallPath"), std::nullopt);
  EXPECT_EQ(ReadRegistryText(RegistryRoot::kUsers, key, "InstallPath"), std::nullopt);
}

}  // namespace
}  // namespace lark
