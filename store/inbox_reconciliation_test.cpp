/*
 * Checks how the inbox index, the server's listing and the two request files are brought in line.
 * The fixture sets up five records that take different paths through the reconciliation, and a
 * test varies the options, the listing or the state of the disk before running it. Results are
 * read from the files: a short summary of the records, the bytes of the request files, and whether
 * the one message file still exists.
 */
#include "store/inbox_reconciliation.h"

#include <gtest/gtest.h>

#include <cerrno>

#include "mailproto/identifier_files.h"
#include "store/kill_test_support.h"
#include "store/mail_folders_test_support.h"

namespace lark {
namespace {

// What a request file holds for these identifiers.
std::string Requests(std::string_view uids) {
  std::string bytes;
  // Works for identifiers of one character: each character of the argument becomes an entry. The
  // length is given because the prefix contains zero bytes.
  for (char uid : uids) bytes += std::string("\0\0\0\0\0\1", 6) + uid;
  return bytes;
}

class InboxReconciliationTest : public testing::Test, protected MailFolders {
 protected:
  InboxReconciliationTest() {
    // The line with the dot ends the listing; without it the listing counts as incomplete. The
    // server has "A" and "B", so the record with "Z" is the vanished one, and only that one gets a
    // message file.
    home.Write("BckgWork\\UIDLIST.DAT", "1 A\r\n2 B\r\n.\r\n");
    DirectoryRecord toDelete = MakeRecord("0.EML", "A");
    toDelete.SetState(DirectoryRecord::kDeleteFromServer);
    DirectoryRecord toFetch = MakeRecord("3.EML", "B");
    toFetch.Set(DirectoryRecord::kPartial);
    toFetch.Set(DirectoryRecord::kFetchWhole);
    DirectoryRecord free = MakeRecord("4.EML", "A");
    free.SetState(DirectoryRecord::kFree);
    records_ = {toDelete, MakeRecord("1.EML", "B"), MakeRecord("2.EML", "Z"), toFetch, free};
    SetRecords("InBox", records_);
    home.Write("InBox\\2.EML", "");
    account.optionFlags = LkBackgndData::kLeaveOnServer;
  }

  // States and identifiers, such as "1A 0- ".
  std::string Summary() const {
    std::string summary;
    for (const DirectoryRecord& record : Records("InBox")) {
      const std::string uid(record.GetUid());
      summary += std::to_string(record.GetState()) + (uid.empty() ? "-" : uid) + ' ';
    }
    return summary;
  }
  std::string RequestFile(const char* name) const {
    // A missing file gives the same as an empty one.
    return ReadWholeFile(account.workFolder + name).value_or("");
  }

  std::vector<DirectoryRecord> records_;
};

TEST_F(InboxReconciliationTest, TurnsWhatTheUserWantsIntoRequests) {
  // The record to fetch is the fourth, at 316 * 4 = 1264. "B" also belongs to a complete message,
  // which isn't answered.
  EXPECT_EQ(ReconcileInbox(account, false), (PartialRecords{{"B", 1264}}));
  EXPECT_EQ(RequestFile("TODELETE.DAT"), Requests("A"));
  EXPECT_EQ(RequestFile("DOWNLOAD.DAT"), Requests("B"));
  EXPECT_EQ(Summary(), "0- 1B 1- 1B 0A ");
  EXPECT_EQ(home.Read("InBox\\DFile")[248], 1);
  EXPECT_TRUE(FileExists(home.Path("InBox\\2.EML")));

  ReconcileInbox(account, false);
  EXPECT_EQ(RequestFile("TODELETE.DAT"), Requests("A"));
  EXPECT_EQ(RequestFile("DOWNLOAD.DAT"), Requests("B")) << "listed already";
}

TEST_F(InboxReconciliationTest, DeletesOnlyWhatHasGoneFromAServerFolder) {
  struct Case {
    const char* what;
    bool purgeVanished;
    const char* listing;
    uint16_t options;
    const char* summary;
    bool isKept;
  };
  // A listing that is cut off proves nothing, so "Z" keeps its identifier. When nothing stays on
  // the server, complete messages lose theirs whatever their state, but none counts as vanished.
  const Case cases[] = {
      {"account", false, "1 A\r\n2 B\r\n.\r\n", 0x80, "0- 1B 1- 1B 0A ", true},
      {"server folder", true, "1 A\r\n2 B\r\n.\r\n", 0x80, "0- 1B 0- 1B 0A ", false},
      {"listing cut off", true, "1 A\r\n2 B\r\n", 0x80, "0- 1B 1Z 1B 0A ", true},
      {"nothing stays on the server", true, "1 A\r\n2 B\r\n.\r\n", 0, "255- 1- 1- 1B 0- ", true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    SetRecords("InBox", records_);
    home.Write("InBox\\2.EML", "");
    home.Write("BckgWork\\UIDLIST.DAT", c.listing);
    account.optionFlags = c.options;
    ReconcileInbox(account, c.purgeVanished);
    EXPECT_EQ(Summary(), c.summary);
    EXPECT_EQ(FileExists(home.Path("InBox\\2.EML")), c.isKept);
  }
  // The last case has taken the identifier from this message. That alone must not make it look
  // vanished.
  ReconcileInbox(account, true);
  EXPECT_TRUE(FileExists(home.Path("InBox\\2.EML"))) << "nor at the next check";
}

TEST_F(InboxReconciliationTest, DeletesFromTheServerWhatNeedsNotStayThere) {
  account.optionFlags = 0;  // partial messages stay all the same
  home.Write("BckgWork\\TODELETE.DAT", Requests("Q") + "cut");
  ReconcileInbox(account, false);
  // "Q" was there before, and the incomplete entry behind it is dropped. "A" comes twice, from the
  // first record and the free one, because only what the file held at the start is compared. The
  // partial message adds nothing.
  EXPECT_EQ(RequestFile("TODELETE.DAT"), Requests("QABZA"));
  EXPECT_EQ(Summary(), "255- 1- 1- 1B 0- ");
}

TEST_F(InboxReconciliationTest, DeletesNothingFromTheServerThatTheDiskMayHaveLost) {
  account.optionFlags = 0;
  const std::string before = Summary();
  // Fails the flush of the index, which comes before the requests are saved. The run must end
  // there, with neither requests nor changed records.
  const auto flushesInbox = [](const PendingCall& call) {
    return call.Is({SYS_fsync}) && call.Path().ends_with("/DFile");
  };
  EXPECT_TRUE(InterruptAt(flushesInbox, EIO, [&] { ReconcileInbox(account, false); }));
  EXPECT_EQ(RequestFile("TODELETE.DAT"), "");
  EXPECT_EQ(Summary(), before);
}

TEST_F(InboxReconciliationTest, AsksOnceForTheDeletionOfAMessage) {
  SetRecords("InBox", {records_[0]});
  ReconcileInbox(account, false);
  DeleteFile(account.workFolder + "TODELETE.DAT");  // done; another message may be called "A" now
  // With this setting even a free record would ask for a deletion if it still had its identifier,
  // so the first run must have cleared it.
  account.optionFlags = 0;
  ReconcileInbox(account, false);
  EXPECT_EQ(RequestFile("TODELETE.DAT"), "");
}

TEST_F(InboxReconciliationTest, ChangesNoRecordWhenTheRequestsCannotBeWritten) {
  const std::string before = home.Read("InBox\\DFile");
  // A folder in the file's place makes saving the requests fail, and that comes before any record
  // is changed.
  home.MakeFolder("BckgWork\\TODELETE.DAT");
  EXPECT_FALSE(ReconcileInbox(account, true));
  EXPECT_EQ(home.Read("InBox\\DFile"), before);
}

TEST_F(InboxReconciliationTest, KnowsLongIdentifiersAsTheSessionsDo) {
  LkPopMsgIDStore listing(home.Write("BckgWork\\UIDLIST.DAT", "1 " + std::string(100, 'u') + "\r\n.\r\n"));
  ASSERT_TRUE(listing.Load());
  // Taken from the loaded listing, not from the text above, so the record holds the identifier in
  // the form the sessions use. If the two forms differed, the message would pass for vanished and
  // lose its file.
  const ZNString uid = listing.Entries()[0].id;
  SetRecords("InBox", {MakeRecord("2.EML", uid)});
  ReconcileInbox(account, true);
  EXPECT_EQ(Records("InBox")[0].GetUid(), uid);
  EXPECT_TRUE(FileExists(home.Path("InBox\\2.EML")));
}

}  // namespace
}  // namespace lark
