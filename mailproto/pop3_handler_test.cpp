/*
 * Runs whole sessions of Pop3Handler against a scripted server and compares what the server heard,
 * what reached the inbox and which outcome came back. A test changes the fixture's mails and
 * settings and then calls Run, whose map names a command and the act that replaces the usual reply
 * to it. Several calls of Run within a test share the mailbox, the inbox and the work folder, so a
 * later session shows what an earlier one left behind. Two tests make the handler themselves, with
 * the constructor for kVerify, since they get no further than the connection.
 */
#include "mailproto/pop3_handler.h"

#include <gtest/gtest.h>

#include <tuple>

#include "mailproto/pop3_session_test_support.h"
#include "platform/files.h"
#include "platform/message_box_test_support.h"
#include "platform/message_queue.h"

namespace lark {
namespace {

TEST_F(Pop3Session, SpeaksAsTheSettingsSay) {
  const std::string start = "USER ann\r\nPASS secret\r\n";
  const std::string stamp = "+OK <1896.697170952@dbc.mtview.ca.us>\r\n";
  const auto size = static_cast<int32_t>(mails_[0].text.size());
  struct Case {
    const char* what;
    std::function<void()> change;
    Pop3Mode mode;
    std::string heard;
  };
  const std::string both = "RETR 1\r\nDELE 1\r\nRETR 2\r\nDELE 2\r\nQUIT\r\n";
  const Case cases[] = {
      {"plain", [] {}, Pop3Mode::kCheck, start + "UIDL\r\nLIST\r\n" + both},
      {"verify", [] {}, Pop3Mode::kVerify, start + "QUIT\r\n"},
      {"APOP",
       [&] {
         greeting_ = stamp;
         data_.password = "tanstaaf";
       },
       Pop3Mode::kVerify, "APOP ann c4c9334bac560ecc979e58001b3e22fb\r\nQUIT\r\n"},
      {"APOP off",
       [&] {
         greeting_ = stamp;
         data_.useApop = false;
       },
       Pop3Mode::kVerify, start + "QUIT\r\n"},
      {"user name with an at sign", [&] { data_.popServer = "ann@x.org@127.0.0.1"; }, Pop3Mode::kVerify,
       "USER ann@x.org\r\nPASS secret\r\nQUIT\r\n"},
      {"other mailbox", [&] { selector_ = "Work"; }, Pop3Mode::kCheck,
       start + "XSEL Work\r\nUIDL\r\nLIST\r\n" + both},
      {"leave on server", [&] { data_.optionFlags = LkBackgndData::kLeaveOnServer; }, Pop3Mode::kCheck,
       start + "UIDL\r\nLIST\r\nRETR 1\r\nRETR 2\r\nQUIT\r\n"},
      {"size limit",
       [&] {
         // One byte above the limit, while the first mail lies exactly on it: with 20 bytes there,
         // this is 19 + 2 = 21. Only a size greater than the limit gives TOP, and a mail of which
         // only the headers came gets no DELE.
         mails_[1].text = std::string(mails_[0].text.size() - 1, 'x') + "\r\n";
         data_.optionFlags = LkBackgndData::kTrackIdentifiers;
         data_.sizeLimit = size;
       },
       Pop3Mode::kCheck, start + "UIDL\r\nLIST\r\nRETR 1\r\nDELE 1\r\nTOP 2 0\r\nQUIT\r\n"},
      {"inbox knows one",
       [&] {
         data_.optionFlags = LkBackgndData::kLeaveOnServer;
         inbox_->known = {{"B", "a"}};
       },
       Pop3Mode::kCheckInbox, start + "UIDL\r\nLIST\r\nRETR 1\r\nQUIT\r\n"},
  };
  // Copies from before the first change. The cases write to the fixture itself, so each must start
  // from these, or the stamp of one case would turn the next login into APOP.
  const auto [greeting, mails, data] = std::tuple(greeting_, mails_, data_);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::tie(greeting_, mails_, data_) = std::tuple(greeting, mails, data);
    selector_.clear();
    inbox_ = std::make_unique<InboxStandIn>(data_.workFolder);
    c.change();
    EXPECT_TRUE(Run({}, c.mode));
    EXPECT_EQ(heard_, c.heard);
    EXPECT_EQ(outcome_.errorText, "");
  }
}

TEST_F(Pop3Session, DeliversWhatTheServerSentAndReportsItsWay) {
  EXPECT_TRUE(Run());
  EXPECT_EQ(inbox_->texts, (std::vector<std::string>{mails_[0].text + ".\r\n", mails_[1].text + ".\r\n"}));
  EXPECT_TRUE(outcome_.retrieved && outcome_.loggedIn);
  // The posts follow the session: its start, the list step, one for each RETR with its number and
  // the total of two, and the end of QUIT. The last has to come on good ends without an answer as
  // well.
  EXPECT_EQ(status_.posts, "3,0,0 10,0,0 8,1,2 8,2,2 5,0,0 ");
  EXPECT_EQ(status_.icons, (std::vector<uint16_t>{3008, 3014, 3012, 3010, 3009, 3009, 3013}));
}

TEST_F(Pop3Session, TakesLongLinesAndRepliesInAnyPieces) {
  mails_ = {{"A", std::string(1 << 20, 'x') + "\r\n"}};
  const std::string text = mails_[0].text + ".\r\n";
  EXPECT_TRUE(Run());
  EXPECT_EQ(inbox_->texts, std::vector<std::string>{text});

  // A single byte at a time also splits the line ends and the closing dot, so the end of the
  // message must be found across reads. The inbox still holds the long text of the first run,
  // hence back().
  mails_[0].text = "a\r\n";
  EXPECT_TRUE(Run({{"RETR", [](ServerTalk& talk) { talk.SayInPieces("+OK\r\na\r\n.\r\n", 1); }}}));
  EXPECT_EQ(inbox_->texts.back(), "a\r\n.\r\n");
}

TEST_F(Pop3Session, EndsAndTellsWhyWhenTheServerRefuses) {
  struct Case {
    const char* command;
    Pop3Result code;
    const char* text;
    std::string last;
  };
  // A refusal before the list is done ends the session, but with QUIT. A refused LIST counts as no
  // error in this mode. A refused RETR or DELE only moves on to the next mail. For XSEL the code
  // kLinkFailed is the command's own result: the link still works and carries the QUIT.
  const Case cases[] = {
      {"APOP", Pop3Result::kLoginRefused, "-ERR no", "\r\nQUIT\r\n"},
      {"USER", Pop3Result::kLoginRefused, "-ERR no", "USER ann\r\nQUIT\r\n"},
      {"PASS", Pop3Result::kLoginRefused, "-ERR no", "PASS secret\r\nQUIT\r\n"},
      {"XSEL", Pop3Result::kLinkFailed, "-ERR no", "XSEL Work\r\nQUIT\r\n"},
      {"UIDL", Pop3Result::kNotSupported, "-ERR no", "UIDL\r\nQUIT\r\n"},
      {"LIST", Pop3Result::kNone, "", "LIST\r\nQUIT\r\n"},
      {"RETR 1", Pop3Result::kNone, "", "RETR 1\r\nRETR 2\r\nDELE 2\r\nTOP 3 0\r\nQUIT\r\n"},
      {"DELE 1", Pop3Result::kNone, "", "RETR 2\r\nDELE 2\r\nTOP 3 0\r\nQUIT\r\n"},
      {"TOP 3", Pop3Result::kNotSupported, "-ERR no", "TOP 3 0\r\nQUIT\r\n"},
      {"QUIT", Pop3Result::kQuitRefused, "Error -- Can't Quit", "TOP 3 0\r\nQUIT\r\n"},
  };
  // With its 1002 bytes this mail is above the limit of 1000 set below, so it is asked for with
  // TOP and the session has all kinds of commands.
  mails_.push_back({"C", std::string(1000, 'x') + "\r\n"});
  selector_ = "Work";
  data_.optionFlags = LkBackgndData::kTrackIdentifiers;
  data_.sizeLimit = 1000;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.command);
    // LogIn takes APOP whenever the greeting holds a stamp and the settings allow it. With a stamp
    // in all cases, USER and PASS would never be sent.
    greeting_ = std::string_view(c.command) == "APOP" ? "+OK <1@x>\r\n" : "+OK ready\r\n";
    EXPECT_EQ(Run({{c.command, Refuse}}), c.code == Pop3Result::kNone);
    EXPECT_EQ(outcome_.errorCode, c.code);
    EXPECT_EQ(outcome_.errorText, c.text);
    EXPECT_TRUE(heard_.ends_with(c.last)) << heard_;
    // After a refused TOP there is no next mail to take over the work file. Then it goes only with
    // the session's destructor.
    EXPECT_TRUE(WorkFiles().empty());
  }
}

// Sessions before and behind a trouble bring each mail once.
TEST_F(Pop3Session, EndsAndLosesNothingWhateverTheServerDoes) {
  std::vector<Misbehaviour> misbehaviours(std::begin(kMisbehaviours), std::end(kMisbehaviours));
  // Stops behind a dot that may begin the closing line. Without its line end it must not pass for
  // the end of the message.
  const std::string half = "+OK\r\nSubject: half\r\n.";
  misbehaviours.push_back({"closes half way", [half](ServerTalk& talk) {
                             talk.Say(half);
                             talk.Close();
                           }});
  misbehaviours.push_back({"falls silent half way", [half](ServerTalk& talk) {
                             talk.Say(half);
                             FallSilent(talk);
                           }});
  mails_.push_back({"C", "Subject: 3\r\n\r\n" + std::string(1000, 'x') + "\r\n"});
  const std::vector<Mail> mails = mails_;
  const std::vector<std::string> delivered = {mails[0].text + ".\r\n", mails[1].text + ".\r\n",
                                              "Subject: top\r\n\r\n.\r\n"};
  data_.optionFlags = LkBackgndData::kTrackIdentifiers;
  data_.sizeLimit = 1000;
  selector_ = "Work";
  // Deletions are real here, so a mail that was deleted before it was safe would be missing from
  // the later sessions.
  isMailDeleted_ = true;
  inbox_->remembers = true;
  for (const std::string_view command : {"", "APOP", "USER", "PASS", "XSEL", "UIDL", "LIST", "RETR 1",
                                         "DELE 1", "RETR 2", "DELE 2", "TOP 3", "QUIT"}) {
    const bool hasManyLines = std::string_view("UIDL LIST RETR 1 RETR 2 TOP 3").find(command) != command.npos;
    for (const auto& [what, act] : misbehaviours) {
      SCOPED_TRACE(std::string(what) + " at " + std::string(command));
      // Where one line is the whole reply, there is no half way: the "+OK" of the text would
      // already answer the command.
      if (std::string_view(what).ends_with("half way") && !hasManyLines) continue;
      greeting_ = command == "APOP" ? "+OK <1@x>\r\n" : "+OK ready\r\n";
      // Nothing that one case left behind may shape the next, neither in the mailbox and the inbox
      // nor in the work folder.
      mails_ = mails;
      inbox_->texts.clear();
      inbox_->known->clear();
      DeleteFile(data_.workFolder + "LATER.DAT");
      const bool isGood = Run({{std::string(command), act}});
      // The answer to QUIT may be missing, if only the connection ends.
      EXPECT_TRUE(!isGood || command == "QUIT");
      EXPECT_EQ(isGood, outcome_.errorCode == Pop3Result::kNone);
      EXPECT_EQ(isGood, outcome_.errorText.empty());
      EXPECT_TRUE(WorkFiles().empty());

      // One session may not be enough. If RETR 1 broke, the next session brings and deletes the
      // second mail, then stops before the first, which failed before: a new break would undo the
      // deletion. It reports isUnfinished, and the session after that fetches the first mail.
      do {
        EXPECT_TRUE(Run()) << outcome_.errorText;
      } while (outcome_.isUnfinished);
      // A mail that failed comes last the next time, so the order differs from case to case. Texts
      // of the broken session are included, and a mail that came twice would show.
      std::ranges::sort(inbox_->texts);
      EXPECT_EQ(inbox_->texts, delivered);
      EXPECT_EQ(mails_.size(), 1u) << "the server keeps the large one";
    }
  }
}

TEST_F(Pop3Session, BringsTheOtherMailWhenOneAlwaysBreaksTheConnection) {
  isMailDeleted_ = true;
  for (const char* lastWords : {"+OK\r\nb", "-ERR no\r\n", ""}) {
    SCOPED_TRACE(lastWords);
    mails_ = {{"A", "a\r\n"}, {"bad", "b\r\n"}, {"C", "c\r\n"}, {"worse", "d\r\n"}, {"E", "e\r\n"}};
    inbox_->uids.clear();
    // With "+OK" and half a text, the first session brings A and breaks at "bad", the second
    // brings C and breaks at "worse". The third deletes A and C, brings E and quits before the two
    // that failed, which makes the deletions final. F arrives then and comes in the fourth. The
    // last two sessions are left to the bad ones.
    for (int session = 0; session < 6; session++) {
      Surprises surprises;
      for (size_t i = 0; i < mails_.size(); i++) {
        // The good mails have uids of one letter. The commands that break are worked out anew for
        // each session, since the numbers shift once mails are gone.
        if (mails_[i].uid.size() == 1) continue;
        surprises["RETR " + std::to_string(i + 1)] = [lastWords](ServerTalk& talk) {
          talk.Say(lastWords);
          talk.Close();
        };
      }
      Run(surprises);
      if (session == 2) mails_.push_back({"F", "f\r\n"});
    }
    EXPECT_EQ(inbox_->uids, (std::vector<std::string>{"A", "C", "E", "F"}));
    EXPECT_EQ(mails_.size(), 2u) << "the others are gone for good";
    do {
      EXPECT_TRUE(Run());
    } while (outcome_.isUnfinished);
    EXPECT_TRUE(mails_.empty());
    EXPECT_EQ(inbox_->uids.size(), 6u);
  }
}

TEST_F(Pop3Session, DeletesWhatCameBeforeAMailThatTheServerRefusesWithAClosedConnection) {
  isMailDeleted_ = true;
  const auto refuseAndClose = [](ServerTalk& talk) {
    Refuse(talk);
    talk.Close();
  };
  Run({{"RETR 2", refuseAndClose}});
  do {
    // B is always the last mail: number 2 while A is there, then 1. The first session can't
    // complete its QUIT, so A stays on the server. The second deletes A and stops before B, so
    // that B's closed connection can't undo it again. Only the third asks for B.
    Run({{"RETR " + std::to_string(mails_.size()), refuseAndClose}});
  } while (outcome_.isUnfinished);
  EXPECT_EQ(inbox_->uids, std::vector<std::string>{"A"});
  EXPECT_EQ(mails_.size(), 1u);
}

TEST_F(Pop3Session, TriesTheNextMailWhenTheServerRefusesOne) {
  mails_ = {{"A", "a\r\n"}, {"B", "b\r\n"}, {"C", "c\r\n"}, {"D", "d\r\n"}, {"E", "e\r\n"}};
  struct Case {
    const char* what;
    std::vector<const char*> refused;
    Pop3Result code;
    const char* last;
  };
  // Before any mail has come, refusals don't end the session. Afterwards the second in a row does:
  // with 2 and 3 refused, 4 and 5 are left for later, without an error. With 2 and 4 refused, the
  // arrival of 3 starts the count again. Only a session that brings nothing at all reports the
  // refusal.
  const Case cases[] = {
      {"until one comes",
       {"RETR 1", "RETR 2", "RETR 3"},
       Pop3Result::kNone,
       "RETR 4 DELE 4 RETR 5 DELE 5 QUIT "},
      {"two that are no neighbours", {"RETR 2", "RETR 4"}, Pop3Result::kNone, "RETR 4 RETR 5 DELE 5 QUIT "},
      {"the server hands out no more", {"RETR 2", "RETR 3"}, Pop3Result::kNone, "DELE 1 RETR 2 RETR 3 QUIT "},
      {"none at all", {"RETR"}, Pop3Result::kRetrieveRefused, "RETR 1 RETR 2 RETR 3 RETR 4 RETR 5 QUIT "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Surprises surprises;
    for (const char* command : c.refused) surprises[command] = Refuse;
    EXPECT_EQ(Run(surprises), c.code == Pop3Result::kNone);
    EXPECT_EQ(outcome_.errorCode, c.code);
    EXPECT_TRUE(Dialogue().ends_with(c.last)) << Dialogue();
  }
}

TEST_F(Pop3Session, EndsAtOnceWhenTheServerClosesBetweenItsListings) {
  data_.optionFlags = LkBackgndData::kTrackIdentifiers;
  const auto start = std::chrono::steady_clock::now();
  EXPECT_FALSE(Run({{"UIDL", [](ServerTalk& talk) {
                       talk.Say("+OK\r\n1 A\r\n.\r\n");
                       talk.Close();
                     }}}));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kLinkClosed);
  // The session sleeps up to ten seconds when no message wakes it. Less than five shows that the
  // closed connection itself ended the wait.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(Pop3Session, SaysThatAServerHasFallenSilent) {
  EXPECT_FALSE(Run({{"RETR 1", FallSilent}}));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kLinkFailed);
  EXPECT_EQ(outcome_.errorText, "The server did not respond");
}

TEST_F(Pop3Session, EndsWellWhenTheServerClosesInsteadOfAnsweringQuit) {
  // When the connection ends during QUIT, OnLinkState goes on as if the answer had come, so this
  // is no failure and the final status is still posted.
  EXPECT_TRUE(Run({{"QUIT", [](ServerTalk& talk) { talk.Close(); }}}));
  EXPECT_TRUE(status_.posts.ends_with("5,0,0 "));
}

TEST_F(Pop3Session, KeepsTheReasonOfAServerThatRefusesAndCloses) {
  // The refusal and the end of the connection may both be there when the session looks. It asks
  // the command first, and the first error stays.
  EXPECT_FALSE(Run({{"PASS", [](ServerTalk& talk) {
                       talk.Say("-ERR wrong\r\n");
                       talk.Close();
                     }}}));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kLoginRefused);
  EXPECT_EQ(outcome_.errorText, "-ERR wrong");
}

TEST_F(Pop3Session, TellsThatNoServerIsThere) {
  {
    ScriptedServer gone([](ServerTalk&) {});
    // The server is gone at the end of this block, so its port is one where nobody listens any
    // more.
    data_.popPort = gone.Port();
  }
  Pop3Handler session(data_, platformData_, status_);
  EXPECT_FALSE(session.RunSession(Pop3Mode::kVerify));
  EXPECT_TRUE(session.Outcome().connectFailed);
  EXPECT_EQ(session.Outcome().errorCode, Pop3Result::kLinkFailed);
  EXPECT_NE(session.Outcome().errorText.find("rejected"), std::string::npos);
}

TEST_F(Pop3Session, RunsNotWithoutAServerName) {
  // Without an "@" there is no host to split off. No link is made, and RunSession returns at once
  // with the error that the constructor kept.
  data_.popServer = "ann";
  Pop3Handler session(data_, platformData_, status_);
  EXPECT_FALSE(session.RunSession(Pop3Mode::kVerify));
  EXPECT_EQ(session.Outcome().errorCode, Pop3Result::kBadAddress);
}

TEST_F(Pop3Session, DeletesOnTheServerOnlyWhatIsSafe) {
  struct Case {
    DeliveryResult result;
    int answer;
    bool isDeleted;
    size_t delivered;
  };
  // The result decides about DELE, the answer about going on. After "cancel" a mail kept as text
  // is still deleted, but the second one isn't fetched.
  const Case cases[] = {
      {DeliveryResult::kNotKept, kAnswerNo, false, 2},
      {DeliveryResult::kKeptAsText, kAnswerNo, true, 2},
      {DeliveryResult::kKeptAsText, kAnswerCancel, true, 1},  // else it would come first again
      {DeliveryResult::kNotKept, kAnswerCancel, false, 1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.result));
    ScriptedBoxes boxes;
    for (size_t i = 0; i < c.delivered; i++) boxes.Expect("view the message as text", c.answer);
    inbox_->texts.clear();
    inbox_->result = c.result;
    Run();
    EXPECT_EQ(inbox_->texts.size(), c.delivered);
    EXPECT_EQ(heard_.find("DELE") != heard_.npos, c.isDeleted);
    EXPECT_TRUE(heard_.ends_with("QUIT\r\n"));
    EXPECT_EQ(outcome_.errorCode, c.answer == kAnswerCancel ? Pop3Result::kCancelled : Pop3Result::kNone);
    EXPECT_EQ(WorkFiles().size(), c.delivered) << "the texts of undelivered mail stay";
    // The next case counts the files again.
    for (const std::string& file : WorkFiles()) DeleteFile(data_.workFolder + file);
  }
}

TEST_F(Pop3Session, EndsWhenTheStoreTakesNoMail) {
  for (const DeliveryResult result :
       {DeliveryResult::kDiskFull, DeliveryResult::kNotIndexed, DeliveryResult::kNotStored}) {
    SCOPED_TRACE(static_cast<int>(result));
    inbox_->texts.clear();
    inbox_->result = result;
    EXPECT_FALSE(Run());
    // A fault of the store would hit the next mail too, so the session stops after one, whereas a
    // single mail that can't be filed lets it go on.
    EXPECT_EQ(inbox_->texts.size(), 1u);
    EXPECT_EQ(outcome_.errorText, "Error -- file I/O");
    EXPECT_EQ(heard_.find("DELE"), heard_.npos);
    EXPECT_TRUE(heard_.ends_with("QUIT\r\n"));
  }
  // The store still refuses mail from the last round, with the same error text. Only the dialogue,
  // which ends before a RETR, shows that the missing knowledge of the inbox was the reason.
  data_.optionFlags = LkBackgndData::kLeaveOnServer;
  inbox_->known.reset();
  EXPECT_FALSE(Run());
  EXPECT_EQ(outcome_.errorText, "Error -- file I/O") << "nobody can tell what is new";
  EXPECT_TRUE(heard_.ends_with("LIST\r\nQUIT\r\n"));
}

TEST_F(Pop3Session, BringsTheOtherMailWhenOneFillsTheDisk) {
  inbox_->result = DeliveryResult::kDiskFull;
  EXPECT_FALSE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 QUIT ");
  EXPECT_TRUE(WorkFiles().empty());
  inbox_->result = DeliveryResult::kDelivered;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 2 DELE 2 QUIT ");
  EXPECT_TRUE(outcome_.isUnfinished);

  // The server lists both mails again in each run. The first is already put off, so this run fails
  // at the second, and then both are late. Only the first late mail is held back behind a
  // deletion, and none precedes it, so the last run brings both.
  inbox_->result = DeliveryResult::kDiskFull;
  EXPECT_FALSE(Run());
  inbox_->result = DeliveryResult::kDelivered;
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 DELE 1 RETR 2 DELE 2 QUIT ") << "all come when there is room again";
}

TEST_F(Pop3Session, LeavesAllMailOnTheServerWhenTheInboxIsNotOnTheDisk) {
  inbox_->refusesFlush = true;
  EXPECT_FALSE(Run());
  EXPECT_EQ(outcome_.errorText, "Error -- file I/O");
  EXPECT_EQ(heard_.find("QUIT"), heard_.npos);
  // The refusal holds for one flush only. Both mails must be fetched again and not merely deleted,
  // so nothing may remember them as received after a flush that failed.
  EXPECT_TRUE(Run());
  EXPECT_EQ(Dialogue(), "UIDL LIST RETR 1 DELE 1 RETR 2 DELE 2 QUIT ") << "the inbox may have lost them";
}

TEST_F(Pop3Session, CanBeAborted) {
  const auto stayHalfWay = [](ServerTalk& talk) {
    talk.Say("+OK\r\nSubject: half\r\n");
    talk.StaySilent();
  };
  // The call comes from within RunSession, while the text is on its way. The half file is still
  // the session's own, so its destructor deletes it.
  status_.whenMoving = [this] { session_->Abort(); };
  EXPECT_FALSE(Run({{"RETR", stayHalfWay}}));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kCancelled);
  EXPECT_TRUE(inbox_->texts.empty());
  EXPECT_TRUE(WorkFiles().empty());
}

TEST_F(Pop3Session, CanBeAbortedDuringADelivery) {
  inbox_->whileDelivering = [this] { session_->Abort(); };
  EXPECT_FALSE(Run());
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kCancelled);
  EXPECT_EQ(inbox_->texts.size(), 1u);
  // The mail is in the store, but the connection has ended during the delivery. OnDelivered must
  // see that and send neither DELE nor another RETR.
  EXPECT_TRUE(heard_.ends_with("RETR 1\r\n"));
}

TEST_F(Pop3Session, EndsWhenTheProgramQuits) {
  PostQuitMessage(7);
  EXPECT_FALSE(Run({{"USER", [](ServerTalk& talk) { talk.StaySilent(); }}}));
  EXPECT_EQ(outcome_.errorCode, Pop3Result::kCancelled);
  // The session takes the quit message as an abort but must leave it, with its exit code, to the
  // program's main loop.
  Message message;
  EXPECT_FALSE(GetMessage(message));
  EXPECT_EQ(message.wParam, 7u);
}

TEST_F(Pop3Session, LogsTheDialogueWithoutItsSecrets) {
  home_.Write(log_.GetFullPath(), "");
  // The first 21 bytes end behind "PASS se", so the password is cut in two and must still be found
  // when the server repeats it.
  EXPECT_FALSE(
      Run({{"PASS", [](ServerTalk& talk) { talk.SayInPieces("-ERR unknown: PASS secret\r\n", 21); }}}));
  greeting_ = "+OK <1@x>\r\n";
  EXPECT_TRUE(Run());
  const std::string log = home_.Read(log_.GetFullPath());
  for (const char* line :
       {"Recv: +OK ready<CR><LF>", "Send: USER ann<CR><LF>",
        "Send: PASS <password omitted for security><CR><LF>",
        "Recv: -ERR unknown: PASS <password omitted for security><CR><LF>",
        "Send: APOP ann <password omitted for security><CR><LF>", "Send: RETR 1<CR><LF>"}) {
    EXPECT_NE(log.find(line), log.npos) << line << "\n" << log;
  }
  EXPECT_EQ(log.find("secret\r"), log.npos);
  EXPECT_EQ(log.find("secret<"), log.npos);
  EXPECT_EQ(log.find("Subject"), log.npos) << "mail is private";
  // Skips the nine characters of "APOP ann ". The digest behind them has 32 hex digits, and it is
  // as secret as the password.
  const size_t digest = heard_.find("APOP ann ") + 9;
  EXPECT_EQ(log.find(heard_.substr(digest, 32)), log.npos);
}

TEST_F(Pop3Session, SendsNoArgumentThatHoldsACommand) {
  for (ZNString* argument : {&data_.password, &selector_}) {
    // The line end within the argument would make the server read DELE 1 as a command of its own.
    // The session must fail before any of it is sent, give a reason and still say QUIT.
    const ZNString before = std::exchange(*argument, "x\r\nDELE 1");
    EXPECT_FALSE(Run());
    EXPECT_EQ(heard_.find("DELE"), heard_.npos);
    EXPECT_TRUE(heard_.ends_with("QUIT\r\n"));
    EXPECT_NE(outcome_.errorText, "");
    *argument = before;
  }
}

}  // namespace
}  // namespace lark
