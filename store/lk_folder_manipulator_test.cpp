/*
 * Delivers downloaded messages into a temporary set of mail folders and checks what is left there:
 * index records, stored files, work files and dead mail. Download names and writes a work file,
 * which DeliverDownloadedMessage then converts, files in the inbox or keeps. The tests of killed
 * and failing deliveries repeat one delivery on fresh folders, disturbing it one step later each
 * time, until a run gets through undisturbed.
 */
#include "store/lk_folder_manipulator.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "store/kill_test_support.h"
#include "store/mail_folders_test_support.h"

namespace lark {
namespace {

using Names = std::vector<std::string>;

struct Store : MailFolders {
  // The manipulator keeps a pointer to `account`, so a test that changes its fields later changes
  // what the next delivery sees.
  Store() { manipulator.SetAccount(account); }

  // As a session downloads it.
  void Download(Pop3Message& message, std::string_view text) {
    // A failed assertion leaves only this helper; the calling test goes on.
    ASSERT_TRUE(manipulator.MakeUniqueQimName(message));
    home.Write(message.file.GetFullPath(), text);
  }

  // `status` and `engine` stand before `manipulator` because its initializer uses them.
  SilentStatus status;
  StandInEngine engine;
  LkFolderManipulator manipulator{status, engine.Engine()};
};

class Delivery : public testing::Test, protected Store {};

TEST_F(Delivery, FilesAMessageInTheInbox) {
  Pop3Message message;
  message.uid = "uid";
  // Differs from the 5 characters of the text, which shows that the conversion is told the
  // server's size and not that of the work file.
  message.serverSize = 7;
  Download(message, "Hello");
  EXPECT_EQ(manipulator.DeliverDownloadedMessage(message), DeliveryResult::kDelivered);
  EXPECT_EQ(ListedMessages("InBox"), Names{"Hello"});
  EXPECT_FALSE(message.urgentMailFiled);

  const auto records = Records("InBox");
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0].GetState(), 1);
  EXPECT_EQ(records[0].GetFileName(), Files("InBox\\*.EML").at(0));

  ASSERT_EQ(engine.conversions.size(), 1u);
  const ConversionParams& params = engine.conversions[0];
  EXPECT_EQ(params.workFolder + "\\", home.Path("BckgWork\\"));
  EXPECT_EQ(params.supportFolder, account.installFolder);
  EXPECT_EQ(params.accountText, "SHOW822.SCF");
  EXPECT_EQ(params.uniqueId, "uid");
  EXPECT_EQ(params.messageSize, 7u);
  EXPECT_EQ(params.defaultCharset, 2);
}

TEST_F(Delivery, KeepsIdentifiersWhileTheServerHasMoreOfTheMessage) {
  struct Case {
    uint16_t options;
    bool headersOnly;
    std::string_view uid;
  };
  // A whole message with no options loses its identifier. One of which only the headers came keeps
  // it, as does a whole one under the option flag.
  for (const Case& c : {Case{0, false, ""}, Case{0, true, "uid"}, Case{0x80, false, "uid"}}) {
    // Empties the index, so that record 0 below is the one of this case.
    SetRecords("InBox", {});
    account.optionFlags = c.options;
    Pop3Message message;
    message.uid = "uid";
    message.headersOnly = c.headersOnly;
    Download(message, "urgent");
    EXPECT_EQ(manipulator.DeliverDownloadedMessage(message), DeliveryResult::kDelivered);
    EXPECT_EQ(Records("InBox").at(0).GetUid(), c.uid);
    EXPECT_TRUE(message.urgentMailFiled);
  }
}

TEST_F(Delivery, KeepsTheRawMessageWhenItCannotBeFiled) {
  struct Case {
    const char* text;
    const char* missing;  // file or folder
    DeliveryResult result;
    size_t inbox, work, deadMail;  // files left
  };
  // In turn: a fault of the message itself moves it to the dead mail; a result that isn't its
  // fault leaves the work file; without the dead mail folder the move fails and the work file
  // stays; without the index the record can't be entered, and the stored file is deleted again.
  const Case cases[] = {
      {"bad", nullptr, DeliveryResult::kKeptAsText, 0, 0, 1},
      {"short", nullptr, DeliveryResult::kNotStored, 0, 1, 0},
      {"bad", "DeadMail", DeliveryResult::kNotKept, 0, 1, 0},
      {"good", "InBox\\DFile", DeliveryResult::kNotIndexed, 0, 1, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.text) + (c.missing ? c.missing : ""));
    // Fresh folders for each case, since the last ones may lack a folder or the index.
    Store store;
    if (c.missing) MoveFile(store.home.Path(c.missing), store.home.Path("gone"));
    Pop3Message message;
    store.Download(message, c.text);
    EXPECT_EQ(store.manipulator.DeliverDownloadedMessage(message), c.result);
    EXPECT_EQ(store.Files("InBox\\*.EML").size(), c.inbox);
    EXPECT_EQ(store.Files("BckgWork\\*.QIM").size(), c.work);
    EXPECT_EQ(FindFiles(store.home.Path("DeadMail\\*.TXT")).value_or(std::vector<FileInfo>()).size(),
              c.deadMail);
    // A move to the dead mail also changes `message.file`, so it can be read in every case.
    EXPECT_EQ(store.home.Read(message.file.GetFullPath()), c.text) << "the message still names its text";
  }
}

TEST_F(Delivery, LeavesAMessageOnTheServerWhileTheInboxTakesNoFiles) {
  struct Case {
    int32_t error;
    DeliveryResult result;
  };
  for (const Case& c :
       {Case{kMacDiskFull, DeliveryResult::kDiskFull}, Case{kMacWriteRefused, DeliveryResult::kNotStored}}) {
    ConversionEngine failingEngine = {[&](const ConversionParams& params) {
                                        // Leaves a partly written stored file, which the delivery
                                        // must delete when the conversion fails.
                                        home.Write(params.desktopMessagePath, "half");
                                        return c.error;
                                      },
                                      nullptr};
    LkFolderManipulator store(status, failingEngine);
    store.SetAccount(account);
    Pop3Message message;
    Download(message, "Hello");
    EXPECT_EQ(store.DeliverDownloadedMessage(message), c.result);
    EXPECT_EQ(Files("InBox\\*"), Names{"DFile"});
    EXPECT_EQ(Files("DeadMail\\*"), Names{});
  }
}

TEST_F(Delivery, KeepsOneCopyOfWhatComesAgain) {
  const std::string text = "Subject: bad\r\n\r\nHello\r\n.\r\n";
  // The first 20 of the text's 26 characters, so the first round deletes this file as an earlier
  // copy. The other file is longer than the text and doesn't begin it, so it stays throughout.
  home.Write("BckgWork\\half.QIM", text.substr(0, 20));
  home.Write("BckgWork\\other.QIM", "Subject: another\r\n\r\nHello\r\n.\r\n");
  Pop3Message message;
  // The first two rounds can't keep the message, and the second deletes the work file of the
  // first: two files remain each time. The third moves its file to the dead mail, and the fourth
  // replaces that copy with its own.
  for (const bool canBeKept : {false, false, true, true}) {
    SCOPED_TRACE(canBeKept);
    account.deadMailFolder = home.Path(canBeKept ? "DeadMail\\" : "absent\\");
    Download(message, text);
    manipulator.DeliverDownloadedMessage(message);
    EXPECT_EQ(home.Read(message.file.GetFullPath()), text);
    EXPECT_EQ(Files("BckgWork\\*").size(), canBeKept ? 1u : 2u) << "the other one may be the last copy";
    EXPECT_EQ(Files("DeadMail\\*").size(), canBeKept ? 1u : 0u);
  }
}

TEST_F(Delivery, TheWholeMessageTakesThePlaceOfItsBeginning) {
  account.optionFlags = 0x180;
  DirectoryRecord partial = MakeRecord("1.EML", "B");
  partial.Set(DirectoryRecord::kPartial);
  partial.Set(DirectoryRecord::kFetchWhole);
  SetRecords("InBox", {MakeRecord("0.EML", "A"), partial});
  home.Write("InBox\\1.EML", "beginning");
  // Must come before the delivery: it fills the table in which the delivery looks up the positions
  // of partial records by identifier.
  manipulator.ReconcileInboxUids(false);

  Pop3Message message;
  message.uid = "B";
  Download(message, "beginning and end");
  EXPECT_EQ(manipulator.DeliverDownloadedMessage(message), DeliveryResult::kDelivered);
  // Still two, as the new record replaces the partial one instead of being added. No file was
  // written for 0.EML, so only one message is listed.
  EXPECT_EQ(Records("InBox").size(), 2u);
  EXPECT_EQ(ListedMessages("InBox"), Names{"beginning and end"});
  EXPECT_FALSE(FileExists(home.Path("InBox\\1.EML")));
}

TEST(DeliveryThatIsKilled, LosesNoMessage) {
  bool isKilled = true;
  int step = 0;
  for (; isKilled; step++) {
    SCOPED_TRACE(step);
    Store store;
    store.account.optionFlags = 0x180;
    DirectoryRecord partial = MakeRecord("1.EML", "B");
    partial.Set(DirectoryRecord::kFetchWhole);
    store.SetRecords("InBox", {partial});
    store.home.Write("InBox\\1.EML", std::string(partial.Bytes()) + "beginning");
    store.manipulator.ReconcileInboxUids(false);
    Pop3Message message;
    message.uid = "B";
    store.Download(message, "whole");

    isKilled = KillBeforeChange(step, [&] { store.manipulator.DeliverDownloadedMessage(message); });
    const Names listed = store.ListedMessages("InBox");
    ASSERT_EQ(listed.size(), 1u);
    // The beginning alone is enough only while the work file is still there to be delivered again.
    const bool isStillToCome = FileExists(message.file.GetFullPath());
    EXPECT_TRUE(listed[0] == "whole" || (isStillToCome && listed[0] == "beginning"));
  }
  // Guards against a loop that ends early because the delivery was hardly ever killed.
  EXPECT_GT(step, 5);
}

// With the real conversion: whatever fails on the disk, good mail is never taken for one that can't be
// converted, and comes whole the next time.
TEST(DeliveryThatFails, NeverMakesGoodMailDeadMail) {
  bool isInterrupted = true;
  int step = 0;
  for (; isInterrupted; step++) {
    SCOPED_TRACE(step);
    const MailFolders folders;
    folders.home.Write("BckgWork\\1.QIM", "Subject: x\r\n\r\nHello\r\n.\r\n");
    // Builds everything anew from the work file's fixed name, so a second run depends on nothing
    // but what the first left on the disk.
    const auto deliver = [&] {
      SilentStatus status;
      LkFolderManipulator manipulator(status);
      manipulator.SetAccount(folders.account);
      Pop3Message message;
      message.file = FileSpec(folders.home.Path("BckgWork\\1.QIM"));
      manipulator.DeliverDownloadedMessage(message);
    };
    isInterrupted = Interrupt(step, EIO, deliver);
    // A disk error has to count as a file failure, which leaves the work file for the next check.
    EXPECT_EQ(folders.Files("DeadMail\\*"), Names{});
    if (folders.ListedMessages("InBox").empty()) RunApart(deliver);
    EXPECT_EQ(folders.ListedMessages("InBox").size(), 1u);
    // One file for the one record: a failed attempt leaves no stored file that the index doesn't
    // name.
    EXPECT_EQ(folders.Files("InBox\\*.EML").size(), 1u);
  }
  EXPECT_GT(step, 10);
}

// A disk refuses a flush once and then has nothing left to write. Mail that came before may be lost with it.
TEST(DeliveryThatFails, IsRememberedUntilTheServerMayDelete) {
  bool isInterrupted = true;
  int refusals = 0;
  for (int step = 0; isInterrupted; step++) {
    SCOPED_TRACE(step);
    Store store;
    store.account.optionFlags = LkBackgndData::kTrackIdentifiers;
    DirectoryRecord partial = MakeRecord("1.EML", "B");
    partial.Set(DirectoryRecord::kPartial);
    store.SetRecords("InBox", {partial});
    store.manipulator.ReconcileInboxUids(false);
    Pop3Message first, second;
    store.Download(first, "first");
    // Its identifier matches no partial record, so its index entry isn't flushed yet and depends
    // on the later FlushInbox.
    ASSERT_EQ(store.manipulator.DeliverDownloadedMessage(first), DeliveryResult::kDelivered);
    second.uid = "B";
    store.Download(second, "second");

    isInterrupted = Interrupt(step, EIO, [&] {
      const DeliveryResult result = store.manipulator.DeliverDownloadedMessage(second);
      const bool isListed = store.ListedMessages("InBox") == Names{"second", "first"};
      // Only a record that is listed although entering it failed marks the inbox as damaged. Other
      // outcomes don't matter here.
      if (result != DeliveryResult::kNotIndexed || !isListed) return;
      // The name of the file written tells the checks below what FlushInbox answered. It must fail
      // here even if the disk now accepts a flush.
      store.home.Write(store.manipulator.FlushInbox() ? "forgotten" : "remembered", "");
    });
    EXPECT_FALSE(FileExists(store.home.Path("forgotten")));
    refusals += FileExists(store.home.Path("remembered"));
  }
  // At least one step must have hit the refused flush, or the loop would have shown nothing.
  EXPECT_GT(refusals, 0);
}

TEST_F(Delivery, WithoutAnAccountThereIsNoMail) {
  LkFolderManipulator idle(status, engine.Engine());
  Pop3Message message;
  SmtpMessage outgoing;
  // Even with purging asked for, this returns before it touches an inbox.
  idle.ReconcileInboxUids(true);
  EXPECT_FALSE(idle.MakeUniqueQimName(message));
  EXPECT_EQ(idle.DeliverDownloadedMessage(message), DeliveryResult::kNotStored);
  EXPECT_FALSE(idle.MessageFileExists());
  EXPECT_EQ(idle.BeginOutboxScan(outgoing), OutgoingResult::kNothingLeft);
}

}  // namespace
}  // namespace lark
