/*
 * Runs the relay against a scripted desktop client, mail servers, message boxes and a dial-up
 * service, and judges it by what they see. A test first shapes the settings of ann_ and account_,
 * then hands Run a function that plays the client, and afterwards often compares connection
 * counts, mail folders or the state of the line. To catch the relay in the middle of a transfer, a
 * server waits on a promise or stays silent while the client asks for more. Such a promise must be
 * kept before the client waits for the relay to become idle, or the transfer can't end.
 */
#include "relay/lk_backgrnd.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "foundation/mac_date.h"
#include "foundation/message_pump.h"
#include "platform/clock.h"
#include "platform/dialup.h"
#include "platform/message_box_test_support.h"
#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/peer_process_test_support.h"
#include "prefs/data_folders.h"
#include "relay/relay_test_support.h"
#include "standin/mail_folder.h"
#include "store/base_dir_file.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

// The test of requested mail copies the uid from here into its directory record, so that the
// server and the record mean the same message.
const std::vector<Mail> kOneMail = {{"A", "From: bob@lark.example\r\nSubject: Lunch\r\n\r\nAt noon?\r\n"}};

// An empty mailbox, whose server says nothing until it may go on.
ScriptedServer::Dialogue HeldPop3Server(std::promise<void>& mayGoOn) {
  // A promise gives out its future once, so it is fetched here and not at each connection. The
  // shared kind can be copied along with the dialogue and waited on repeatedly: after set_value,
  // later connections go straight through.
  return [goOn = mayGoOn.get_future().share()](ServerTalk& talk) {
    goOn.wait();
    Pop3Server({}, "+OK\r\n", {})(talk);
  };
}

// Turns the relay away with a temporary refusal instead of a greeting. The connection is counted,
// which is what the tests look at, but no mail gets delivered.
void PutOff(ServerTalk& talk) { talk.Say("421 not now\r\n"); }

TEST_F(RelayTest, AnswersEachCommandByItsTable) {
  // Working offline, and with no account in the general check, the relay starts nothing by itself,
  // so the answers depend on the commands alone.
  ann_.system.workOnline = false;
  account_.checkWithAll = false;
  struct Case {
    uint32_t code;
    uint32_t answer;
  };
  // The order counts: 400 is asked on both sides of 402 and changes from 300, somebody logged in,
  // to 301, nobody. The commands after that still give their fixed answers, because the table
  // doesn't ask whether the work could be done.
  const Case cases[] = {{101, 201}, {250, 4}, {400, 300}, {401, 0}, {402, 4}, {400, 301},  {502, 4},
                        {503, 4},   {504, 4}, {505, 4},   {506, 4}, {507, 4}, {508, 4},    {509, 4},
                        {510, 4},   {511, 0}, {512, 1},   {513, 4}, {514, 4}, {515, 1500}, {516, 4},
                        {517, 4},   {518, 4}, {519, 4},   {520, 4}, {521, 4}, {522, 0},    {0, 0}};
  const int exitCode = Run([&](DesktopClient& client) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.code);
      EXPECT_EQ(client.Ask(static_cast<RelayCommand>(c.code)), c.answer);
    }
    // Logging out leaves the stored name alone, so the block names ann although nobody is logged
    // in by now.
    SharedText forTicker("DOZOLoggedUserData", 512);
    EXPECT_EQ(ReadUserName(forTicker), "ann");
  });
  EXPECT_EQ(exitCode, 0);
}

// No command is given here. The login itself posts a check for a user who works online, in
// FollowOnlineSetting.
TEST_F(RelayTest, FetchesMailAfterTheLoginAndTellsOfIt) {
  const ScriptedServer server(Pop3Server(kOneMail, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return Told(client).starts_with("208 205 "); }, kPatience));
    // The folder is read after this, when the relay no longer writes to it.
    EXPECT_TRUE(WaitUntilIdle(client));
  });
  const std::vector<ClientMail> inbox = ReadMailFolder(ann_.MailFolder("Inbox"));
  ASSERT_EQ(inbox.size(), 1u);
  EXPECT_EQ(inbox[0].subject, "Lunch");
}

// The server holds the first check until the client has asked for everything else.
TEST_F(RelayTest, PutsOffWhatComesDuringATransferAndThenDoesItInOrder) {
  std::promise<void> mayGoOn;
  const std::shared_future<void> goOn = mayGoOn.get_future().share();
  std::string order;
  const ScriptedServer pop([&](ServerTalk& talk) {
    // Each server adds its word on connection, so the string is the order in which the relay came
    // to them. It grows from "check " to "check send " and then "check send check ".
    order += "check ";
    // Holds the first connection alone: at the second check the string is already longer.
    if (order == "check ") goOn.wait();
    Pop3Server({}, "+OK\r\n", {})(talk);
  });
  const ScriptedServer smtp([&](ServerTalk& talk) {
    order += "send ";
    PutOff(talk);
  });
  account_.popPort = static_cast<int16_t>(pop.Port());
  account_.smtpPort = static_cast<int16_t>(smtp.Port());
  ann_.system.workOnline = false;
  ann_.Save();
  WriteToBob();
  ScriptedBoxes boxes;
  boxes.Expect("", kAnswerOk);  // about the mail that the server puts off
  Run([&](DesktopClient& client) {
    // Told and not asked, because the answer to this command comes when the check is over, and the
    // check waits for this very function to go on.
    client.Tell(RelayCommand::kCheckMail);
    EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
    EXPECT_EQ(client.Ask(RelayCommand::kIsIdle), 0u);
    // The trial of an account fails during a transfer, but must neither stop the transfer nor make
    // the relay look idle.
    EXPECT_EQ(client.VerifyPopUser("ann", "x", "ann@127.0.0.1"), 201u);
    EXPECT_EQ(client.Ask(RelayCommand::kIsIdle), 0u) << "the transfer still runs";
    EXPECT_EQ(client.ReadCurrentCheck(), "ann Lee(inbox)");
    // The reload has to wait for the transfer, yet its answer is the same 0 as for one done at
    // once.
    EXPECT_EQ(client.Ask(RelayCommand::kReloadPrefs), 0u);
    EXPECT_EQ(client.Ask(RelayCommand::kCheckAndSend), 4u);
    EXPECT_EQ(client.Ask(RelayCommand::kSendMail), 4u);
    mayGoOn.set_value();
    EXPECT_TRUE(WaitUntilIdle(client));
  });
  // The check was asked for before the send but comes after it: what was put off runs in an order
  // of its own, not in that of the requests.
  EXPECT_EQ(order, "check send check ");
}

// At once, or when the transfer has ended.
TEST_F(RelayTest, DoesNothingMoreForAUserWhoHasLoggedOut) {
  struct Case {
    RelayCommand command;
    uint32_t argument;
    uint32_t answerMeanwhile;
  };
  // A plain log-out takes effect at once, so 301 is the answer while the transfer still runs. The
  // one combined with a stop waits in deferred_, so the user counts as logged in, 300, until the
  // transfer has ended.
  const Case cases[] = {{RelayCommand::kLogOut, 0, 301}, {RelayCommand::kStopRequest, kStopAndLogOut, 300}};
  ann_.system.workOnline = false;
  ann_.Save();
  WriteToBob();
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<uint32_t>(c.command));
    // A promise can be kept once, so each round needs its own, with servers to match.
    std::promise<void> mayGoOn;
    const ScriptedServer pop(HeldPop3Server(mayGoOn));
    const ScriptedServer smtp(PutOff);
    account_.popPort = static_cast<int16_t>(pop.Port());
    account_.smtpPort = static_cast<int16_t>(smtp.Port());
    Run([&](DesktopClient& client) {
      client.Tell(RelayCommand::kCheckMail);
      EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
      // Both are put off behind the held check, and the log-out has to throw them away.
      client.Ask(RelayCommand::kCheckAndSend);
      client.Ask(RelayCommand::kSendMail);
      client.Ask(c.command, c.argument);
      EXPECT_EQ(client.Ask(RelayCommand::kIsLoggedIn), c.answerMeanwhile);
      mayGoOn.set_value();
      EXPECT_TRUE(WaitUntilIdle(client));
      EXPECT_EQ(client.Ask(RelayCommand::kIsLoggedIn), 301u);
      // Asked for after the log-out, these must not reach the server either; the single connection
      // counted below is the first check.
      for (const RelayCommand late : {RelayCommand::kCheckAndSend, RelayCommand::kFetchRequested}) {
        client.Ask(late);
      }
    });
    EXPECT_EQ(pop.Connections(), 1);
    EXPECT_EQ(smtp.Connections(), 0);
  }
}

// Neither then nor when he comes back.
TEST_F(RelayTest, DoesNothingThatIsAskedForWhileNobodyIsLoggedIn) {
  const ScriptedServer first(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer second(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(first.Port());
  // In selections the main account goes by the number 0 and the added one by 7. Each has its own
  // server, so the counts tell which one was checked.
  AddAccount().popPort = static_cast<int16_t>(second.Port());
  ann_.system.workOnline = false;
  Run([&](DesktopClient& client) {
    client.Ask(RelayCommand::kLogOut);
    ChooseInMenu(MenuCommand::kWorkOnline);
    client.Ask(RelayCommand::kCheckMail);
    // Picked while nobody is there, this list is used up without a check. If it were kept, the
    // second server would get a connection after the next login.
    client.WriteSelection({"7/"});
    client.Ask(RelayCommand::kCheckSelected);
    // Several ticks of the relay's timer go by, so a check that was merely postponed would show.
    EXPECT_FALSE(client.WaitUntil([&] { return first.Connections() > 0; }, 3 * NewMailNotice::kTick));
    client.Ask(RelayCommand::kLogIn);
    // The one connection to the first server comes from this selection, which shows that the relay
    // does work again after the login.
    client.WriteSelection({"0/inbox"});
    client.Ask(RelayCommand::kCheckSelected);
  });
  EXPECT_EQ(first.Connections(), 1);
  EXPECT_EQ(second.Connections(), 0);
}

TEST_F(RelayTest, FilesMailForItsOwnerWhoeverLogsInMeanwhile) {
  std::promise<void> mayGoOn;
  // Stops in the middle of the session, at the answer to USER, when the relay is already fetching
  // for ann. The future can be fetched once, which is enough because a single connection is
  // expected.
  const ScriptedServer server(Pop3Server(kOneMail, "+OK\r\n", {{"USER", [&](ServerTalk& talk) {
                                                                  mayGoOn.get_future().wait();
                                                                  talk.Say("+OK\r\n");
                                                                }}}));
  account_.popPort = static_cast<int16_t>(server.Port());
  // The added account copies the port, so if ann's check went on to it, the server would see a
  // second connection.
  AddAccount();
  ClientUser bob("bob");
  bob.system.workOnline = false;
  bob.Save();
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    // Comes during the transfer and is therefore noted in deferred_. LoginUser takes the note
    // back, since it was meant for ann; otherwise the end of her transfer would log bob out.
    client.Ask(RelayCommand::kStopRequest, kStopAndLogOut);
    client.SetUser("bob");
    client.Tell(RelayCommand::kLogIn);
    EXPECT_TRUE(client.WaitForLogin(kPatience));
    mayGoOn.set_value();
    EXPECT_TRUE(WaitUntilIdle(client));
  });
  EXPECT_EQ(server.Connections(), 1) << "the rest was ann's";
  // The mail was fetched with ann's account and belongs in her folder, even though bob is the
  // current user by the time it arrives.
  EXPECT_EQ(ReadMailFolder(ann_.MailFolder("Inbox")).size(), 1u);
  EXPECT_EQ(ReadMailFolder(bob.MailFolder("Inbox")).size(), 0u);
}

// What ann has asked for is nothing for bob, who works offline.
TEST_F(RelayTest, DropsWhatWasToFollowWhenSomebodyElseLogsIn) {
  std::promise<void> mayGoOn;
  const ScriptedServer pop(HeldPop3Server(mayGoOn));
  const ScriptedServer smtp(PutOff);
  account_.popPort = static_cast<int16_t>(pop.Port());
  ClientUser bob("bob");
  // Bob gets the same POP3 server and a mail in his outbox, so that a check or a send left over
  // from ann would find something to do under his name and be counted.
  bob.accounts.mainAccount.popPort = account_.popPort;
  bob.accounts.mainAccount.smtpPort = static_cast<int16_t>(smtp.Port());
  bob.system.workOnline = false;
  bob.Save();
  PutIntoOutbox(bob.MailFolder("Outbox"),
                {.sender = {"Bob", "bob@lark.example"}, .recipients = {{"Ann", "ann@lark.example"}}});
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
    client.Ask(RelayCommand::kCheckAndSend);
    client.SetUser("bob");
    // LoginUser compares the new name with the stored one and clears the waiting check and send
    // when they differ.
    client.Tell(RelayCommand::kLogIn);
    EXPECT_TRUE(client.WaitForLogin(kPatience));
    mayGoOn.set_value();
    EXPECT_TRUE(WaitUntilIdle(client));
  });
  EXPECT_EQ(pop.Connections(), 1);
  EXPECT_EQ(smtp.Connections(), 0);
}

// The relay still waits for a file that the client holds.
TEST_F(RelayTest, DoesNothingForAUserWhoLogsOutDuringHisLogin) {
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  account_.periodicCheck = true;
  ann_.Save();
  const FileSpec message(PutIntoOutbox(
      ann_.MailFolder("Outbox"), {.sender = {"Ann", "ann@lark.example"}, .recipients = {{"Bob", "bob@x"}}}));
  // Builds the traces of a sending that was broken off: a directory record in BckgWork and an
  // empty file in the outbox, both named after the message. They give FinishInterruptedSending
  // something to complete during the login.
  DirectoryRecord sent;
  sent.SetState(DirectoryRecord::kInUse);
  sent.SetFileName("1.EML");
  WriteWholeFile(ann_.MailFolder("BckgWork") + message.GetName() + ".SND", std::string(sent.Bytes()));
  WriteWholeFile(ann_.MailFolder("Outbox") + message.GetName() + ".SEM", "");
  File sentMail;
  // Opened without sharing, the index of sent mail stays closed to the relay until Close below, so
  // the login gets stuck at this point.
  ASSERT_EQ(sentMail.Open(ann_.MailFolder("SentMail") + "DFile", FileAccess::kRead, FileShare::kNone,
                          FileCreate::kOpenExisting),
            FileError::kNone);
  Run([&](DesktopClient& client) {
    // Arrives while LoginUser is still inside FinishInterruptedSending. That is why LoginUser
    // looks at isLoggedIn_ once more before it follows the online setting; without that, the check
    // would start for a user who has left.
    client.Ask(RelayCommand::kLogOut);
    sentMail.Close();
    EXPECT_TRUE(WaitUntilIdle(client));
    // The account has a periodic check as well, so a few ticks of the timer are waited for, not
    // just the end of the login.
    EXPECT_FALSE(client.WaitUntil([&] { return server.Connections() > 0; }, 4 * NewMailNotice::kTick));
  });
}

TEST_F(RelayTest, StopsATransferAtOnceAndAllThatWasToFollow) {
  // A server that says nothing keeps the transfer open, so it can end quickly only by being
  // stopped.
  const ScriptedServer pop([](ServerTalk& talk) { talk.StaySilent(); });
  const ScriptedServer smtp([](ServerTalk& talk) { talk.StaySilent(); });
  account_.popPort = static_cast<int16_t>(pop.Port());
  account_.smtpPort = static_cast<int16_t>(smtp.Port());
  // The stop has three things to prevent: the check of this second account, and the check and the
  // send asked for below.
  AddAccount();
  ann_.Save();
  WriteToBob();
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
    client.Ask(RelayCommand::kCheckAndSend);
    const auto start = std::chrono::steady_clock::now();
    client.Ask(RelayCommand::kStopTransfer);
    EXPECT_TRUE(WaitUntilIdle(client));
    // Separates a real stop from a transfer that simply ran into its timeout.
    EXPECT_LT(std::chrono::steady_clock::now() - start, kAtOnce);
    EXPECT_FALSE(client.WaitUntil([&] { return pop.Connections() > 1; }, 3 * NewMailNotice::kTick));
  });
  EXPECT_EQ(smtp.Connections(), 0);
}

// The relay runs in the process of the test, so the signal raised here reaches it. It has to end
// with 0 although its server is still silent and the transfer would not end by itself.
TEST_F(RelayTest, EndsInOrderWithTheSessionWhateverRuns) {
  const ScriptedServer server([](ServerTalk& talk) { talk.StaySilent(); });
  account_.popPort = static_cast<int16_t>(server.Port());
  const int exitCode = Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    std::raise(SIGTERM);
    EXPECT_TRUE(client.WaitUntil([] { return !DesktopClient::IsRelayThere(); }, kAtOnce));
  });
  EXPECT_EQ(exitCode, 0);
}

// By default SIGPIPE ends a process. The test raises it directly, as a write to a pipe without a
// reader would, and the relay must still come to its regular end.
TEST_F(RelayTest, LivesOnWhenNobodyReadsItsMessages) {
  ann_.system.workOnline = false;
  EXPECT_EQ(Run([](DesktopClient&) { std::raise(SIGPIPE); }), 0);
}

// The desktop asks before it ends the session.
TEST_F(RelayTest, HoldsUpALogOffOnlyForMailOnItsWay) {
  // Asks the relay's window as the desktop does; 1 means that the session may end.
  const auto mayLogOff = [] {
    return SendMessage(FindWindow("VERerevide 3.7", ""), kWmQueryEndSession, 0, 0) == 1;
  };
  std::atomic<bool> isErrorShown = false;
  std::atomic<bool> isErrorRead = false;
  ScriptedBoxes boxes;
  boxes.Expect("stop the current message transfer", kAnswerYes);
  // Keeps the box open until the test has put its question. It pumps messages meanwhile, because
  // the relay has to answer the query while the box is still on the screen.
  boxes.Expect("Bad user name or password", [&](MessageBoxRequest&) {
    isErrorShown = true;
    while (!isErrorRead) WaitAndPump(milliseconds(50));
    return kAnswerOk;
  });
  // One server plays both parts: silent for the first connection, so that mail counts as being on
  // its way, and later refusing the password, so that an error box is left standing.
  std::atomic<bool> isSilent = true;
  const ScriptedServer server([&](ServerTalk& talk) {
    isSilent ? talk.StaySilent() : Pop3Server({}, "+OK\r\n", {{"PASS", Refuse}})(talk);
  });
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    // The user agrees to the stop, but the transfer is still winding up at that moment, so this
    // query is refused all the same.
    EXPECT_FALSE(mayLogOff());
    EXPECT_TRUE(WaitUntilIdle(client));
    EXPECT_EQ(Told(client), "") << "at the next log-in the relay works online again";
    isSilent = false;
    client.Tell(RelayCommand::kCheckMail);
    EXPECT_TRUE(client.WaitUntil([&] { return isErrorShown.load(); }, kPatience));
    // The transfer has failed and just its box is open, which is no reason to hold up the session.
    EXPECT_TRUE(mayLogOff());
    isErrorRead = true;
    EXPECT_TRUE(WaitUntilIdle(client));
  });
}

// Has one line, which is up as soon as it is dialled.
DialupLibrary MakeExchange(std::function<void(bool isUp)> onChange) {
  // Shared, because the functions of the library are copied and outlive this call, yet must agree
  // on the state of one line.
  const auto isUp = std::make_shared<std::atomic<bool>>(false);
  const auto set = [isUp, onChange](bool on) {
    *isUp = on;
    onChange(on);
    return 0u;
  };
  DialupLibrary library;
  // Reports no open connection, so the relay finds no line to use and has to dial for itself.
  library.RasEnumConnections = [](std::vector<DialupConnection>&) { return 0u; };
  // Returns before the relay hears that the line is up. The news comes later through a posted
  // message, which the window passes on to the notifier once before it destroys itself. The handle
  // 7 must be the same in both places.
  library.RasDial = [set](const DialupParameters&, const DialupNotifier& notify, DialupHandle& line) {
    line = 7;
    const WindowHandle exchange = CreateMessageWindow(
        "Exchange", "", [notify](WindowHandle window, uint32_t message, uint32_t, uint32_t) {
          if (message != kWmUser) return 0u;
          notify(7, kDialupConnected, 0);
          DestroyWindow(window);
          return 0u;
        });
    PostMessage(exchange, kWmUser, 0, 0);
    return set(true);
  };
  library.RasHangUp = [set](DialupHandle) { return set(false); };
  // Fails as soon as the line is down, so that a relay that still asks about it learns that it is
  // gone.
  library.RasGetConnectStatus = [isUp](DialupHandle, DialupStatus& status) {
    status.state = kDialupConnected;
    return *isUp ? 0u : 1u;
  };
  return library;
}

// Stands for the machine's dial-up service while it lives, and counts the calls.
struct Exchange {
  Exchange() {
    // The callback keeps a pointer to this object. The atomic members make the struct impossible
    // to copy or move, so the pointer stays good until the destructor takes the library away.
    SetDialupLibrary(MakeExchange([this](bool on) {
      isUp = on;
      // A bool adds 1 or 0, so dialling counts and hanging up doesn't: one transfer that dials and
      // hangs up makes one call.
      calls += on;
    }));
  }
  ~Exchange() { SetDialupLibrary(std::nullopt); }

  std::atomic<bool> isUp = false;
  std::atomic<int> calls = 0;
};

TEST_F(RelayTest, HangsUpHoweverATransferEnds) {
  const Exchange exchange;
  UseDialUp();

  struct Case {
    const char* what;
    bool isSilent;
    RelayCommand then;
  };
  // In the first and the last row kIsIdle is a question that changes nothing. The last row leaves
  // the transfer hanging when the client's part is over, so that the end of the program has to
  // bring the line down.
  const Case cases[] = {{"nothing to send", false, RelayCommand::kIsIdle},
                        {"stopped", true, RelayCommand::kStopTransfer},
                        {"the user logs out", false, RelayCommand::kLogOut},
                        {"the program ends", true, RelayCommand::kIsIdle}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::promise<void> isAsked;
    const ScriptedServer server([&](ServerTalk& talk) {
      if (c.isSilent) talk.StaySilent();
      // The server waits until the command has been given, so that it surely falls into the
      // transfer.
      isAsked.get_future().wait();
      Pop3Server({}, "+OK\r\n", {})(talk);
    });
    account_.popPort = static_cast<int16_t>(server.Port());
    Run([&](DesktopClient& client) {
      EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
      client.Ask(c.then);
      isAsked.set_value();
      // True for the last row alone: there the line is still in use at this point, and the check
      // after Run decides.
      const bool runsOn = c.isSilent && c.then == RelayCommand::kIsIdle;
      EXPECT_TRUE(runsOn || client.WaitUntil([&] { return !exchange.isUp; }, kPatience));
    });
    EXPECT_FALSE(exchange.isUp);
  }
  // One call for each of the four rows; a second one in a row would mean that the relay had
  // dialled again after hanging up.
  EXPECT_EQ(exchange.calls, 4);
}

// A second check is asked for in the middle of the first, and then nobody is there any more.
TEST_F(RelayTest, HangsUpWhenWhatWasPutOffIsDropped) {
  const Exchange exchange;
  UseDialUp();
  ann_.system.workOnline = false;
  const ScriptedServer server([&](ServerTalk& talk) {
    // Asked for from within the dialogue, this falls into the running check for certain and is put
    // off.
    DesktopClient::Tell(RelayCommand::kCheckAndSend);
    Pop3Server({}, "+OK\r\n", {})(talk);
  });
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    const size_t notices = client.Notices().size();
    const auto isAsked = [&] { return client.Notices().size() > notices; };
    // The client keeps quiet about the user, so the relay stays inside AskClientForLoggedUser. The
    // login is told and not asked, because this function has to go on while it waits.
    client.SetAnswersForUser(false);
    client.Tell(RelayCommand::kLogIn);
    EXPECT_TRUE(client.WaitUntil(isAsked, kPatience));
    // Messages that are sent get through while the relay waits for the name, so the check runs in
    // the middle of the login.
    client.Ask(RelayCommand::kCheckMail);
    EXPECT_TRUE(exchange.isUp) << "for the second check";
    // Answers in the client's place, with a name that stands for nobody. The login fails, LogOut
    // drops the second check, and as no transfer is running it hangs up the line kept for it.
    SharedText(kLoggedUserBlock, kClientBlockSize).Write("");
    EXPECT_TRUE(client.WaitUntil([&] { return !exchange.isUp; }, kAtOnce));
  });
}

// A check keeps the line for the mail to be sent. Without a user there is neither.
TEST_F(RelayTest, HangsUpWhateverWasAskedForWithoutAUser) {
  const Exchange exchange;
  UseDialUp();
  ann_.system.workOnline = false;
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    client.Ask(RelayCommand::kLogOut);
    // OnCommand503 returns before it changes whether the line is hung up, so this request leaves
    // no trace for the next transfer.
    client.Ask(RelayCommand::kCheckAndSend);
    client.Ask(RelayCommand::kLogIn);
    client.Ask(RelayCommand::kFetchRequested);
    EXPECT_FALSE(exchange.isUp);
  });
  // The single call belongs to the fetch after the login, which must also let go of the line.
  EXPECT_EQ(exchange.calls, 1);
}

// Bob's own settings say nothing about hanging up.
TEST_F(RelayTest, HangsUpWhenSomebodyWithoutDialUpLogsInDuringATransfer) {
  const Exchange exchange;
  UseDialUp();
  ClientUser bob("bob");
  bob.system.workOnline = false;
  bob.Save();
  std::promise<void> mayGoOn;
  const ScriptedServer server(HeldPop3Server(mayGoOn));
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    client.SetUser("bob");
    client.Tell(RelayCommand::kLogIn);
    EXPECT_TRUE(client.WaitForLogin(kPatience));
    mayGoOn.set_value();
    EXPECT_TRUE(WaitUntilIdle(client));
    EXPECT_FALSE(exchange.isUp);
  });
  EXPECT_FALSE(exchange.isUp);
}

// The relay forgets whether the user before him wanted to keep the line.
TEST_F(RelayTest, HangsUpAfterTheFirstTransferOfAUser) {
  const Exchange exchange;
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  ClientUser bob("bob");
  bob.accounts.mainAccount.popPort = account_.popPort;
  UseDialUp();
  ann_.system.workOnline = bob.system.workOnline = false;
  bob.Save();
  Run([&](DesktopClient& client) {
    // Ann returns after bob, so the change is tried from a user with dial-up to one without and
    // back. The two calls are those of ann's two rounds.
    for (const char* user : {"ann", "bob", "ann"}) {
      client.SetUser(user);
      client.Ask(RelayCommand::kLogIn);
      client.Ask(RelayCommand::kFetchRequested);
      EXPECT_FALSE(exchange.isUp) << user;
      // Makes the last choice about the line before the next user comes, who must not inherit it.
      // The outbox is empty, so it doesn't dial.
      client.Ask(RelayCommand::kSendMail);
    }
  });
  EXPECT_EQ(exchange.calls, 2);
}

TEST_F(RelayTest, DialsToTryAnAccountThoughItsUserHasNoLine) {
  std::string changes;
  // Records the order of events, not just their number, which is why Exchange isn't used here.
  SetDialupLibrary(MakeExchange([&](bool on) { changes += on ? "up " : "down "; }));
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  ann_.system.workOnline = false;
  Run([&](DesktopClient& client) {
    // A check before and one after the trial, both without a line of their own: the entry "Office"
    // holds for the trial and must not stick to ann.
    client.Ask(RelayCommand::kCheckAndSend);
    EXPECT_TRUE(WaitUntilIdle(client));
    const std::string address = "bob@127.0.0.1:" + std::to_string(server.Port());
    EXPECT_EQ(client.VerifyPopUser("bob", "x", address, "Office"), 200u);
    client.Ask(RelayCommand::kCheckAndSend);
  });
  EXPECT_EQ(changes, "up down ");
  // The library refers to a local variable of this test, and there is no Exchange whose destructor
  // would remove it.
  SetDialupLibrary(std::nullopt);
}

TEST_F(RelayTest, DialsOnceForAllAccounts) {
  Exchange exchange;
  UseDialUp();
  ann_.system.workOnline = false;
  const ScriptedServer pop(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer smtp(PutOff);
  account_.popPort = static_cast<int16_t>(pop.Port());
  account_.smtpPort = static_cast<int16_t>(smtp.Port());
  AddAccount();
  ann_.Save();
  // Both accounts need a mail, or the send would have one connection to make and prove nothing
  // about sharing the line.
  for (const int32_t account : {0, 7}) WriteToBob(account);
  ScriptedBoxes boxes;
  boxes.Expect("", kAnswerOk);
  Run([&](DesktopClient& client) {
    for (const RelayCommand command : {RelayCommand::kSendMail, RelayCommand::kFetchRequested}) {
      // Starts the count afresh for each command: two accounts are served each time, but with one
      // call.
      exchange.calls = 0;
      client.Ask(command);
      EXPECT_TRUE(WaitUntilIdle(client));
      EXPECT_EQ(exchange.calls, 1);
      EXPECT_FALSE(exchange.isUp);
    }
  });
  EXPECT_EQ(pop.Connections(), 2);
  EXPECT_EQ(smtp.Connections(), 2);
}

TEST_F(RelayTest, ChecksAndSendsWhatTheClientPickedOverOneLine) {
  const Exchange exchange;
  UseDialUp();
  ann_.system.workOnline = false;
  const ScriptedServer pop(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer smtp(PutOff);
  const ScriptedServer smtpOfOther(PutOff);
  // Both accounts have mail waiting, each with a server of its own, so mail sent for the account
  // that wasn't picked would show up in its count.
  account_.smtpPort = static_cast<int16_t>(smtpOfOther.Port());
  AccountRecord& picked = AddAccount();
  picked.popPort = static_cast<int16_t>(pop.Port());
  picked.smtpPort = static_cast<int16_t>(smtp.Port());
  ann_.Save();
  for (const int32_t account : {0, 7}) WriteToBob(account);
  ScriptedBoxes boxes;
  boxes.Expect("not now", kAnswerOk);
  Run([&](DesktopClient& client) {
    client.WriteSelection({"7/"});
    client.Ask(RelayCommand::kCheckAndSendSelected);
    EXPECT_FALSE(exchange.isUp);
  });
  // CheckAndSendSelected keeps the line after the check, so the send finds it open. With a line
  // for each half there would be two calls.
  EXPECT_EQ(exchange.calls, 1);
  EXPECT_EQ(pop.Connections(), 1);
  EXPECT_EQ(smtp.Connections(), 1);
  EXPECT_EQ(smtpOfOther.Connections(), 0);
}

TEST_F(RelayTest, KeepsTheLineForAllThatATransferHasPutOff) {
  const Exchange exchange;
  UseDialUp();
  ann_.system.workOnline = false;
  std::promise<void> mayGoOn;
  const ScriptedServer pop(HeldPop3Server(mayGoOn));
  account_.popPort = static_cast<int16_t>(pop.Port());
  Run([&](DesktopClient& client) {
    client.Tell(RelayCommand::kCheckMail);
    EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
    // Falls into the held check and is put off. That check must leave the line up when it ends, so
    // two connections go over one call.
    client.Ask(RelayCommand::kCheckAndSend);
    mayGoOn.set_value();
    EXPECT_TRUE(WaitUntilIdle(client));
    EXPECT_FALSE(exchange.isUp);
  });
  EXPECT_EQ(pop.Connections(), 2);
  EXPECT_EQ(exchange.calls, 1);
}

// The program that HangsUpWhenItIsEndedWithinACall watches.
TEST_F(RelayTest, DISABLED_EndsWithinACall) {
  std::atomic<bool> isEnding = false;
  SetDialupLibrary(MakeExchange([&](bool isUp) {
    if (isUp) return;
    // Done by hand, because _exit runs no destructors and the temporary home would stay on the
    // disk.
    std::filesystem::remove_all(HostPath(home_.Path()));
    _exit(isEnding ? 0 : 1);
  }));
  const WindowHandle screen =
      CreateMessageWindow("Screen", "", [&](WindowHandle, uint32_t message, uint32_t, uint32_t) {
        // Handles the message as a library would that ends the program from within a call:
        // std::exit runs in the middle of the relay's message handling, with the transfer still
        // open.
        isEnding = message == kWmUser;
        if (isEnding) std::exit(1);
        return 0u;
      });
  const ScriptedServer server([](ServerTalk& talk) { talk.StaySilent(); });
  account_.popPort = static_cast<int16_t>(server.Port());
  UseDialUp();
  Run([&](DesktopClient& client) {
    client.WaitUntil([&] { return server.Connections() == 1; }, kPatience);
    PostMessage(screen, kWmUser, 0, 0);
    // Just gives the posted message time to end the process.
    client.WaitUntil([] { return false; }, kPatience);
  });
}

// As Qt ends it when the X server is gone.
TEST(LkBackgrnd, HangsUpWhenItIsEndedWithinACall) {
  // Needs no relay of its own; it starts the test above in another process and looks at how that
  // ended.
  EXPECT_TRUE(PeerProcess("RelayTest.DISABLED_EndsWithinACall").WaitForEnd());
}

TEST_F(RelayTest, ChecksWhenOnlyRequestedMailOrOneInboxIsAskedFor) {
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  // The login makes the first connection and each command adds one. The counts can be read right
  // after Ask, since the command has run by the time its answer comes.
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    EXPECT_TRUE(WaitUntilIdle(client));
    client.Ask(RelayCommand::kFetchRequested);
    EXPECT_EQ(server.Connections(), 2);
    client.Ask(RelayCommand::kCheckInbox);
    EXPECT_EQ(server.Connections(), 3);
  });
}

TEST_F(RelayTest, FetchesRequestedMailAlsoForAnAccountThatIsNotCheckedWithAll) {
  const ScriptedServer first(Pop3Server(kOneMail, "+OK\r\n", {}));
  const ScriptedServer second(Pop3Server(kOneMail, "+OK\r\n", {}));
  ann_.system.workOnline = false;
  // Comes before AddAccount, which copies it, so neither account takes part in the general check
  // and the request alone can bring the second one in.
  account_.checkWithAll = false;
  account_.popPort = static_cast<int16_t>(first.Port());
  AddAccount().popPort = static_cast<int16_t>(second.Port());
  ann_.Save();
  // Marks the mail in the inbox of account 7 as partly there and wanted whole. HoldsRequest asks
  // for a record that isn't free, has the flag kFetchWhole and names a uid, so each of these must
  // be set.
  DirectoryRecord partial;
  partial.SetState(DirectoryRecord::kInUse);
  partial.SetFileName("1.EML");
  partial.SetUid(kOneMail[0].uid);
  partial.Set(DirectoryRecord::kPartial);
  partial.Set(DirectoryRecord::kFetchWhole);
  EXPECT_TRUE(BaseDirFile(ann_.MailFolder("Inbox", 7), "DFile").Append(partial));
  Run([](DesktopClient& client) { client.Ask(RelayCommand::kFetchRequested); });
  EXPECT_EQ(first.Connections(), 0) << "its inbox holds no request";
  const std::vector<ClientMail> inbox = ReadMailFolder(ann_.MailFolder("Inbox", 7));
  // Still one mail: the whole one takes the place of the part.
  ASSERT_EQ(inbox.size(), 1u);
  EXPECT_EQ(inbox[0].subject, "Lunch");
}

TEST_F(RelayTest, KeepsATransferWhoseStopTheUserDeclines) {
  std::atomic<bool> wasAsked = false;
  ScriptedBoxes boxes;
  boxes.Expect("stop the current message transfer", [&](MessageBoxRequest&) {
    wasAsked = true;
    return kAnswerNo;
  });
  const ScriptedServer server([](ServerTalk& talk) { talk.StaySilent(); });
  account_.popPort = static_cast<int16_t>(server.Port());
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == 1; }, kPatience));
    // Ann works online, so this choice would take her offline, and the relay first asks about the
    // transfer that is in the way.
    ChooseInMenu(MenuCommand::kWorkOnline);
    EXPECT_TRUE(client.WaitUntil([&] { return wasAsked.load(); }, kPatience));
    // With the answer no, both have to stay as they were, the transfer and the online state.
    EXPECT_EQ(client.Ask(RelayCommand::kIsIdle), 0u);
    EXPECT_EQ(Told(client), "") << "the relay still works online";
  });
}

// Also for a user who has only now gone online.
TEST_F(RelayTest, ChecksWhenItIsTimeAndOnlyOnce) {
  constexpr int kMinutes = 15;
  // Time stands still unless the test moves it, so the time of the next check can be compared
  // exactly.
  FakeClock clock(1'800'000'000'000);
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {}));
  account_.popPort = static_cast<int16_t>(server.Port());
  account_.periodicCheck = true;
  account_.checkMinutes = kMinutes;
  ann_.system.workOnline = false;
  const auto nextCheckIs = [](const DesktopClient& client, uint32_t time) {
    const DesktopClient::Notice& last = client.Notices().back();
    return last.isStatus && last.code == 1 && last.value == time;
  };
  Run([&](DesktopClient& client) {
    // Going online brings the first check by itself; the second one is due to the clock.
    ChooseInMenu(MenuCommand::kWorkOnline);
    for (int checks = 1; checks <= 2; ++checks) {
      EXPECT_TRUE(client.WaitUntil([&] { return server.Connections() == checks; }, kPatience));
      // The clock hasn't moved since the check, so the relay must name a moment 15 * 60 = 900
      // seconds from now.
      const uint32_t next = GetMacEpochTime() + kMinutes * 60;
      EXPECT_TRUE(client.WaitUntil([&] { return nextCheckIs(client, next); }, kPatience));
      // The timer goes on ticking, but without an advance of the clock nothing may be due.
      EXPECT_FALSE(client.WaitUntil([&] { return server.Connections() > checks; }, 3 * NewMailNotice::kTick));
      clock.Advance(kMinutes * 60'000);
    }
  });
}

// The check of the folder, which is asked for at the login, isn't one of the inbox.
TEST_F(RelayTest, ChecksAnInboxWhenItIsDueThoughOneOfItsFoldersWasJustChecked) {
  std::atomic<int> inboxChecks = 0;
  std::atomic<int> folderChecks = 0;
  const ScriptedServer server([&](ServerTalk& talk) {
    // Each connection first counts for the inbox. If the relay then selects a folder with XSEL,
    // the count is moved over to the folder.
    ++inboxChecks;
    const auto select = [&](ServerTalk& session) {
      --inboxChecks;
      ++folderChecks;
      session.Say("+OK\r\n");
    };
    Pop3Server({}, "+OK\r\n", {{"XSEL", select}})(talk);
  });
  account_.popPort = static_cast<int16_t>(server.Port());
  // Takes the inbox out of the general check while its folder stays in, so the login asks for the
  // folder and the inbox has to wait for its own time.
  account_.checkWithAll = false;
  account_.periodicCheck = true;
  account_.subMailboxes = {{.id = "F1", .name = "news", .subscribed = true, .checkWithAll = true}};
  Run([&](DesktopClient& client) {
    EXPECT_TRUE(client.WaitUntil([&] { return folderChecks == 2; }, kPatience));
    EXPECT_TRUE(WaitUntilIdle(client));
    // The check of the folder at the login must not pass for one of the inbox, which would then
    // seem to have been done.
    EXPECT_EQ(inboxChecks, 1);
  });
}

// One account is due every 5 minutes, one every 15, and one has no times of its own.
TEST_F(RelayTest, ChecksAnAccountWithAnIntervalOnlyWhenItIsDue) {
  FakeClock clock(1'800'000'000'000);
  const ScriptedServer often(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer seldom(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer withOthers(Pop3Server({}, "+OK\r\n", {}));
  const auto add = [this](const ScriptedServer& server, int16_t minutes) {
    // Copies account_ before it gets its own times and port below, so each added account has just
    // what is set here.
    AccountRecord account = account_;
    account.id = static_cast<int32_t>(ann_.accounts.otherAccounts.size()) + 1;
    account.popPort = static_cast<int16_t>(server.Port());
    account.periodicCheck = minutes != 0;
    account.checkMinutes = minutes;
    ann_.accounts.otherAccounts.push_back(account);
  };
  add(seldom, 15);
  add(withOthers, 0);
  // Shares the server with the account before, but loses its host in the next line, so the
  // connections there come from the account without times.
  add(withOthers, 5);
  ann_.accounts.otherAccounts.back().popHost = "";  // nowhere to look, and no error box about it
  const ScriptedBoxes noBoxes;
  account_.popPort = static_cast<int16_t>(often.Port());
  account_.periodicCheck = true;
  account_.checkMinutes = 5;
  Run([&](DesktopClient& client) {
    for (int checks = 1; checks <= 4; ++checks) {
      EXPECT_TRUE(client.WaitUntil([&] { return withOthers.Connections() == checks; }, kPatience));
      EXPECT_TRUE(WaitUntilIdle(client));
      EXPECT_EQ(often.Connections(), checks);
      // The clock stands at 0, 5, 10 and 15 minutes in the four rounds, so the account with 15
      // minutes is due in the first and the fourth. The one without times goes along whenever
      // others are checked.
      EXPECT_EQ(seldom.Connections(), checks < 4 ? 1 : 2);
      clock.Advance(5 * 60'000);
    }
  });
}

TEST_F(RelayTest, StaysLoggedOutWhenTheClientDoesNotSayWho) {
  FakeClock clock(1'800'000'000'000);
  Run(
      [&](DesktopClient& client) {
        // Code 209 is the question for the user. The client gets it but doesn't answer, because of
        // the false at the end of this call.
        const auto isAsked = [&] { return !client.Notices().empty() && client.Notices().back().code == 209; };
        EXPECT_TRUE(client.WaitUntil(isAsked, kPatience));
        EXPECT_EQ(client.Ask(RelayCommand::kIsLoggedIn), 301u) << "answers even while it waits itself";
        // One millisecond past the 30000 that AskClientForLoggedUser is ready to wait, so it gives
        // up with an empty name.
        clock.Advance(30'001);
        EXPECT_TRUE(WaitUntilIdle(client));
        EXPECT_EQ(client.Ask(RelayCommand::kCheckAndSend), 4u);
        client.SetAnswersForUser(true);
        // The failed attempt must not stand in the way of a later one, so isAskingForUser_ has to
        // be false again.
        client.Tell(RelayCommand::kLogIn);
        EXPECT_TRUE(client.WaitForLogin(kPatience));
      },
      false);
}

// Ask blocks the client until the login is over, while the login waits for the client to name the
// user. It gets through because the relay, after 500 milliseconds, sends its question instead of
// posting it.
TEST_F(RelayTest, LogsInThoughTheClientWaitsForIt) {
  ann_.system.workOnline = false;
  Run([](DesktopClient& client) {
    client.Ask(RelayCommand::kLogOut);
    EXPECT_EQ(client.Ask(RelayCommand::kLogIn), 4u);
    EXPECT_EQ(client.Ask(RelayCommand::kIsLoggedIn), 300u);
  });
}

TEST_F(RelayTest, TakesNobodyFromDamagedSettings) {
  ann_.system.workOnline = false;
  ann_.Save();
  const std::string accounts = ann_.MailFolder("..\\LK Pro Relaymate Prefs") + "Accounts";
  ScriptedBoxes boxes;
  boxes.Expect("settings of the current user", kAnswerOk);
  Run([&](DesktopClient& client) {
    client.Ask(RelayCommand::kLogOut);
    const std::string sound = ReadWholeFile(accounts).value();
    // Cuts the file in half, so that it is there but can't be read as settings.
    WriteWholeFile(accounts, sound.substr(0, sound.size() / 2));
    client.SetUser("ann");
    client.Tell(RelayCommand::kLogIn);
    EXPECT_FALSE(client.WaitForLogin(kPatience));
    // A valid list reaches a relay without a user; the command has to give up before it touches an
    // account.
    client.WriteSelection({"0/"});
    EXPECT_EQ(client.Ask(RelayCommand::kSendSelected), 4u) << "there is nobody to send for";
    WriteWholeFile(accounts, sound);
    // With the file restored the same user can log in, so nothing of the failure may be left over.
    client.SetUser("ann");
    client.Tell(RelayCommand::kLogIn);
    EXPECT_TRUE(client.WaitForLogin(kPatience));
  });
}

// The client stands still while it waits, and may hide the box.
TEST_F(RelayTest, AnswersTheClientBeforeTheUserHasReadOfDamagedSettings) {
  ann_.system.workOnline = false;
  std::atomic<bool> isAnswered = false;
  ScriptedBoxes boxes;
  boxes.Expect("settings of the current user", [&](MessageBoxRequest&) {
    // The box can be answered only after Ask below has returned. A relay that showed it before
    // giving its answer would run this wait to its end and fail the test.
    EXPECT_TRUE(DesktopClient::WaitUntil([&] { return isAnswered.load(); }, kPatience));
    return kAnswerOk;
  });
  Run([&](DesktopClient& client) {
    WriteWholeFile(ann_.MailFolder("..\\LK Pro Relaymate Prefs") + "Accounts", "no settings");
    client.Ask(RelayCommand::kReloadPrefs);
    isAnswered = true;
  });
}

TEST_F(RelayTest, ChecksOnlyWhatTheClientPicked) {
  // So slow that meanwhile the relay looks whether other checks are due.
  const auto takeYourTime = [](ServerTalk& talk) {
    std::this_thread::sleep_for(2 * NewMailNotice::kTick);
    talk.Say("+OK\r\n");
  };
  const ScriptedServer first(Pop3Server({}, "+OK\r\n", {}));
  const ScriptedServer second(Pop3Server({}, "+OK\r\n", {{"USER", takeYourTime}}));
  account_.popPort = static_cast<int16_t>(first.Port());
  AddAccount().popPort = static_cast<int16_t>(second.Port());
  ann_.system.workOnline = false;
  Run([&](DesktopClient& client) {
    // No list has been written, so TakeSelection turns back at its event.
    client.Ask(RelayCommand::kCheckSelected);
    EXPECT_EQ(second.Connections(), 0) << "nothing picked yet";
    for (int checks = 1; checks <= 2; ++checks) {
      // Written anew for each round, because a list counts for one command.
      client.WriteSelection({"7/inbox"});
      client.Ask(RelayCommand::kCheckSelected);
      EXPECT_EQ(second.Connections(), checks);
    }
    // Changes a single bit of the last list and sets the event by hand, so the relay believes in a
    // new list, reads it and has to reject it.
    TSharedMem("LKBGSelectionGlobalData", 4096).Bytes()[10] ^= 1;
    TEvent("LKBGSelectionGlobalData", false).Set();
    client.Ask(RelayCommand::kCheckSelected);
    EXPECT_EQ(second.Connections(), 2) << "a damaged list picks nothing";
  });
  EXPECT_EQ(first.Connections(), 0);
}

TEST_F(RelayTest, SendsOnlyWhatTheClientPickedAlsoWhenATransferPutsItOff) {
  const ScriptedServer smtp(PutOff);
  account_.smtpPort = static_cast<int16_t>(smtp.Port());
  // Without a host, a check of the picked account makes no connection. Its outbox is empty as
  // well, and the mail waiting in the main account is what must not be sent.
  AddAccount().popHost = "";
  ann_.system.workOnline = false;
  ann_.Save();
  WriteToBob();
  for (const RelayCommand command : {RelayCommand::kSendSelected, RelayCommand::kCheckSelected}) {
    std::promise<void> mayGoOn;
    const ScriptedServer pop(HeldPop3Server(mayGoOn));
    account_.popPort = static_cast<int16_t>(pop.Port());
    Run([&](DesktopClient& client) {
      client.Tell(RelayCommand::kCheckMail);
      EXPECT_TRUE(client.WaitUntil([&] { return pop.Connections() == 1; }, kPatience));
      // The list arrives during the check of another account. It has to be remembered together
      // with the command, for a send without it would cover the main account too.
      client.WriteSelection({"7/"});
      client.Ask(command);
      mayGoOn.set_value();
      EXPECT_TRUE(WaitUntilIdle(client));
    });
    EXPECT_EQ(smtp.Connections(), 0);
  }
}

// After the time between two checks, which is 15 minutes where none is set. Here the ticks come at once.
TEST_F(RelayTest, ErrorBoxesCloseThemselves) {
  std::atomic<bool> isClosed = false;
  const auto waitUntilClosed = [&](MessageBoxRequest& request) {
    // The ticks are half a second apart, so 15 minutes are 1800 of them, sent here without delay.
    constexpr int kTicksOfAMinute = 120;
    request.whenClosed = [&] { isClosed = true; };
    int minutes = 0;
    // The limit of 20 ends the loop should the box never close, and the comparison below then
    // fails.
    for (; !isClosed && minutes < 20; ++minutes) {
      for (int i = 0; i < kTicksOfAMinute; ++i) {
        SendMessage(FindWindow("LkBgTimerWindow", ""), kWmTimer, 200, 0);
      }
      PumpMessages();
    }
    EXPECT_EQ(minutes, 15);
    return kAnswerOk;
  };
  const ScriptedServer server(Pop3Server({}, "+OK\r\n", {{"PASS", Refuse}}));
  account_.popPort = static_cast<int16_t>(server.Port());
  account_.checkMinutes = 0;
  // Once with the check timer that works online, and once for a user who is online just for the
  // transfer: his box must close as well.
  for (const bool worksOnline : {true, false}) {
    ann_.system.workOnline = worksOnline;
    isClosed = false;
    ScriptedBoxes boxes;
    boxes.Expect("Bad user name or password", waitUntilClosed);
    Run([&](DesktopClient& client) {
      if (!worksOnline) client.Tell(RelayCommand::kCheckMail);
      EXPECT_TRUE(client.WaitUntil([&] { return isClosed.load(); }, kPatience));
    });
    EXPECT_EQ(boxes.Seen().at(0).caption, "POP3 Error: ann Lee");
  }
}

TEST_F(RelayTest, DoesWhatTheUserPicksInTheMenuOfItsPicture) {
  std::atomic<bool> isShown = false;
  ScriptedBoxes boxes;
  // The text names the account that is being served, so the box shows that the choice in the menu
  // has reached the relay and that the right user is logged in.
  boxes.Expect("Servicing: ann@127.0.0.1", [&](MessageBoxRequest&) {
    isShown = true;
    return kAnswerOk;
  });
  ann_.system.workOnline = false;
  Run([&](DesktopClient& client) {
    ChooseInMenu(MenuCommand::kUserInformation);
    EXPECT_TRUE(client.WaitUntil([&] { return isShown.load(); }, kPatience));
  });
}

TEST_F(RelayTest, TellsTheClientEachTimeTheUserGoesOnlineOrOffline) {
  account_.popHost = "";
  account_.checkWithAll = false;
  Run([&](DesktopClient& client) {
    // From online the three choices lead offline, online and offline again, with one notice for
    // each.
    for (int changes = 1; changes <= 3; ++changes) {
      ChooseInMenu(MenuCommand::kWorkOnline);
      const auto isTold = [&] {
        return std::ranges::count(client.Notices(), 207u, &DesktopClient::Notice::code) == changes;
      };
      EXPECT_TRUE(client.WaitUntil(isTold, kPatience));
      // While ann is offline, this check takes the relay online for a moment. That is no change of
      // her setting, so an extra notice would spoil the exact count in the next round.
      client.WriteSelection({"0/inbox"});
      client.Ask(RelayCommand::kCheckSelected);
    }
  });
}

TEST_F(RelayTest, CannotBeClosedWhileTheClientIsThere) {
  ann_.system.workOnline = false;
  Run([&](DesktopClient& client) {
    ChooseInMenu(MenuCommand::kClose);
    client.Ask(RelayCommand::kAcknowledge);
    // An answer at all shows that the relay is still there after the attempt to close it.
    EXPECT_EQ(client.Ask(RelayCommand::kIsIdle), 1u);
  });
}

TEST(AppMain, RunsOnce) {
  const TemporaryHome home;
  // Takes the name first, as a running instance would, so AppMain finds it in use.
  auto firstInstance = NamedMutex::Create("RUVOD20_ODOVI", true);
  ScriptedBoxes boxes;
  boxes.Expect("An instance of the Larkspire Relaymate is already running.", [&](MessageBoxRequest&) {
    firstInstance.reset();
    // With the first instance gone, the name is free only if AppMain has given up its own hold on
    // the mutex before it shows the box.
    EXPECT_FALSE(NamedMutex::Create("RUVOD20_ODOVI")->Existed()) << "the open box holds up no later start";
    return kAnswerOk;
  });
  EXPECT_EQ(AppMain(), 1);
}

TEST(AppMain, EndsWhenItCannotMeetOtherPrograms) {
  const TemporaryHome home;
  // With a plain file of that name in the way, the folder can't be made, and the start has to fail
  // with a message and the exit code 1.
  home.Write("Run", "a file in the place of the folder");
  ScriptedBoxes boxes;
  boxes.Expect("Error initializing Larkspire", kAnswerOk);
  EXPECT_EQ(AppMain(), 1);
}

TEST(AppMain, EndsWhenThereIsNoDesktopClientToStart) {
  const TemporaryHome home;
  // The home holds no installation, so two messages come one after the other: first about the
  // path, then about the program that can't be launched.
  ScriptedBoxes boxes;
  boxes.Expect("Can't find the installation path", kAnswerOk);
  boxes.Expect("could not be found to launch", kAnswerOk);
  EXPECT_EQ(AppMain(), 1);
}

}  // namespace
}  // namespace lark
