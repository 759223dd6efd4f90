/*
 * Drives MailActions against scripted POP3 and SMTP servers and real mail folders, and checks what
 * ends up in those folders, in the servers' mailboxes and in the error boxes. The fixture keeps
 * the account records of ann, which reach the disk when Save is called; a Transfers then logs her
 * in and puts MailActions together with a recording observer. A test therefore saves its accounts
 * first, checks or sends next, and pumps messages before it looks for error boxes.
 */
#include "relay/mail_actions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "foundation/disk_helpers.h"
#include "foundation/lk_timer.h"
#include "mailproto/pop3_session_test_support.h"
#include "platform/paths.h"
#include "prefs/lk_prefs_data.h"
#include "prefs/pref_store.h"
#include "standin/client_user.h"
#include "standin/mail_folder.h"
#include "store/base_dir_file.h"
#include "store/kill_test_support.h"

namespace lark {
namespace {

using Texts = std::vector<std::string>;

// The uid is the subject too, so that Subjects() tells which mails have arrived. With 300
// characters of body a mail stays below the limit of one kilobyte that the kill test sets.
Mail MakeMail(const std::string& uid) {
  return {uid, "From: bob@lark.example\r\nSubject: " + uid + "\r\n\r\n" + std::string(300, 'x') + "\r\n"};
}

class RecordingObserver : public TransferObserver {
 public:
  void DeferCheck() override {}
  void DeferSend() override {}
  void OnTransferStarted() override {}
  void OnTransferEnded() override {}
  void OnSessionEnded() override {}
  void NotifyAfterCheck(bool) override { notices++; }
  void OnOutboxDone() override {}
  void ShowErrorBox(const std::string& text, const std::string&) override {
    errors.push_back(text);
    // Runs inside the call, as long as the box counts as open, so a test can start another
    // transfer from here.
    if (whileShown) whileShown();
  }

  int notices = 0;
  Texts errors;
  std::function<void()> whileShown;
};

// The relay's transfers without its windows.
struct Transfers {
  // A test may make several Transfers one after another in the same process; the preferences are
  // created anew for each.
  Transfers() {
    SetLoggedUserName("ann");
    LkPrefsData::Destroy();
    LkPrefsData::Create();
    EXPECT_TRUE(user.BuildFolderTable());
  }
  void Check(Pop3Mode mode = Pop3Mode::kCheck) {
    // CheckAllMail goes to the accounts where a check is pending, so they have to be selected
    // first.
    user.Account()->SelectForCheck({});
    actions.CheckAllMail(mode);
  }

  LkTimer timer{TimerKind::kProgram};
  RelayUser user;
  CsWinPlatformData platformData;
  RecordingStatus status;
  RecordingObserver observer;
  // Keeps references to the four members named here. They are declared above it, so they are built
  // earlier and destroyed later.
  MailActions actions{user, platformData, status, observer};
};

class MailActionsTest : public testing::Test {
 protected:
  // A server that keeps its mail from one session to the next.
  static ScriptedServer::Dialogue Serve(std::vector<Mail>& mailbox, Surprises surprises = {}) {
    // The mailbox is held by reference: a test can add mail between two sessions, and has to
    // declare the mailbox before the server so that it lives longer.
    return [&mailbox, surprises](ServerTalk& talk) {
      Pop3Server(mailbox, "+OK\r\n", surprises, &mailbox)(talk);
    };
  }

  // Gives ann a second account, number 7.
  void UseServers(const ScriptedServer& main, const ScriptedServer& other,
                  int16_t AccountRecord::*port = &AccountRecord::popPort) {
    // The record holds the port as a signed 16-bit number: 50000 is stored as -15536, which has
    // the same bits. The second account is copied after this and then gets its own port, so the
    // two differ in nothing but id and port.
    account_.*port = static_cast<int16_t>(main.Port());
    AccountRecord second = account_;
    second.id = 7;
    second.*port = static_cast<int16_t>(other.Port());
    ann_.accounts.otherAccounts = {second};
    ann_.Save();
  }

  Texts Subjects(int32_t account = 0) const {
    Texts subjects;
    for (const ClientMail& mail : ReadMailFolder(ann_.MailFolder("Inbox", account))) {
      subjects.push_back(mail.subject);
    }
    // Sorted, so that a test needn't know the order of filing, and so that mails that came twice
    // stand side by side for std::unique.
    std::ranges::sort(subjects);
    return subjects;
  }

  // Of the first mail in the inbox.
  void AskForTheRest() const {
    BaseDirFile index(ann_.MailFolder("Inbox"), "DFile");
    ASSERT_TRUE(index.Open(kOpenRead | kOpenWrite | kOpenBinary));
    DirectoryRecord record;
    index.ReadOrWriteAt(record, kFirstDirRecord, BaseDirFile::Access::kRead);
    // Only a mail whose rest is still on the server can be asked for. A failed ASSERT leaves this
    // helper alone; the calling test goes on.
    ASSERT_TRUE(record.Has(DirectoryRecord::kPartial));
    record.Set(DirectoryRecord::kFetchWhole);
    index.ReadOrWriteAt(record, kFirstDirRecord, BaseDirFile::Access::kWrite);
  }

  TemporaryHome home_;
  ClientUser ann_{"ann"};
  // Refers into ann_, so ann_ has to be declared first. A change here takes effect with the next
  // ann_.Save().
  AccountRecord& account_ = ann_.accounts.mainAccount;
};

TEST_F(MailActionsTest, BringTheMailOfTheOtherAccountWhenTheMainServerFails) {
  std::vector<Mail> mailbox;
  const ScriptedServer main([](ServerTalk& talk) { talk.Close(); });
  const ScriptedServer other(Serve(mailbox));
  UseServers(main, other);
  Transfers transfers;
  // The first check queues one error and still brings A. The box then starts a second check, which
  // fails at the main server again and brings the late mail: two boxes in all, since the second
  // error came when the first was already on show.
  transfers.observer.whileShown = [&] {
    EXPECT_FALSE(transfers.actions.IsBusy());
    mailbox = {MakeMail("late")};
    transfers.observer.whileShown = {};
    transfers.Check();
  };
  mailbox = {MakeMail("A")};
  transfers.Check();
  EXPECT_EQ(Subjects(7), Texts{"A"});
  EXPECT_TRUE(transfers.observer.errors.empty()) << "nobody waits for a box";
  PumpMessages();
  EXPECT_EQ(Subjects(7), (Texts{"A", "late"})) << "fetched while the box is open";
  EXPECT_EQ(transfers.observer.errors, Texts(2, "The server has terminated this session."));
}

TEST_F(MailActionsTest, SendTheMailOfTheOtherAccountWhenTheMainServerFails) {
  const ScriptedServer main([](ServerTalk& talk) { talk.Close(); });
  const ScriptedServer other([](ServerTalk& talk) {
    talk.Say("220 hello\r\n");
    // The line is empty in the first round, so nothing follows the greeting until the client has
    // spoken. After that each line gets a 250, DATA only when its text has ended with the single
    // dot; QUIT ends the loop without a reply.
    for (std::string line; line != "QUIT"; line = talk.Line()) {
      if (line == "DATA") {
        talk.Say("354 go\r\n");
        talk.Until("\r\n.\r\n");
      }
      if (!line.empty()) talk.Say("250 ok\r\n");
    }
  });
  UseServers(main, other, &AccountRecord::smtpPort);
  for (const int32_t account : {0, 7}) {
    PutIntoOutbox(ann_.MailFolder("Outbox", account),
                  {.sender = {"Ann", "ann@lark.example"}, .recipients = {{"Bob", "bob@lark.example"}}});
  }
  Transfers transfers;
  transfers.user.Account()->SelectForSend({});
  transfers.actions.SendAllMail();
  // The message that couldn't be sent goes on waiting in its own outbox, and doesn't keep the
  // other account from its turn.
  EXPECT_EQ(CountWaitingMail(ann_.MailFolder("Outbox")), 1u);
  EXPECT_EQ(CountWaitingMail(ann_.MailFolder("Outbox", 7)), 0u);
}

// Of each account, and without a session: the user may work offline for long.
TEST_F(MailActionsTest, UnlockWhatWasBeingSentWhenTheProgramWasKilled) {
  AccountRecord second = account_;
  second.id = 7;
  ann_.accounts.otherAccounts = {second};
  ann_.Save();
  for (const int32_t account : {0, 7}) {
    const std::string outbox = ann_.MailFolder("Outbox", account);
    RunApart([&] {
      LkBackgndData data;
      data.outboxFolder = outbox;
      data.workFolder = home_.MakeFolder(ann_.MailFolder("BckgWork", account));
      PutIntoOutbox(outbox, {.sender = {"Ann", "ann@lark.example"}, .recipients = {{"Bob", "bob@x"}}});
      RecordingStatus status;
      LkFolderManipulator folders(status);
      folders.SetAccount(data);
      SmtpMessage message;
      // The scan is begun and never finished, so the message stays locked by its SEM file, as
      // after a kill.
      EXPECT_EQ(folders.BeginOutboxScan(message), OutgoingResult::kReady);
    });
    // Makes sure that there is a lock to remove; without it the test would pass with nothing done.
    EXPECT_EQ(FindFiles(outbox + "*.SEM")->size(), 1u);
  }
  Transfers().actions.FinishInterruptedSending();
  for (const int32_t account : {0, 7}) {
    EXPECT_TRUE(FindFiles(ann_.MailFolder("Outbox", account) + "*.SEM")->empty());
  }
}

// The client has the list of the sent mail for itself, and asks for a check while the relay waits for it.
TEST_F(MailActionsTest, FileWhatWasSentForItsOwnerThoughACheckIsAskedForMeanwhile) {
  std::vector<Mail> mailbox;
  const ScriptedServer server(Serve(mailbox));
  UseServers(server, server);
  // Lays out by hand a message that was sent but not yet filed: its directory record as a SND file
  // in the work folder, and an empty SEM file of the same name beside it in the outbox.
  const FileSpec message(PutIntoOutbox(
      ann_.MailFolder("Outbox"), {.sender = {"Ann", "ann@lark.example"}, .recipients = {{"Bob", "bob@x"}}}));
  ZnFile stored(message.GetFullPath());
  DirectoryRecord record;
  ASSERT_TRUE(BaseDirFile::ReadFileHeader(stored, record));
  record.SetState(DirectoryRecord::kInUse);
  record.SetFileName("1.EML");
  WriteWholeFile(ann_.MailFolder("BckgWork") + message.GetName() + ".SND", std::string(record.Bytes()));
  WriteWholeFile(ann_.MailFolder("Outbox") + message.GetName() + ".SEM", "");

  Transfers transfers;
  File sentMail;
  // Opened without sharing, so the relay can't file the sent mail until the timer item below
  // closes it.
  ASSERT_EQ(sentMail.Open(ann_.MailFolder("SentMail") + "DFile", FileAccess::kRead, FileShare::kNone,
                          FileCreate::kOpenExisting),
            FileError::kNone);
  // Declared before the item is added, because the callback refers to it to remove itself.
  const LkTimerItem* client = nullptr;
  client = transfers.timer.AddItem(
      [&] {
        // Removed first, so that it can't fire again if messages are served during the check. The
        // check is asked for while the file is still locked; if it moved on to account 7 at once,
        // the sent mail could be filed for the wrong account.
        transfers.timer.RemoveItem(client);
        transfers.Check();
        sentMail.Close();
      },
      std::chrono::milliseconds(1));
  transfers.actions.FinishInterruptedSending();
  EXPECT_EQ(ReadMailFolder(ann_.MailFolder("SentMail")).size(), 1u);
  EXPECT_EQ(ReadMailFolder(ann_.MailFolder("Outbox")).size(), 0u);
}

TEST_F(MailActionsTest, TellOnceAfterALogInThatMailIsRefused) {
  std::vector<Mail> refused = {MakeMail("bad")};
  std::vector<Mail> mailbox;
  const ScriptedServer main(Serve(refused, {{"RETR", Refuse}}));
  const ScriptedServer other(Serve(mailbox));
  UseServers(main, other);
  Transfers transfers;
  // The main account is refused in both rounds, which gives one box, while the other account gets
  // its mail each time. The login then makes the third refusal count as new: two boxes.
  for (const char* uid : {"A", "B"}) {
    mailbox = {MakeMail(uid)};
    transfers.Check();
    PumpMessages();
  }
  EXPECT_EQ(Subjects(7), (Texts{"A", "B"}));
  EXPECT_EQ(transfers.observer.errors.size(), 1u);
  transfers.actions.OnLogIn();
  transfers.Check();
  PumpMessages();
  EXPECT_EQ(transfers.observer.errors.size(), 2u);
}

TEST_F(MailActionsTest, ShowOnOneLineWhatTheServerSays) {
  const std::string login = "Bad user name or password. Please check your account settings.";
  struct Case {
    const char* command;
    const char* reply;
    std::string box;
  };
  // A refused RETR shows the server's words alone, a refused PASS puts them below the login text.
  // The leading mark is dropped and each run of blanks, tabs and line ends becomes one blank; a
  // reply with no words, or the last one here, adds nothing to the login text.
  const Case cases[] = {
      {"RETR", "-we\n\n\n know\t\tyou\r\n", "we know you"},
      {"PASS", "-ERR locked\n until noon\r\n", login + "\n\nlocked until noon"},
      {"PASS", "-ERR\r\n", login},
      {"PASS", "-ERR secret is no password\r\n", login},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.reply);
    std::vector<Mail> mailbox = {MakeMail("A")};
    const ScriptedServer server(Serve(mailbox, {{c.command, [&](ServerTalk& talk) { talk.Say(c.reply); }}}));
    account_.popPort = static_cast<int16_t>(server.Port());
    ann_.Save();
    Transfers transfers;
    transfers.Check();
    PumpMessages();
    EXPECT_EQ(transfers.observer.errors, Texts{c.box});
  }
}

// Many servers put a number of the session into their words.
TEST_F(MailActionsTest, ShowOneBoxForTheSameTroubleOfSeveralChecks) {
  int sessions = 0;
  std::vector<Mail> mailbox;
  const ScriptedServer server(Serve(mailbox, {{"PASS", [&](ServerTalk& talk) {
                                                 // The replies are "no 1" and "no 2", so comparing
                                                 // the whole texts would not find them equal. Both
                                                 // errors are queued before messages are pumped, and
                                                 // one box comes of them.
                                                 talk.Say("-ERR no " + std::to_string(++sessions) + "\r\n");
                                               }}}));
  account_.popPort = static_cast<int16_t>(server.Port());
  ann_.Save();
  Transfers transfers;
  transfers.Check();
  transfers.Check();
  PumpMessages();
  EXPECT_EQ(transfers.observer.errors.size(), 1u);
}

TEST_F(MailActionsTest, LeaveTheMailOfANewAccountOnTheServerUntilTheClientHasMadeItsInbox) {
  std::vector<Mail> mailbox = {MakeMail("A")};
  const ScriptedServer server(Serve(mailbox));
  account_.popPort = static_cast<int16_t>(server.Port());
  ann_.Save();
  // Without its index the inbox looks like one that the client has not made yet: the mail stays on
  // the server, and no error is shown.
  DeleteFilePath(ann_.MailFolder("Inbox") + "DFile");
  Transfers transfers;
  transfers.Check();
  PumpMessages();
  EXPECT_TRUE(transfers.observer.errors.empty());
  EXPECT_EQ(mailbox.size(), 1u);
  ann_.Save();
  transfers.Check();
  EXPECT_EQ(Subjects(), Texts{"A"});

  // The same file is missing again, but now the inbox holds a mail, so this is an error and not a
  // new account.
  DeleteFilePath(ann_.MailFolder("Inbox") + "DFile");
  transfers.Check();
  PumpMessages();
  EXPECT_EQ(transfers.observer.errors, Texts{"Error -- file I/O"}) << "an inbox with mail has lost it";
}

TEST_F(MailActionsTest, BringNoMailTwiceThatNeedsNotStayOnTheServerAnyMore) {
  std::vector<Mail> mailbox = {MakeMail("A")};
  File index;
  const ScriptedServer server(Serve(mailbox, {{"USER", [&](ServerTalk& talk) {
                                                 // Gives the index free once the session has begun:
                                                 // the relay finds it locked at the start and open
                                                 // later on.
                                                 index.Close();
                                                 talk.Say("+OK\r\n");
                                               }}}));
  account_.popPort = static_cast<int16_t>(server.Port());
  account_.leaveOnServer = true;
  ann_.Save();
  Transfers().Check();
  account_.leaveOnServer = false;
  ann_.Save();
  mailbox.push_back(MakeMail("B"));
  ASSERT_EQ(index.Open(ann_.MailFolder("Inbox") + "DFile", FileAccess::kRead, FileShare::kNone,
                       FileCreate::kOpenExisting),
            FileError::kNone);
  // Each check has a Transfers of its own, so what was fetched before has to be known from the
  // disk. A is not brought again; one mail is left on the server, and the third check removes it
  // without filing it twice.
  Transfers().Check();
  EXPECT_EQ(Subjects(), (Texts{"A", "B"})) << "though the client had the inbox for itself";
  EXPECT_EQ(mailbox.size(), 1u);
  Transfers().Check();
  EXPECT_EQ(Subjects(), (Texts{"A", "B"}));
  EXPECT_TRUE(mailbox.empty());
}

// A check that has everything to do is killed before each of its steps that somebody else could notice. The
// next one brings what is missing; only the mail that was being filed may be there twice.
TEST_F(MailActionsTest, LoseNoMailWhenTheProgramIsKilled) {
  ann_.sendReceive = {.skipLargeMessages = true, .sizeLimitKilobytes = 1};
  std::vector<Mail> mailbox = {MakeMail("large")};
  // Now above the limit of one kilobyte, so the first check brings only a part. Once the rest is
  // asked for and A is added, the next check has to complete one mail, fetch another and delete
  // both from the server.
  mailbox[0].text += std::string(2000, 'x') + "\r\n";
  const ScriptedServer server(Serve(mailbox));
  account_.popPort = static_cast<int16_t>(server.Port());
  ann_.Save();
  const auto check = [] { Transfers().Check(); };
  RunApart(check);
  AskForTheRest();
  mailbox.push_back(MakeMail("A"));
  const std::vector<Mail> mails = mailbox;
  // With the separator at its end, "x/Inbox/" becomes "x/Inbox" by the first parent_path and "x"
  // by the second.
  const std::filesystem::path folder =
      std::filesystem::path(HostPath(ann_.MailFolder("Inbox"))).parent_path().parent_path();
  const std::filesystem::path before = HostPath(home_.Path("before"));
  std::filesystem::copy(folder, before, std::filesystem::copy_options::recursive);

  int step = 0;
  // Every round starts from the same folders and mailbox and is killed one change later than the
  // round before. The round in which the check gets through is still examined, then the loop ends.
  for (bool isKilled = true; isKilled; step++) {
    SCOPED_TRACE(step);
    std::filesystem::remove_all(folder);
    std::filesystem::copy(before, folder, std::filesystem::copy_options::recursive);
    mailbox = mails;
    isKilled = KillBeforeChange(step, check);
    RunApart(check);
    Texts subjects = Subjects();
    // Two mails, and after a kill one more, if it hit while a mail was being filed.
    EXPECT_LE(subjects.size(), isKilled ? 3u : 2u);
    subjects.erase(std::unique(subjects.begin(), subjects.end()), subjects.end());
    EXPECT_EQ(subjects, (Texts{"A", "large"}));
    EXPECT_TRUE(mailbox.empty());
    for (const char* left : {"*.QIM", "TODELETE.DA?", "DOWNLOAD.DA?"}) {
      EXPECT_TRUE(FindFiles(ann_.MailFolder("BckgWork") + left)->empty()) << left;
    }
  }
  // The last round, without a kill, is counted too, so this asks for at least 25 kills. Far fewer
  // would mean that the check had not done all its steps.
  EXPECT_GT(step, 25);
}

}  // namespace
}  // namespace lark
