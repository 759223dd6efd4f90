/*
 * Plays the client and the SMTP session against real files in a temporary home, and compares what
 * the outbox leaves there: messages, lists, locks, refusals, notes and indexes. A test puts
 * messages into the folders, then runs a session by SendAll, or step by step where it must break
 * off in the middle. Where a disk error or a kill matters, the session runs in a child process,
 * and a predicate in the parent picks the system call that is struck. What the child changes in
 * its own memory is lost, so the parent goes by the files and by the calls it watches.
 * FinishInterrupted stands for the start of the next run.
 */
#include "store/lk_backgrnd_outbox.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "foundation/mac_date.h"
#include "platform/files.h"
#include "store/kill_test_support.h"
#include "store/mail_folders_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkMailMessageSemaphore, LocksAMessageByAFileBesideIt) {
  TemporaryHome home;
  LkMailMessageSemaphore lock;
  EXPECT_TRUE(lock.Acquire(home.Path("1.ADR")));
  EXPECT_EQ(home.Read("1.SEM"), "");
  // A path without an extension leads to the same lock file, 1.SEM. It is made with kCreateNew, so
  // a second object can't take it.
  EXPECT_FALSE(LkMailMessageSemaphore().Acquire(home.Path("1")));
  EXPECT_TRUE(lock.Release());
  EXPECT_FALSE(lock.Release());
  EXPECT_FALSE(FileExists(home.Path("1.SEM")));
}

TEST(LkMailMessageSemaphore, NeverRemovesTheLockOfAnother) {
  TemporaryHome home;
  home.Write("2.SEM", "");
  LkMailMessageSemaphore lock;
  EXPECT_FALSE(lock.Acquire(home.Path("2.ADR")));
  // The failed Acquire has left the object without a path, so Release returns before it touches
  // the foreign 2.SEM.
  EXPECT_FALSE(lock.Release());
  EXPECT_TRUE(lock.Acquire(home.Path("1.ADR")));
  // A failure while 1 is held must not replace the path that is kept, or the next Release would
  // remove 2.SEM and leave 1.SEM behind.
  EXPECT_FALSE(lock.Acquire(home.Path("2.ADR")));
  EXPECT_TRUE(lock.Release());
  EXPECT_TRUE(FileExists(home.Path("2.SEM")));
  EXPECT_FALSE(FileExists(home.Path("1.SEM")));
}

TEST(LkBadAddressFile, HoldsALineForEachRefusedRecipient) {
  TemporaryHome home;
  const std::string message = home.Write("1.ADR", "");
  const LkBadAddressFile badAddresses(message, ".ERR");
  EXPECT_FALSE(badAddresses.Exists());

  ZnFile file(home.Path("1.ERR"));
  // Line ends at the end of the reply are cut off. The pair inside becomes two blanks, one for
  // each character, and the tab stays, so the reply begins after the first tab of a line.
  EXPECT_TRUE(LkBadAddressFile::AppendEntry(file, "a@b", " 550-no\r\n550 ann@b\tok\r\n"));
  EXPECT_TRUE(LkBadAddressFile::AppendEntry(file, "c@d", ""));
  EXPECT_TRUE(badAddresses.Exists());
  EXPECT_EQ(home.Read("1.ERR"), "a@b\t 550-no  550 ann@b\tok\r\nc@d\t\r\n");

  ZnFile nowhere(home.Path("absent\\1.ERR"));
  EXPECT_FALSE(LkBadAddressFile::AppendEntry(nowhere, "a@b", ""));
}

// An empty list would count as a refusal, since Exists asks for the file and not for its contents.
// AppendEntry must therefore remove the file that it has made but couldn't fill.
TEST(LkBadAddressFile, DoesNotExistWhenTheDiskHasNoRoomForALine) {
  TemporaryHome home;
  const auto writes = [](const PendingCall& call) { return call.Is({SYS_write}) && call.IsInHome(); };
  // With an error the child goes on after the failed call. True means that at least one write was
  // struck, so the test can't pass without having met the full disk.
  EXPECT_TRUE(InterruptAt(writes, ENOSPC, [&] {
    ZnFile file(home.Path("1.ERR"));
    LkBadAddressFile::AppendEntry(file, "a@b", "no");
  }));
  EXPECT_FALSE(FileExists(home.Path("1.ERR")));
}

using Names = std::vector<std::string>;

// Mail folders with an outbox that works on them. Each letter of a recipient string is one
// recipient; neighbours in small letters want the same form, while a capital makes a group of its
// own.
struct Outbox : MailFolders {
  // Recipients of each group that is offered, until nothing is left. `refused` are those that the server
  // never takes, `putOff` those that it doesn't take now.
  std::string SendAll(std::string_view refused = {}, std::string_view putOff = {}) {
    std::string groups;
    SmtpMessage message;
    auto result = outbox.Begin(message);
    for (; result != OutgoingResult::kNothingLeft; result = outbox.Next(message)) {
      // PutOff has released the message already, so there is no status to set and nothing for Next
      // to book.
      if (result == OutgoingResult::kFailed) {
        groups += "failed ";
        continue;
      }
      EXPECT_TRUE(FileExists(message.file));
      message.status = SendState::kSent;
      for (size_t i = 0; i < message.recipients.size(); i++) {
        const ZNString& recipient = message.recipients[i];
        groups += recipient;
        // The session reports places in message.recipients, not addresses. BookGroup looks at them
        // only when the status is kSent.
        if (putOff.find(recipient) != putOff.npos) message.putOff.push_back(i);
        if (refused.find(recipient) == refused.npos) continue;
        // One refusal gives the whole group this status. With abc, where c is refused, BookGroup
        // books a and b as refused too.
        message.status = SendState::kRefused;
        outbox.FlagRefusedMessage(message);
        if (!canNameRefused) continue;
        // The name is fixed, so a refusal is noted for message 1 whichever message is being sent:
        // tests that refuse somebody must call their message 1.
        ZnFile errorFile(FileSpec(message.storedFile).GetDirectoryWithSlash() + "1.ERR");
        LkBadAddressFile::AppendEntry(errorFile, recipient, "no");
      }
      // When nobody in the group was taken, the status must not stay kSent.
      if (message.putOff.size() == message.recipients.size()) message.status = SendState::kPutOff;
      groups += ' ';
    }
    notFiled = message.notFiled;
    return groups;
  }

  bool canNameRefused = true;
  std::optional<ZNString> notFiled;  // as the session would hear it

  // The order of these members matters: the converter is built from the status and the engine, and
  // the outbox keeps a reference to the converter.
  SilentStatus status;
  StandInEngine engine;
  LkrMessageConvert convert{status, engine.Engine()};
  LkBackgrndOutbox outbox{convert};

  Outbox() { outbox.SetAccount(account); }
};

class OutboxTest : public testing::Test, protected Outbox {};

TEST_F(OutboxTest, FilesASentMessage) {
  AddMessage("1", "a");
  EXPECT_TRUE(outbox.MessageFileExists());
  const uint32_t before = GetMacEpochTime();
  EXPECT_EQ(SendAll(), "a ");
  EXPECT_EQ(Files("OutBox\\*"), Names{"DFile"});
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
  // The record isn't cut out of the index; its place is marked as free.
  EXPECT_EQ(Records("OutBox").at(0).GetState(), DirectoryRecord::kFree);

  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
  const auto sent = Records("SentMail");
  ASSERT_EQ(sent.size(), 1u);
  const std::string name(sent[0].GetFileName());
  const DirectoryRecord stored(home.Read("SentMail\\" + name));
  EXPECT_GE(stored.GetStamp(), before);
  EXPECT_EQ(stored.GetStamp(), sent[0].GetStamp());
  // The time is written into the header in place. Copying the index record over it could lose
  // fields that only the message holds.
  EXPECT_EQ(stored.GetEnclosureCount(), 20) << "the message finds its enclosures by this";
  EXPECT_FALSE(outbox.MessageFileExists());
}

// A group is a run of neighbours. Though d wants the same form as a and b, C stands between them,
// so abCd takes three conversions.
TEST_F(OutboxTest, ConvertsOnceForNeighboursWhoWantTheSame) {
  AddMessage("1", "abCd");
  EXPECT_EQ(SendAll(), "ab C d ");
  ASSERT_EQ(engine.outboundOptions.size(), 3u);
  EXPECT_EQ(engine.outboundOptions[0].textCharset, 2);
  EXPECT_EQ(engine.outboundOptions[1].textCharset, 28);
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
}

TEST_F(OutboxTest, PassesOverWhatCannotBeSent) {
  for (const char* name : {"1", "2", "3", "4", "5", "6"}) AddMessage(name, "a");
  // Messages 1 to 3 fail in CanBeSent, before a note or a lock is made. Messages 4 and 5 are
  // locked first, and ReadAddressFile then finds a damaged or an empty list, so LetGo must remove
  // their locks again. Only 6 is sent.
  home.Write("OutBox\\1.ERR", "");
  DeleteFile(home.Path("OutBox\\2.EML"));
  home.Write("OutBox\\3.SEM", "");
  home.Write("OutBox\\4.adr", "damaged");
  AddMessage("5", "");
  EXPECT_EQ(SendAll(), "a ");
  EXPECT_EQ(ListedMessages("SentMail").size(), 1u);
  EXPECT_EQ(Files("OutBox\\*.adr"), (Names{"1.adr", "2.adr", "3.adr", "4.adr", "5.adr"}));
  EXPECT_EQ(Files("OutBox\\*.SEM"), Names{"3.SEM"}) << "another one's lock";
}

TEST_F(OutboxTest, AMessageWithARefusedRecipientStays) {
  // The refusal comes once in the first group and once in the last: neither may keep the other
  // group from being tried.
  for (const char* refused : {"a", "B"}) {
    SCOPED_TRACE(refused);
    SetRecords("OutBox", {});
    AddMessage("1", "aB");
    EXPECT_EQ(SendAll(refused), "a B ");
    EXPECT_EQ(Files("OutBox\\*"), (Names{"1.EML", "1.ERR", "DFile"}));
    EXPECT_TRUE(Records("OutBox").at(0).Has(DirectoryRecord::kRefused));
    EXPECT_EQ(ListedMessages("SentMail"), Names{});
    EXPECT_EQ(Files("BckgWork\\*"), Names{});
    // Otherwise the next round would pass over the message, as one that has been refused already.
    DeleteFile(home.Path("OutBox\\1.ERR"));
  }
}

TEST_F(OutboxTest, AsksAgainWhenNobodyCouldNoteWhoWasRefused) {
  AddMessage("1", "aBc");
  canNameRefused = false;
  EXPECT_EQ(SendAll("a"), "a B c ");
  canNameRefused = true;
  // Without a file of refusals the message can't be closed, so a stays on the list. The new
  // session clears what was put off in the last one, and a is asked again.
  EXPECT_EQ(SendAll("a"), "a ") << "the others have it";
  EXPECT_EQ(Files("OutBox\\*"), (Names{"1.EML", "1.ERR", "DFile"}));
}

TEST_F(OutboxTest, LeavesWhatCannotBeSentNowForTheNextSession) {
  AddMessage("1", "a", "bad");
  AddMessage("2", "bCd");
  AddMessage("3", "e");
  // After the last message the outbox is scanned again for new ones. Messages 1 and 2 still lie
  // there, and only the memory of what was put off keeps them from being offered twice.
  EXPECT_EQ(SendAll("", "C"), "failed b C d e ") << "once each, and nobody waits for another";
  EXPECT_EQ(Files("OutBox\\*"), (Names{"1.adr", "1.EML", "2.adr", "2.EML", "DFile"}));
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
  // Message 1 was given up when its conversion failed, so it now comes after message 2, although
  // it is older.
  EXPECT_EQ(SendAll(), "C failed ") << "who has it doesn't get it again";
  EXPECT_EQ(ListedMessages("SentMail").size(), 2u);
}

TEST_F(OutboxTest, KeepsThoseWhoArePutOffAsTheClientWroteThem) {
  // This message serves only to get the list that the client would write for b and d. Its address
  // file goes before the session, so it is never offered.
  AddMessage("other", "bd");
  const std::string bothRecords = home.Read("OutBox\\other.adr");
  DeleteFile(home.Path("OutBox\\other.adr"));
  AddMessage("1", "abcd");
  EXPECT_EQ(SendAll("", "bd"), "abcd ");
  EXPECT_EQ(home.Read("OutBox\\1.adr"), bothRecords);
  EXPECT_EQ(SendAll(), "bd ");
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
}

// Without the list those who have the message would get it again.
TEST_F(OutboxTest, LeavesTheRoomOfASentCopyToTheListOfThoseWhoWait) {
  // The first session ends the group, and BookGroup deletes the copy before it writes the list.
  // The second leaves b and c waiting, so the copy stays after a; there Release must delete it
  // before it books.
  const std::function<void()> sessions[] = {[&] { SendAll("", "b"); },
                                            [&] {  // breaks off within a group that is taken one by one
                                              SmtpMessage message;
                                              outbox.Begin(message);
                                              message.recipients.resize(1);
                                              message.status = SendState::kSent;
                                              outbox.Next(message);
                                              message.recipients.resize(1);
                                              outbox.Release(message);
                                            }};
  for (const auto& session : sessions) {
    AddMessage("1", "abc");
    // Stays empty when no list is written at all, which then differs from a list written while no
    // copy was there. A later write replaces the finding of an earlier one, so the last write
    // counts.
    std::optional<Names> copies;
    const auto look = [&](const PendingCall& call) {
      if (call.Is({SYS_write}) && call.Path().find("/OutBox/1") != std::string::npos) {
        copies = Files("BckgWork\\*.QIM");
      }
      // No call is struck, so the error given below is never used. The predicate runs in the
      // parent while the child stands still before its write, and sees the folder as it is at that
      // moment.
      return false;
    };
    InterruptAt(look, EIO, session);
    EXPECT_EQ(copies, Names{});
  }
}

TEST_F(OutboxTest, WritesTheListOfThoseWhoWaitLaterWhenItCouldNotBeWritten) {
  AddMessage("1", "aB");
  const auto writesList = [lists = 0](const PendingCall& call) mutable {
    // Counts only writes to the list, and strikes the first, which comes when a has been sent. The
    // second comes when B is booked as put off, and takes a off the list after all.
    return call.Is({SYS_write}) && call.Path().find("/OutBox/1") != std::string::npos && lists++ == 0;
  };
  EXPECT_TRUE(InterruptAt(writesList, ENOSPC, [&] { SendAll("", "B"); }));
  EXPECT_EQ(SendAll(), "B ");
}

TEST_F(OutboxTest, ARefusalEndsTheMessageForThoseWhoWerePutOffWithIt) {
  AddMessage("1", "abc");
  // The status of the group is kRefused, so the place of a in message.putOff isn't looked at.
  // Nobody counts as put off, and the address file is deleted with a still on it.
  EXPECT_EQ(SendAll("c", "a"), "abc ");
  EXPECT_EQ(Files("OutBox\\*"), (Names{"1.EML", "1.ERR", "DFile"}));
}

TEST_F(OutboxTest, ARefusalEndsNoMessageThatSomebodyWaitsFor) {
  // In aBc the refused c is alone in its group; in acB it shares one with a, who is booked as
  // refused too.
  for (const char* recipients : {"aBc", "acB"}) {
    SCOPED_TRACE(recipients);
    AddMessage("1", recipients);
    SendAll("c", "B");
    // B is put off, so the file of refusals must go, or the next session would pass over the
    // message. There c is refused anew, which is why the file holds a single line in the end.
    EXPECT_FALSE(FileExists(home.Path("OutBox\\1.ERR")));
    SendAll("c");
    EXPECT_EQ(home.Read("OutBox\\1.ERR"), "c\tno\r\n");
    EXPECT_EQ(Files("OutBox\\*.adr"), Names{});
    DeleteFile(home.Path("OutBox\\1.ERR"));
  }
}

TEST_F(OutboxTest, ARefusalEndsNoMessageThatDidNotReachEverybody) {
  AddMessage("1", "aB");
  SmtpMessage message;
  ASSERT_EQ(outbox.Begin(message), OutgoingResult::kReady);
  home.Write("OutBox\\1.ERR", "a\tno\r\n");
  message.status = SendState::kRefused;
  ASSERT_EQ(outbox.Next(message), OutgoingResult::kReady);
  // B has been offered but not tried, and still counts as not sent. Release therefore keeps the
  // message, writes B before the refused a into the list, and deletes the file of refusals.
  outbox.Release(message);  // the connection has broken
  EXPECT_EQ(SendAll("a"), "B a ") << "the server may end each session at a";
  EXPECT_EQ(Files("OutBox\\*"), (Names{"1.EML", "1.ERR", "DFile"}));
}

TEST_F(OutboxTest, OffersAMessageAgainToThoseWhoWereTooMany) {
  AddMessage("1", "abcD");
  SmtpMessage message;
  std::string groups;
  for (auto result = outbox.Begin(message); result == OutgoingResult::kReady; result = outbox.Next(message)) {
    // Leaving only the first recipient in the message says that the others weren't tried. The rest
    // of the group is offered next with the same copy: a, b and c share one conversion, and D gets
    // the second.
    message.recipients.resize(1);
    groups += message.recipients[0];
    // The length of groups is the number of recipients so far, so it is b who is put off.
    message.status = groups.size() == 2 ? SendState::kPutOff : SendState::kSent;
  }
  EXPECT_EQ(groups, "abcD");
  EXPECT_EQ(engine.outboundOptions.size(), 2u) << "a large message takes its time";
  EXPECT_EQ(SendAll(), "b ");
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
}

TEST_F(OutboxTest, ADeletedMessageLeavesNothingThatWaits) {
  AddMessage("1", "aB");
  SmtpMessage message;
  ASSERT_EQ(outbox.Begin(message), OutgoingResult::kReady);
  // The client deletes the message while it is in hand. Booking a would normally write a list with
  // B on it, and so bring the address file back.
  for (const char* file : {"OutBox\\1.EML", "OutBox\\1.adr"}) DeleteFile(home.Path(file));
  message.status = SendState::kSent;
  outbox.Next(message);
  EXPECT_FALSE(outbox.MessageFileExists()) << "each session would connect for it";
}

TEST_F(OutboxTest, AReleasedMessageIsOfferedAgain) {
  AddMessage("1", "a");
  SmtpMessage message;
  ASSERT_EQ(outbox.Begin(message), OutgoingResult::kReady);
  EXPECT_EQ(message.storedFile, home.Path("OutBox\\1.EML"));
  EXPECT_TRUE(FileExists(home.Path("OutBox\\1.SEM")));
  outbox.Release(message);
  // A second Release finds no lock and does nothing.
  outbox.Release(message);
  EXPECT_EQ(Files("OutBox\\1.*"), (Names{"1.adr", "1.EML"}));
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
  EXPECT_EQ(SendAll(), "a ");
}

TEST_F(OutboxTest, MessagesLeaveInTheOrderInWhichTheyWereWritten) {
  for (const char* name : {"2", "3", "1"}) {
    AddMessage(name, name);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the disk's clock is coarse
  }
  EXPECT_EQ(SendAll(), "2 3 1 ");
}

TEST_F(OutboxTest, AMessageAtWhichSessionsEndKeepsBackNoOther) {
  for (const char* recipient : {"a", "b", "c", "d"}) AddMessage(recipient, recipient);
  std::string givenUp;
  // Each Release puts its message at the end of those given up, and those never given up go first.
  // The sessions thus begin with a, b and c in turn; after them the order is d, a, b, c.
  for (int session = 0; session < 3; session++) {
    SmtpMessage message;
    ASSERT_EQ(outbox.Begin(message), OutgoingResult::kReady);
    givenUp += message.recipients.at(0);
    outbox.Release(message);
  }
  EXPECT_EQ(givenUp, "abc");
  EXPECT_EQ(SendAll(), "d a b c ") << "the latest comes last";
}

TEST_F(OutboxTest, ASessionThatIsStoppedDuringAConversionSendsNothing) {
  AddMessage("1", "a");
  // The outbox needs the converter when it is made, and the converter's callback needs the outbox,
  // so the callback reaches it by a pointer that is set afterwards.
  LkBackgrndOutbox* stopped = nullptr;
  SmtpMessage message;
  LkrMessageConvert stoppingConvert(status,
                                    {nullptr, [&](const ConversionParams& params, auto...) {
                                       home.Write(params.internetMessagePath, "");
                                       stopped->Release(message);  // by a message that is served meanwhile
                                       // The conversion reports success, so it is the lost lock
                                       // alone by which ConvertGroup learns that the message is no
                                       // longer in hand.
                                       return 0;
                                     }});
  LkBackgrndOutbox stoppedOutbox(stoppingConvert);
  stopped = &stoppedOutbox;
  stoppedOutbox.SetAccount(account);
  EXPECT_EQ(stoppedOutbox.Begin(message), OutgoingResult::kNothingLeft);
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
  EXPECT_EQ(Files("OutBox\\1.*"), (Names{"1.adr", "1.EML"}));
}

TEST_F(OutboxTest, AMessageThatTheSentMailCannotListMovesAllTheSame) {
  AddMessage("1", "a");
  DeleteFile(home.Path("SentMail\\DFile"));
  EXPECT_EQ(SendAll(), "a ");
  EXPECT_EQ(ListedMessages("OutBox"), Names{});
  EXPECT_EQ(Files("SentMail\\*.EML").size(), 1u);
  // The user hears of a message only when it still lies in the outbox. This one has moved; just
  // its entry is missing, and its lock and note stay for that.
  EXPECT_FALSE(notFiled);

  SetRecords("SentMail", {});
  // The message is in the sent mail and no longer in the outbox, so this run skips the move, and
  // adds the entry from the record in the note.
  outbox.FinishInterrupted();
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
  EXPECT_EQ(Files("OutBox\\*"), Names{"DFile"});
}

TEST_F(OutboxTest, ASentMessageIsListedLaterWhenTwoWritesFail) {
  AddMessage("1", "a");
  const auto filesMessage = [notes = 0](const PendingCall& call) mutable {
    if (!call.Is({SYS_write})) return false;
    const std::string path = call.Path();
    // The first write of the note comes before the lock and says nothing of sending. The second,
    // with the record for the sent mail, fails here. The third follows because the message
    // couldn't be listed, and by it FinishInterrupted knows that the message was sent.
    return path.ends_with("/SentMail/DFile") || (path.ends_with(".SND") && ++notes == 2);
  };
  EXPECT_TRUE(InterruptAt(filesMessage, EIO, [&] { SendAll(); }));
  EXPECT_EQ(ListedMessages("SentMail"), Names{});
  outbox.FinishInterrupted();
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
}

TEST_F(OutboxTest, ListsASentMessageAgainThatTheDiskHasRefused) {
  AddMessage("1", "a");
  const auto concernsIndex = [](const PendingCall& call) { return call.Path().ends_with("/SentMail/DFile"); };
  const auto flushes = [&](const PendingCall& call) { return call.Is({SYS_fsync}) && concernsIndex(call); };
  const auto writes = [&](const PendingCall& call) { return call.Is({SYS_write}) && concernsIndex(call); };
  EXPECT_TRUE(InterruptAt(flushes, EIO, [&] { SendAll(); }));
  // True shows that the run writes the entry anew instead of trusting what it reads back from the
  // index. These writes fail too, so the lock and the note must outlast a second failure.
  EXPECT_TRUE(InterruptAt(writes, EIO, [&] { outbox.FinishInterrupted(); })) << "a flush alone does nothing";
  outbox.FinishInterrupted();
  // One entry, not two: a later try frees the earlier entry before it appends.
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
}

TEST_F(OutboxTest, RemembersALockThatCannotBeRemoved) {
  AddMessage("1", "a");
  home.Write("BckgWork\\1.SND", "");  // by a run that was killed
  ZnFile lock(home.Write("OutBox\\1.SEM", ""));
  // While the file is open, the lock can't be deleted. The first run must then keep the note,
  // since without it the lock would pass for another one's and the message would never be sent.
  ASSERT_TRUE(lock.Open(kOpenRead));
  outbox.FinishInterrupted();
  lock.Close();
  outbox.FinishInterrupted();
  EXPECT_EQ(SendAll(), "a ");
}

TEST_F(OutboxTest, RemembersARefusalThatCannotBeForgotten) {
  AddMessage("1", "aB");
  const auto forgets = [](const PendingCall& call) {
    return call.Is({SYS_unlink}) && call.Path().ends_with("/1.ERR");
  };
  // B is put off, so the refusal of a is to be forgotten, but its file stays. LetGo then keeps the
  // note although the lock is gone, and by the note the next run tries again to delete the file.
  EXPECT_TRUE(InterruptAt(forgets, EACCES, [&] { SendAll("a", "B"); }));
  outbox.FinishInterrupted();
  EXPECT_EQ(SendAll("a"), "a B ") << "somebody waits";
}

// Without a note the next run would take the lock for another one's.
TEST_F(OutboxTest, LocksNoMessageWithoutANote) {
  AddMessage("1", "a");
  // A folder with the name of the note keeps the note from being written.
  home.MakeFolder("BckgWork\\1.SND");
  EXPECT_EQ(SendAll(), "failed ") << "the user hears of it";
  EXPECT_EQ(Files("OutBox\\1.*"), (Names{"1.adr", "1.EML"}));
}

TEST_F(OutboxTest, WhatWasSentButCannotMoveIsNotSentAgain) {
  AddMessage("1", "a");
  MoveFile(home.Path("SentMail"), home.Path("gone"));
  EXPECT_EQ(SendAll(), "a ");
  EXPECT_EQ(notFiled, "About 1.EML");
  outbox.FinishInterrupted();
  // The lock was left in place on purpose, and a scan passes over it.
  EXPECT_EQ(SendAll(), "");
  EXPECT_EQ(ListedMessages("OutBox"), Names{"text"});

  MoveFile(home.Path("gone"), home.Path("SentMail"));
  outbox.FinishInterrupted();
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
  EXPECT_EQ(Files("OutBox\\*"), Names{"DFile"});
  EXPECT_EQ(Files("BckgWork\\*"), Names{});
}

TEST_F(OutboxTest, ASentMessageThatMovesLaterMayFindItsNameTaken) {
  AddMessage("1", "a");
  MoveFile(home.Path("SentMail"), home.Path("gone"));
  SendAll();
  MoveFile(home.Path("gone"), home.Path("SentMail"));
  // The name in the sent mail was chosen during the session and stands in the record at the start
  // of the note. By the time of the later try another message may have it, and must not be
  // overwritten.
  const std::string name(DirectoryRecord(home.Read("BckgWork\\1.SND")).GetFileName());
  home.Write("SentMail\\" + name, "another");
  outbox.FinishInterrupted();
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
  EXPECT_EQ(home.Read("SentMail\\" + name), "another");
  EXPECT_EQ(Files("OutBox\\*"), Names{"DFile"});
}

TEST_F(OutboxTest, WaitsForAReaderOfTheSentMessage) {
  AddMessage("1", "a");
  SmtpMessage message;
  ASSERT_EQ(outbox.Begin(message), OutgoingResult::kReady);
  File reader;
  reader.Open(message.storedFile, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting);
  // The move is tried about every half second while somebody reads the message. The reader closes
  // after 600 ms, so an early try fails and a later one succeeds, well within the half minute. The
  // thread is declared after the reader, and so is joined before the reader goes.
  std::jthread closing([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    reader.Close();
  });
  message.status = SendState::kSent;
  EXPECT_EQ(outbox.Next(message), OutgoingResult::kNothingLeft);
  EXPECT_EQ(ListedMessages("SentMail"), Names{"text"});
}

// Whenever the program is killed, its next run sends or files what was begun.
TEST(OutboxThatIsKilled, LosesNoMessageAndForgetsNone) {
  bool isKilled = true;
  int step = 0;
  // Round n kills the child right before its n-th change, counted from 0, in a home of its own.
  // The loop ends after the first round in which the work came to its end, so every change has had
  // its turn.
  for (; isKilled; step++) {
    SCOPED_TRACE(step);
    Outbox outbox;
    outbox.AddMessage("1", "aB");
    isKilled = KillBeforeChange(step, [&] { outbox.SendAll(); });
    // Holds right after the kill, before anything is repaired: the sent mail lists a message
    // before the outbox drops it.
    EXPECT_TRUE(outbox.ListedMessages("OutBox") == Names{"text"} ||
                outbox.ListedMessages("SentMail") == Names{"text"});

    outbox.outbox.FinishInterrupted();
    const std::string sentAgain = outbox.SendAll();
    // Both get it when the list hadn't been rewritten yet, B alone when a was off the list, and
    // nobody when the note or the folders already showed it as sent.
    EXPECT_TRUE(sentAgain == "a B " || sentAgain == "B " || sentAgain == "") << sentAgain;
    EXPECT_EQ(outbox.ListedMessages("SentMail"), Names{"text"});
    EXPECT_EQ(outbox.Files("OutBox\\1.???"), Names{});
    EXPECT_EQ(outbox.Files("BckgWork\\*"), Names{});
  }
  // Had no call been caught, the loop would end after one round and prove nothing.
  EXPECT_GT(step, 10);
}

TEST(OutboxThatIsKilled, OffersAMessageToAllAlthoughSomebodyWasRefusedBefore) {
  bool isKilled = true;
  for (int step = 0; isKilled; step++) {
    SCOPED_TRACE(step);
    Outbox outbox;
    outbox.AddMessage("1", "aB");
    isKilled = KillBeforeChange(step, [&] { outbox.SendAll("a"); });
    // After a kill between the refusal of a and the sending to B, the file of refusals would hide
    // the message from the next scan. The note shows that it wasn't finished, so the file is
    // deleted and both are asked again.
    outbox.outbox.FinishInterrupted();
    outbox.SendAll("a");
    EXPECT_EQ(outbox.Files("OutBox\\1.???"), (Names{"1.EML", "1.ERR"}));
  }
}

}  // namespace

}  // namespace lark
