#include "prefs/account_desc.h"

#include <gtest/gtest.h>

#include "foundation/mac_date.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class AccountDescTest : public testing::Test {
 protected:
  AccountDescTest() {
    prefs_.mainAccount.person.firstName = "Ann";
    prefs_.mainAccount.person.lastName = "Lee";
    prefs_.mainAccount.checkWithAll = false;
    prefs_.mainAccount.subMailboxes.resize(2);
    Folder(0).id = "F1";
    Folder(0).subscribed = true;
    Folder(0).checkWithAll = true;
    Folder(1).id = "..\\x";
    Folder(1).subscribed = true;
    prefs_.otherAccounts.resize(2);
    prefs_.otherAccounts[0].id = 3;
    prefs_.otherAccounts[1].id = 12;
    for (AccountRecord& account : prefs_.otherAccounts) account.checkWithAll = false;
    account_.baseFolder = account_.workParentFolder =
        DirectorySpec::DirectorySpecChild({}, home_.Path("ann\\LKMAIL"), false);
    home_.MakeFolder("ann\\LKMAIL");
  }

  SubMailboxRecord& Folder(size_t index) { return prefs_.mainAccount.subMailboxes[index]; }
  void Load() { account_.LoadFromPrefs(prefs_, system_); }

  TemporaryHome home_;
  FakeClock clock_{1'700'000'000'000};
  AccountsPrefs prefs_;
  RelaySystemPrefs system_;
  AccountDesc account_;
};

TEST_F(AccountDescTest, DescribesAccountsAndTheirFolders) {
  prefs_.mainAccount.popPort = static_cast<int16_t>(40000);
  Load();
  EXPECT_EQ(account_.accountName, "Ann Lee");
  EXPECT_EQ(account_.popPort, 40000);
  EXPECT_EQ(account_.folderName, "inbox");
  ASSERT_EQ(account_.SubMailboxCount(), 1) << "an identifier that leaves the folder is skipped";
  EXPECT_EQ(account_.SubMailbox(0)->InboxPath().Path(),
            home_.Path("ann\\LKMAIL\\ServerFolders\\F1\\Inbox\\"));
  EXPECT_TRUE(account_.SubMailbox(0)->serverFolder);
  ASSERT_EQ(account_.SubAccountCount(), 2);
  EXPECT_FALSE(account_.SubAccount(1)->serverFolder);
  EXPECT_TRUE(FolderExists(home_.Path("ann\\LKMAIL\\SubAccounts\\12\\Outbox")));
  EXPECT_FALSE(DoesPathExist(home_.Path("ann\\LKMAIL\\x")));
}

TEST_F(AccountDescTest, LoadingAgainKeepsRequestsAndDropsWhatIsGone) {
  Load();
  MailboxDesc* folder = account_.SubMailbox(0);
  folder->checkPending = true;
  account_.SubAccount(1)->sendPending = true;
  prefs_.otherAccounts.erase(prefs_.otherAccounts.begin());
  Load();
  EXPECT_EQ(account_.SubMailbox(0), folder);
  EXPECT_TRUE(account_.IsCheckPending());
  ASSERT_EQ(account_.SubAccountCount(), 1);
  EXPECT_EQ(account_.SubAccount(0)->key, "12");
  EXPECT_TRUE(account_.SubAccount(0)->IsSendPending());

  Folder(0).subscribed = false;
  Load();
  EXPECT_EQ(account_.SubMailboxCount(), 0);
  EXPECT_TRUE(FolderExists(home_.Path("ann\\LKMAIL\\ServerFolders\\F1")));
}

TEST_F(AccountDescTest, SelectionPicksChecksAndSends) {
  // In the order: main check, main send, account 3 check, account 3 send, server folder.
  const struct {
    SelectionList list;
    const char* pending;
  } cases[] = {
      {{"0/"}, "11001"},
      {{"0/inbox"}, "10000"},
      {{"0/outbox"}, "01000"},
      {{"3/"}, "00110"},
      {{"public/F1"}, "00001"},
      {{"Public/F1"}, "00000"},
      {{"public/"}, "00000"},
      {{"0"}, "00000"},
      {{}, "00001"},
      {{"3/inbox", "0/outbox"}, "01100"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.list.empty() ? "everything" : c.list[0]);
    Load();
    account_.ClearPendingChecks(true);
    account_.SelectFromList(c.list);
    const AccountDesc& third = *account_.SubAccount(0);
    std::string pending;
    for (bool flag : {account_.checkPending, account_.sendPending, third.checkPending, third.sendPending,
                      account_.SubMailbox(0)->checkPending}) {
      pending += flag ? '1' : '0';
    }
    EXPECT_EQ(pending, c.pending);
  }
}

TEST_F(AccountDescTest, AFinishedCheckSetsTheNext) {
  const uint32_t now = GetMacEpochTime();
  const struct {
    const char* what;
    uint32_t due;
    uint32_t interval;
    uint32_t next;
  } cases[] = {
      {"20 seconds early", now + 20, 900, now + 920},
      {"a minute early", now + 60, 900, now + 60},
      {"long after", now - 2000, 900, now + 900},
      {"never due before", 0, 900, now + 900},
      {"no automatic check", now, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    account_.checkPending = true;
    account_.nextCheckTime = c.due;
    account_.checkInterval = c.interval;
    account_.MarkChecked(true);
    EXPECT_EQ(account_.nextCheckTime, c.next);
    EXPECT_EQ(account_.lastCheckTime, now);
    EXPECT_FALSE(account_.IsCheckPending());
  }
}

TEST_F(AccountDescTest, AccountsFallDueByTheirIntervals) {
  prefs_.otherAccounts[0].checkMinutes = -1;
  prefs_.otherAccounts[1].checkMinutes = 5;
  Load();
  const uint32_t now = GetMacEpochTime();
  EXPECT_EQ(account_.checkInterval, 900u);
  EXPECT_EQ(account_.SubAccount(0)->checkInterval, 0u) << "a damaged interval must not check without end";
  EXPECT_EQ(account_.NextCheckTime(), now) << "the first check is due at once";
  account_.MarkDueByTime();
  EXPECT_TRUE(account_.IsCheckPending() && account_.IsSendPending());
  EXPECT_FALSE(account_.SubAccount(0)->IsCheckPending());

  account_.MarkChecked(true);
  account_.SubAccount(1)->MarkChecked(true);
  EXPECT_EQ(account_.NextCheckTime(), now + 300);
  clock_.Advance(300'000);
  account_.MarkDueByTime();
  EXPECT_FALSE(account_.IsCheckPending());
  EXPECT_TRUE(account_.SubAccount(1)->IsCheckPending());

  clock_.Advance(-86'400'000);
  account_.MarkDueByTime();
  EXPECT_EQ(account_.NextCheckTime(), GetMacEpochTime() + 300) << "the clock was set back";

  clock_.Advance(3'600'000);
  account_.MarkDueByTime();
  EXPECT_FALSE(account_.IsCheckPending()) << "the machine has slept, and its network isn't back";
  clock_.Advance(30'000);
  account_.MarkDueByTime();
  EXPECT_TRUE(account_.IsCheckPending());
  clock_.Advance(100'000);
  account_.MarkDueByTime();
  account_.MarkChecked(true);
  EXPECT_EQ(account_.nextCheckTime, GetMacEpochTime() + 800) << "a long check is no sleep";

  system_.workOnline = false;
  Load();
  EXPECT_EQ(account_.checkInterval, 0u);
}

}  // namespace
}  // namespace lark
