/*
 * Runs an LkInterface against a fake relay and index files written on the spot, and compares the
 * outcomes and texts with what is expected. A typical test logs a user in at relay_, writes
 * indexes below that user's folder and calls Refresh, which checks the outcome itself and hands
 * the list back as plain strings. The order of calls matters where changes are tested:
 * IndexFilesChanged takes what it has found as known, so asking again at once answers false.
 */
#include "ticker/lk_interface.h"

#include "convert/full_disk_test_support.h"
#include "ticker/ticker_test_support.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

class LkInterfaceTest : public TickerTest {
 protected:
  // The texts of the list after a refresh.
  std::vector<std::string> Refresh(RefreshOutcome expected, const DisplaySettings& display = {}) {
    LtViewList list;
    EXPECT_EQ(link_.RefreshItems(list, display), expected);
    std::vector<std::string> texts;
    for (const LtViewItem& item : list) {
      texts.push_back(item.kind == ItemKind::kSeparator ? "|" : item.text);
    }
    return texts;
  }

  using Texts = std::vector<std::string>;

  bool isGivenUp_ = false;
  // The link waits with this function. It cuts a wait to a millisecond at most, so retries cost
  // little time, and its false makes the link give up. The flag is read at each call, so a test
  // can set it halfway.
  LkInterface link_{[this](milliseconds time) {
    std::this_thread::sleep_for(std::min(time, milliseconds(1)));
    return !isGivenUp_;
  }};
};

TEST_F(LkInterfaceTest, SaysWhyThereIsNoMail) {
  EXPECT_EQ(Refresh(RefreshOutcome::kNobody), Texts{"Larkspire is servicing no one... "});
  relay_.answer_ = 4;
  EXPECT_EQ(Refresh(RefreshOutcome::kError), Texts{"Error: Larkspire Relaymate has a problem... "});
}

TEST_F(LkInterfaceTest, ARelayThatDiesOverAQuestionIsAbsent) {
  relay_.answer_ = 0;  // as when there is no answer
  relay_.isDying_ = true;
  // Returns when the relay's window is gone, so the relay dies between the question and the next
  // look at it. The fixture's link_ would wait a millisecond at most.
  LkInterface link([](milliseconds) {
    while (FindWindow(kRelayWindow, kRelayWindow)) std::this_thread::sleep_for(milliseconds(1));
    return true;
  });
  EXPECT_EQ(link.QueryRelayState(), RelayState::kAbsent);
}

TEST_F(LkInterfaceTest, TakesOnlyAPlainFolderNameForAUser) {
  // Lies where the first name would lead, so a name taken as a path would bring this subject into
  // the list.
  WriteIndex("..\\elsewhere\\LKMail\\Inbox", Index({{"secret"}}));
  for (const char* name : {"..\\elsewhere", "..", ".", "a/b"}) {
    SCOPED_TRACE(name);
    relay_.LogIn(name);
    EXPECT_EQ(Refresh(RefreshOutcome::kUserUnknown), Texts{"Error: can't get user data from Larkspire."});
  }
  relay_.LogIn("ann");
  EXPECT_EQ(Refresh(RefreshOutcome::kScanned), Texts{});
}

TEST(LkInterface, FindsTheUserOnceTheDiskHasRoomAgain) {
  const TemporaryHome home;
  std::optional<LkInterface> link;
  {
    const FullDisk fullDisk(0);
    link.emplace([](milliseconds) { return true; });
    EXPECT_EQ(link->GetLoggedUser(), "");
  }
  FakeRelay relay;
  relay.LogIn("ann");
  EXPECT_EQ(link->GetLoggedUser(), "ann");
}

TEST_F(LkInterfaceTest, ReadsTheFoldersThatTheUserChose) {
  relay_.LogIn("ann");
  const std::string mail = "ann\\LKMail\\";
  WriteIndex(mail + "Inbox", Index({{"1"}, {"2"}}));
  WriteIndex(mail + "Receipts", Index({{"3", "Lee|Ann", 0}}));
  WriteIndex(mail + "SubAccounts\\A\\Inbox", Index({{"4"}}));
  WriteIndex(mail + "SubAccounts\\A\\Receipts", Index({{"5"}}));
  WriteIndex(mail + "ServerFolders\\S\\Inbox", Index({{"6"}}));
  WriteIndex(mail + "ServerFolders\\S\\Receipts", Index({{"never"}}));
  WriteIndex(mail + "Outbox", Index({{"never"}}));
  struct Case {
    DisplaySettings display;
    std::string subjects;
  };
  // The digits are the subjects in the order of the list. Without receipts 3 and 5 drop out,
  // without sub-accounts 4 and 5, without shared mailboxes 6.
  const Case cases[] = {
      {{}, "123456"},
      {{.returnReceipts = false}, "1246"},
      {{.subAccounts = false}, "1236"},
      {{.sharedMailBoxes = false}, "12345"},
  };
  for (const Case& c : cases) {
    Texts expected{"|"};
    for (const char subject : c.subjects) expected.push_back(std::string("Ann Lee: ") + subject + "   ");
    EXPECT_EQ(Refresh(RefreshOutcome::kScanned, c.display), expected);
  }
}

TEST_F(LkInterfaceTest, ReadsDamagedIndexes) {
  relay_.LogIn("ann");
  std::string index = Index({{"free"}, {"marked"}, {"caf\x8E", "b|c|a"}, {"long"}, {"cut"}});
  // The mails count from 1, for the first kSize bytes of the file come before them: record(1) is
  // "free", record(4) is "long".
  const auto record = [&](size_t number) { return index.data() + number * DirectoryRecord::kSize; };
  record(1)[2] = 0;                      // a free slot
  record(2)[0] = record(2)[1] = '\xFF';  // shown all the same
  record(3)[232] = 3;                    // more of the subject
  std::copy_n(" \xA5!", 3, record(3) + 233);
  // Both lengths claim 255 bytes, but the subject has room for 27 and the name for 31, and the
  // expected line shows just these.
  record(4)[4] = record(4)[72] = '\xFF';  // lengths beyond their fields
  std::fill_n(record(4) + 5, 27, 's');
  std::fill_n(record(4) + 73, 31, 'n');
  // One byte short, the last record isn't whole any more, and its mail stays out of the list.
  index.resize(index.size() - 1);
  WriteIndex("ann\\LKMail\\Inbox", index);
  EXPECT_EQ(Refresh(RefreshOutcome::kScanned),
            (Texts{"|", "Ann Lee: marked   ", "c|a b: caf\xE9 \x95!   ",
                   std::string(31, 'n') + ": " + std::string(27, 's') + "   "}));
}

TEST_F(LkInterfaceTest, NoticesNewAndWrittenIndexFiles) {
  relay_.LogIn("ann");
  Refresh(RefreshOutcome::kScanned);
  EXPECT_FALSE(link_.IndexFilesChanged({}));
  WriteIndex("ann\\LKMail\\Inbox", Index({}));
  EXPECT_TRUE(link_.IndexFilesChanged({})) << "the inbox is new";
  EXPECT_FALSE(link_.IndexFilesChanged({}));
  // Sets the two writes apart by less than a second, which a comparison of whole seconds could
  // miss.
  std::this_thread::sleep_for(milliseconds(20));
  WriteIndex("ann\\LKMail\\Inbox", Index({}));
  EXPECT_TRUE(link_.IndexFilesChanged({})) << "again within a second";
  const std::string path = IndexPath("ann\\LKMail\\Inbox");
  SetFileTimes(path, 0, GetFileInfo(path)->lastWrite + 1);
  EXPECT_TRUE(link_.IndexFilesChanged({}));
  DeleteFile(path);
  EXPECT_FALSE(link_.IndexFilesChanged({}));
}

TEST_F(LkInterfaceTest, NoticesAnotherUser) {
  relay_.LogIn("ann");
  Refresh(RefreshOutcome::kScanned);
  EXPECT_FALSE(link_.HasUserChanged());
  relay_.LogIn("bob");
  EXPECT_TRUE(link_.HasUserChanged());
  relay_.LogIn("");
  EXPECT_TRUE(link_.HasUserChanged());
  relay_.answer_ = 4;
  EXPECT_FALSE(link_.HasUserChanged()) << "the relay has trouble, the user is the same";
}

TEST_F(LkInterfaceTest, WaitsForAnIndexThatSomebodyHolds) {
  relay_.LogIn("ann");
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Lunch?"}}));
  File holder;
  ASSERT_EQ(holder.Open(IndexPath("ann\\LKMail\\Inbox"), FileAccess::kReadWrite, FileShare::kNone,
                        FileCreate::kOpenExisting),
            FileError::kNone);
  // The future's destructor waits for the thread, and release is destroyed before holder, so the
  // thread can't reach a File that is gone.
  auto release = std::async(std::launch::async, [&] {
    std::this_thread::sleep_for(milliseconds(100));
    holder.Close();
  });
  EXPECT_EQ(Refresh(RefreshOutcome::kScanned), (Texts{"|", "Ann Lee: Lunch?   "}));
}

TEST_F(LkInterfaceTest, AnIndexThatStaysHeldCountsAsChangedTheNextTime) {
  relay_.LogIn("ann");
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Lunch?"}}));
  Refresh(RefreshOutcome::kScanned);
  // The refresh alone didn't settle this. Asking does, so from here on the index counts as known.
  EXPECT_TRUE(link_.IndexFilesChanged({}));
  {
    File holder;
    holder.Open(IndexPath("ann\\LKMail\\Inbox"), FileAccess::kReadWrite, FileShare::kNone,
                FileCreate::kOpenExisting);
    isGivenUp_ = true;
    EXPECT_EQ(Refresh(RefreshOutcome::kScanned), Texts{});
  }
  // Nothing was written meanwhile: the answer comes from the refresh that couldn't read the index.
  EXPECT_TRUE(link_.IndexFilesChanged({}));
}

}  // namespace
}  // namespace lark
