/*
 * Stores the preferences of test users in a temporary home, loads them into a RelayUser and
 * compares what it then says. The last test writes the file for LkPopUserVerify byte by byte and
 * looks at the texts, at the file's access rights and at what a cut-off file leaves behind.
 */
#include "relay/relay_user.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/paths.h"
#include "prefs/lk_prefs_data.h"
#include "standin/client_user.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

void Load(RelayUser& user) {
  // The preferences are dropped and made anew, so that the loading sees what was saved last.
  LkPrefsData::Destroy();
  LkPrefsData::Create();
  EXPECT_TRUE(user.BuildFolderTable());
}

TEST(RelayUser, TakesTheSettingsOfTheLoggedInUserAlone) {
  const TemporaryHome home;
  ClientUser ann("ann");
  ann.Save();
  ClientUser other("other ann");
  // The same accounts as ann's, so that the user name and the settings below tell the two apart.
  other.accounts = ann.accounts;
  other.system.workOnline = false;
  other.system.flashIcon = false;
  other.system.newMailSound = 3;
  other.system.newMailSoundFile = "C:\\bell.wav";
  other.system.repeatNotification = false;
  const SubMailboxRecord news = {.id = "F1", .name = "news", .subscribed = true, .checkWithAll = true};
  other.accounts.mainAccount.subMailboxes = {news};
  other.sendReceive = {.skipLargeMessages = true, .sizeLimitKilobytes = 5};
  other.Save();
  SetLoggedUserName("other ann");
  RelayUser user;
  Load(user);
  const LkBackgndData& settings = user.Settings();
  EXPECT_TRUE(settings.inboxFolder.ends_with("\\other ann\\LKMAIL\\InBox\\")) << settings.inboxFolder;
  // Sound is there because choice 3 isn't 1, and kWorkOffline because workOnline is false; the
  // flash is missing because flashIcon is off.
  EXPECT_EQ(settings.optionFlags,
            LkBackgndData::kWorkOffline | LkBackgndData::kSoundForNewMail | LkBackgndData::kSendWithCheck);
  EXPECT_EQ(settings.newMailSound, "C:\\bell.wav");
  EXPECT_EQ(settings.notificationRepeat, 0);
  EXPECT_EQ(user.Account()->sizeLimit, 5 * 1024);
  ASSERT_EQ(user.Account()->SubMailboxCount(), 1);
  EXPECT_TRUE(user.Account()->SubMailbox(0)->sizeLimitOn);
  EXPECT_EQ(user.Account()->SubMailbox(0)->sizeLimit, 5 * 1024) << "in a folder of the server as well";
}

TEST(RelayUser, TellsAFurtherAccountNumberedZeroFromTheMainOne) {
  const TemporaryHome home;
  ClientUser ann("ann");
  // Its number is 0, so its key is "0" and not the empty key of the main account.
  ann.accounts.otherAccounts = {AccountRecord()};
  ann.Save();
  SetLoggedUserName("ann");
  RelayUser user;
  Load(user);
  EXPECT_EQ(user.FindAccount(RelayUser::kMainAccount), user.Account());
  EXPECT_EQ(user.FindAccount("0"), user.Account()->SubAccount(0));
}

TEST(RelayUser, KeepsTheRhythmOfItsChecksWhenSettingsChange) {
  const TemporaryHome home;
  ClientUser ann("ann");
  SetLoggedUserName("ann");
  RelayUser user;
  const auto nextAfter = [&](int16_t minutes, bool isPeriodic) {
    ann.accounts.mainAccount.checkMinutes = minutes;
    ann.accounts.mainAccount.periodicCheck = isPeriodic;
    ann.Save();
    Load(user);
    const uint32_t next = user.Account()->nextCheckTime;
    // The distance is compared, as the last check bears the time at which the test runs.
    return next == 0 ? 0 : next - user.Account()->lastCheckTime;
  };
  // Makes the account object that the later loadings keep; its answer isn't needed.
  nextAfter(15, true);
  user.Account()->MarkChecked(true);
  EXPECT_EQ(nextAfter(30, true), 1800u);
  EXPECT_EQ(nextAfter(30, false), 0u) << "none any more";
  EXPECT_EQ(nextAfter(30, false), 0u) << "nor after the next change";
}

TEST(LkPopUserVerify, ReadsFourTextsAndHidesTheFile) {
  const TemporaryHome home;
  using namespace std::string_literals;
  // Before each text stands its length in four bytes, highest first: 3, 2, 15 and 0. The literal
  // is split after \x0F, since the 'a' that follows would count as a further hex digit, and the
  // suffix s keeps the zero bytes.
  const std::string file =
      "\0\0\0\3ann\0\0\0\2pw\0\0\0\x0F"
      "ann@host:1110:n\0\0\0\0"s;
  ZNString name, password, server, entry = "before";
  EXPECT_FALSE(LkPopUserVerify::ReadUserFile(name, password, server, entry)) << "no file";

  home.Write(LkPopUserVerify::GetPath(), file);
  EXPECT_TRUE(LkPopUserVerify::ReadUserFile(name, password, server, entry));
  EXPECT_EQ(name + "," + password + "," + server + "," + entry, "ann,pw,ann@host:1110:n,");
  struct stat info;
  ASSERT_EQ(stat(HostPath(LkPopUserVerify::GetPath()).c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);

  // These 15 bytes hold the first two texts, 7 and 6 bytes with their lengths, and half of the
  // third length.
  home.Write(LkPopUserVerify::GetPath(), file.substr(0, 15));
  name = server = "before";
  EXPECT_FALSE(LkPopUserVerify::ReadUserFile(name, password, server, entry));
  EXPECT_EQ(name + "," + server, "ann,before");
}

}  // namespace
}  // namespace lark
