#include "mailproto/smtp_handler.h"

#include <gtest/gtest.h>

#include <map>

#include "foundation/lk_timer.h"
#include "foundation/message_pump.h"
#include "mailproto/session_test_support.h"
#include "testing/scripted_server.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using Surprises = std::map<std::string, std::function<void(ServerTalk&)>>;

// Takes all mail, but for its surprises at lines that begin with their keys. "" is the greeting, "." the end
// of the data.
ScriptedServer::Dialogue SmtpServer(Surprises surprises) {
  // The surprises are captured by copy, as the dialogue outlives this call.
  return [=](ServerTalk& talk) {
    // False when a surprise took the place of the answer.
    const auto answer = [&](std::string_view line, std::string_view reply) {
      for (const auto& [key, surprise] : surprises) {
        // Any line starts with an empty key, so the second test keeps the "" surprise to the
        // greeting: "RSET" with the key "" is skipped, and just the empty line matches it.
        if (!line.starts_with(key) || key.empty() != line.empty()) continue;
        surprise(talk);
        return false;
      }
      talk.Say(reply);
      return true;
    };
    answer("", "220-hello\r\n220 there\r\n");
    for (;;) {
      const std::string line = talk.Line();
      // After a surprise at DATA the server doesn't wait for a text; the next line it reads is
      // taken as a command again.
      const bool isAsUsual = answer(line, line == "DATA" ? "354 go\r\n" : "250 ok\r\n");
      if (line == "QUIT") return;
      if (line == "DATA" && isAsUsual) {
        // Reads the text as a whole, so that lines of the message aren't answered as commands.
        talk.Until("\r\n.\r\n");
        answer(".", "250 taken\r\n");
      }
    }
  };
}

std::function<void(ServerTalk&)> Say(std::string reply) {
  return [=](ServerTalk& talk) { talk.Say(reply); };
}

// Holds what a session needs and what it leaves behind. One message to a@x waits from the start; a
// test that needs another outbox clears or replaces it.
class SmtpSession : public testing::Test {
 protected:
  SmtpSession() {
    data_.smtpServer = "127.0.0.1";
    data_.senderAddress = "s@h";
    AddMessage("1", {"a@x"});
  }

  // Only the .QIM file is written, with the text to upload. The .EML path is just a name, from
  // which the session derives that of the error file.
  void AddMessage(const std::string& name, std::vector<ZNString> recipients,
                  std::string_view text = "hello\r\n") {
    SmtpMessage message;
    message.subject = "About " + name;
    message.file = home_.Write(name + ".QIM", text);
    message.storedFile = home_.Path(name + ".EML");
    message.recipients = std::move(recipients);
    outbox_.messages.push_back(message);
  }

  // Runs a session against a server with these surprises. It must leave nothing open.
  bool Run(Surprises surprises = {}) {
    // The files are counted again when session and server are both gone, so an upload file left
    // open shows as a difference.
    const size_t openFiles = CountOpenFiles();
    const bool isGood = RunWith(SmtpServer(std::move(surprises)));
    EXPECT_EQ(CountOpenFiles(), openFiles);
    return isGood;
  }

  bool RunWith(ScriptedServer::Dialogue dialogue) {
    ScriptedServer server(std::move(dialogue));
    // The port is known only once the server exists, so the settings get it here, before the
    // session reads them.
    data_.smtpPort = server.Port();
    bool isGood = false;
    {
      SmtpHandler session(data_, outbox_, platformData_, status_, &log_);
      // Points into the block below and is of use only while Run is at work, for hooks that must
      // reach the session.
      session_ = &session;
      isGood = session.Run();
      errorText_ = session.ErrorText();
      title_ = session.Title();
    }
    // A session that didn't connect leaves no dialogue whose end could be awaited.
    if (server.Connections() > 0) server.WaitForEnd();
    PumpMessages();
    heard_ = server.Heard();
    const size_t helloEnd = heard_.find("\r\n");
    // The name behind HELO depends on the machine, so "HELO pc7" becomes "HELO me" for the
    // comparisons. An empty name, with the line end at 5, is left as it is and makes them fail.
    if (heard_.starts_with("HELO ") && helloEnd > 5) heard_.replace(5, helloEnd - 5, "me");
    return isGood;
  }

  TemporaryHome home_;
  LkTimer timer_{TimerKind::kProgram};
  ZnLogFile log_;
  LkBackgndData data_;
  CsWinPlatformData platformData_;
  RecordingStatus status_;
  OutboxStandIn outbox_;

  SmtpHandler* session_ = nullptr;
  ZNString errorText_;
  ZNString title_;
  std::string heard_;
};

TEST_F(SmtpSession, SendsEachMessageToItsRecipients) {
  // The text has a line of dots and no line end at its close. It must go out unchanged, and the
  // end-of-data line brings its own line break.
  const std::string text = "Subject: x\r\n\r\n..\r\nno line end";
  outbox_.messages.clear();
  // A bare IP address gets brackets, one that has them keeps them, and a name without a domain
  // goes out as it stands. The third message has no recipients and goes from MAIL straight to
  // DATA.
  AddMessage("1", {"a@x", "b@192.0.2.1", "c@[192.0.2.1]", "d"}, text);
  AddMessage("2", {"e@y"});
  AddMessage("3", {});
  EXPECT_TRUE(Run());
  EXPECT_EQ(heard_,
            "HELO me\r\nMAIL FROM:<s@h>\r\nRCPT TO:<a@x>\r\nRCPT TO:<b@[192.0.2.1]>\r\n"
            "RCPT TO:<c@[192.0.2.1]>\r\nRCPT TO:<d>\r\nDATA\r\n" +
                text +
                "\r\n.\r\nMAIL FROM:<s@h>\r\nRCPT TO:<e@y>\r\nDATA\r\nhello\r\n\r\n.\r\n"
                "MAIL FROM:<s@h>\r\nDATA\r\nhello\r\n\r\n.\r\nQUIT\r\n");
  EXPECT_EQ(outbox_.outcomes, std::vector<SendState>(3, SendState::kSent));
  // One post for the start, one with a running number for each message, one for the end.
  EXPECT_EQ(status_.posts, "4,0,0 7,1,0 7,2,0 7,3,0 6,0,0 ");
  EXPECT_EQ(status_.icons, (std::vector<uint16_t>{3015, 3016}));
}

TEST_F(SmtpSession, SendsALargeFileUnchanged) {
  std::string text;
  // Running numbers make the text differ from place to place, so a piece that is lost, doubled or
  // swapped shows. It begins with "0", a line break, then "1 2 3 4 5 6 7" and the next break.
  for (int i = 0; text.size() < 3000000; i++) text += std::to_string(i) + (i % 7 ? " " : "\r\n");
  outbox_.messages.clear();
  AddMessage("1", {"a@x"}, text);
  EXPECT_TRUE(Run());
  EXPECT_NE(heard_.find("DATA\r\n" + text + "\r\n.\r\nQUIT\r\n"), heard_.npos);
}

TEST_F(SmtpSession, DoesNotConnectForAnEmptyOutbox) {
  outbox_.messages.clear();
  EXPECT_TRUE(Run());
  // Run returns before the first status post, so not even the tray hears of it.
  EXPECT_EQ(heard_ + status_.posts, "");
}

TEST_F(SmtpSession, GivesTheMessageToNobodyWhenARecipientIsRefused) {
  outbox_.messages.clear();
  // The line break in the third address would begin a command of its own. The address is refused
  // without being sent, so the server hears nothing of it.
  AddMessage("1", {"bad@x", "a@x", "inject@x>\r\nRSET"});
  AddMessage("2", {"b@x"});
  // Of the reply's two lines the first loses its code and the second keeps it, joined by one
  // blank: "-no 550 such user". The session asks for a@x all the same, then sends RSET in place of
  // DATA.
  EXPECT_FALSE(Run({{"RCPT TO:<bad", Say("550-no\r\n550 such user \r\n")}}));
  EXPECT_EQ(heard_,
            "HELO me\r\nMAIL FROM:<s@h>\r\nRCPT TO:<bad@x>\r\nRCPT TO:<a@x>\r\nRSET\r\n"
            "MAIL FROM:<s@h>\r\nRCPT TO:<b@x>\r\nDATA\r\nhello\r\n\r\n.\r\nQUIT\r\n");
  EXPECT_EQ(outbox_.outcomes, (std::vector<SendState>{SendState::kRefused, SendState::kSent}));
  // RecordRefusedRecipients finishes the message once for each refused recipient: bad@x and the
  // unusable one.
  EXPECT_EQ(outbox_.marked, 2);
  EXPECT_TRUE(outbox_.badAddresses.starts_with("1.ERR|bad@x|-no 550 such user\n1.ERR|inject@x"))
      << outbox_.badAddresses;
  EXPECT_EQ(errorText_, "At least one of the recipients of the message being sent had an invalid address.");
}

// The outbox offers the others next.
TEST_F(SmtpSession, SendsToAsManyAsTheServerTakesAtATime) {
  outbox_.messages.clear();
  AddMessage("1", {"a@x", "b@x", "c@x", "d@x"});
  // With a@x and b@x taken, a 452 means that the server wants no more for now. So d@x isn't asked
  // for, the text goes to the two, and no error is kept.
  EXPECT_TRUE(Run({{"RCPT TO:<c", Say("452 too many recipients\r\n")}}));
  EXPECT_TRUE(heard_.ends_with("RCPT TO:<b@x>\r\nRCPT TO:<c@x>\r\nDATA\r\nhello\r\n\r\n.\r\nQUIT\r\n"))
      << heard_;
  EXPECT_EQ(outbox_.outcomes, std::vector{SendState::kSent});
  EXPECT_EQ(outbox_.recipients, (std::vector<ZNString>{"a@x", "b@x"}));
}

TEST_F(SmtpSession, SendsTheTextOnceToAllWhomTheServerTakesNow) {
  outbox_.messages.clear();
  AddMessage("1", {"full@x", "a@x", "later@x", "b@x"});
  // Here the 452 comes before any recipient was taken, so it counts for that mailbox alone and the
  // session asks on.
  EXPECT_FALSE(Run(
      {{"RCPT TO:<full", Say("452 mailbox full\r\n")}, {"RCPT TO:<later", Say("451 try again later\r\n")}}));
  EXPECT_TRUE(heard_.ends_with("RCPT TO:<b@x>\r\nDATA\r\nhello\r\n\r\n.\r\nQUIT\r\n")) << heard_;
  EXPECT_EQ(outbox_.outcomes, std::vector{SendState::kSent});
  EXPECT_EQ(outbox_.recipients.size(), 4u);
  // These are places in the recipient list: full@x is 0 and later@x is 2. All four stay in the
  // list, and the marks tell who is still to be served.
  EXPECT_EQ(outbox_.putOff, (std::vector<size_t>{0, 2}));
  EXPECT_TRUE(errorText_.ends_with("The server says: mailbox full")) << errorText_;
}

// The user must do something about it; waiting doesn't help.
TEST_F(SmtpSession, TellsOfARefusedRecipientAlsoWhereOthersArePutOff) {
  // In the first case the refusal comes behind the recipient put off, in the second before it. In
  // both the refusal's text must win and no DATA may follow, even though a@x was taken.
  const std::pair<std::vector<ZNString>, std::string> cases[] = {
      {{"later@x", "bad@x"}, "451 try again later\r\n"},
      {{"bad@x", "a@x", "later@x"}, "452 too many recipients\r\n"},
  };
  for (const auto& [recipients, reply] : cases) {
    SCOPED_TRACE(reply);
    outbox_ = OutboxStandIn();
    AddMessage("1", recipients);
    EXPECT_FALSE(Run({{"RCPT TO:<later", Say(reply)}, {"RCPT TO:<bad", Say("550 no such user\r\n")}}));
    EXPECT_EQ(heard_.find("DATA"), heard_.npos);
    EXPECT_EQ(outbox_.outcomes, std::vector{SendState::kRefused});
    EXPECT_TRUE(errorText_.starts_with("At least one of the recipients")) << errorText_;
  }
}

TEST_F(SmtpSession, GoesOnBehindAMessageThatTheServerNeverTakes) {
  for (const std::string command : {"DATA", "."}) {
    SCOPED_TRACE(command);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x", "b@x"});
    AddMessage("2", {"c@x"});
    // The surprise would strike again at the second message, so it plays the server itself until
    // that one is taken: it answers RSET, MAIL and RCPT, then lets the text in. The usual dialogue
    // resumes at QUIT.
    EXPECT_FALSE(Run({{command, [&](ServerTalk& talk) {
                         talk.Say("552 too large\r\n");
                         while (talk.Line() != "DATA") talk.Say("250 ok\r\n");
                         talk.Say("354 go\r\n");
                         talk.Until("\r\n.\r\n");
                         talk.Say("250 taken\r\n");
                       }}}));
    EXPECT_EQ(outbox_.outcomes, (std::vector<SendState>{SendState::kRefused, SendState::kSent}));
    // A refusal of the whole message is recorded for each of its recipients. The record keeps the
    // blank behind the code, the text for the user doesn't.
    EXPECT_EQ(outbox_.badAddresses, "1.ERR|a@x| too large\n1.ERR|b@x| too large\n");
    EXPECT_EQ(errorText_, "The server refuses the message \"About 1\": too large");
  }
}

// The end of the connection may be known before the session looks at the refusal.
TEST_F(SmtpSession, KnowsARefusedMessageWhenTheServerClosesBehindItsReply) {
  // Serving messages for 50 milliseconds in the midst of the session lets the end of the
  // connection arrive before the refusal is handled.
  status_.whenMoving = [] { WaitAndPump(std::chrono::milliseconds(50)); };
  for (const char* command : {"RCPT", "DATA", "."}) {
    SCOPED_TRACE(command);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x"});
    EXPECT_FALSE(Run({{command, [](ServerTalk& talk) {
                         talk.Say("554 spam\r\n");
                         talk.Close();
                       }}}));
    EXPECT_EQ(outbox_.badAddresses, "1.ERR|a@x| spam\n");
    EXPECT_EQ(outbox_.marked, 1);
    // The message is first recorded as refused, then released when the session gives up on the
    // lost link.
    EXPECT_EQ(outbox_.released, 1);
  }
}

TEST_F(SmtpSession, KeepsTheMessageWhenTheServerRefuses) {
  struct Case {
    const char* command;
    const char* reply;
    const char* text = "go away";
  };
  // These replies concern the session rather than the message: 421 and 530 do so even at RCPT. At
  // DATA a 250 is wrong too, because 354 alone asks for the text. The greeting's blank lines
  // collapse, and its second code stays in the text.
  for (const auto& [command, reply, text] :
       {Case{"", "554-we know you\n\n\r\n554 go away\r\n", "we know you 554 go away"},
        Case{"HELO", "554 go away\r\n"}, Case{"MAIL", "554 go away\r\n"}, Case{"RCPT", "421 go away\r\n"},
        Case{"RCPT", "530 go away\r\n"}, Case{"DATA", "250 go away\r\n"}, Case{".", "421 go away\r\n"}}) {
    SCOPED_TRACE(command);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x"});
    EXPECT_FALSE(Run({{command, Say(reply)}}));
    EXPECT_EQ(errorText_, text);
    EXPECT_EQ(heard_.find("QUIT"), heard_.npos);
    EXPECT_TRUE(outbox_.outcomes.empty());
    EXPECT_EQ(outbox_.released, 1);
  }
}

TEST_F(SmtpSession, PutsOffWhatTheServerDoesNotTakeNow) {
  for (const char* command : {"MAIL", "RCPT", "DATA", "."}) {
    SCOPED_TRACE(command);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x", "b@x"});
    AddMessage("2", {"c@x"});
    EXPECT_FALSE(Run({{command, Say("451 try again later\r\n")}}));
    // The surprise strikes at both messages. When all recipients are put off, so is the message,
    // and the session goes on to the next.
    EXPECT_EQ(outbox_.outcomes, (std::vector<SendState>{SendState::kPutOff, SendState::kPutOff}));
    EXPECT_EQ(outbox_.badAddresses, "");
    EXPECT_TRUE(heard_.ends_with("RSET\r\nQUIT\r\n")) << heard_;
    // The second message is put off as well, but the first error text stays.
    EXPECT_TRUE(errorText_.starts_with("The message \"About 1\"")) << errorText_;
    EXPECT_TRUE(errorText_.ends_with("try again later")) << errorText_;
  }
}

TEST_F(SmtpSession, EndsAndKeepsTheMessageWhateverTheServerDoes) {
  // The steps from the greeting to the end of the data, at which the message isn't yet taken. QUIT
  // has a test of its own below, since by then the message is sent.
  for (const char* command : {"", "HELO", "MAIL", "RCPT", "DATA", "."}) {
    for (const auto& [what, act] : kMisbehaviours) {
      SCOPED_TRACE(std::string(what) + " at " + command);
      outbox_ = OutboxStandIn();
      AddMessage("1", {"a@x"});
      EXPECT_FALSE(Run({{command, act}}));
      // The words depend on the misbehaviour, so the test asks only that there are some.
      EXPECT_NE(errorText_, "");
      EXPECT_TRUE(outbox_.outcomes.empty());
      EXPECT_EQ(outbox_.released, 1);
    }
  }
}

TEST_F(SmtpSession, EndsAndKeepsTheMessageWhenTheUploadStops) {
  for (const auto& [what, act] : kMisbehaviours) {
    SCOPED_TRACE(what);
    outbox_ = OutboxStandIn();
    // The server reads 100000 of these 20000000 bytes before it misbehaves, so most of the text is
    // still to come and the upload is cut short.
    AddMessage("1", {"a@x"}, std::string(20000000, 'x'));
    EXPECT_FALSE(Run({{"DATA", [&act](ServerTalk& talk) {
                         talk.Say("354 go\r\n");
                         talk.Bytes(100000);
                         act(talk);
                       }}}));
    EXPECT_NE(errorText_, "");
    EXPECT_TRUE(outbox_.outcomes.empty());
    EXPECT_EQ(outbox_.released, 1);
  }
}

TEST_F(SmtpSession, FilesWhatWasSentHoweverTheSessionEnds) {
  std::vector<Misbehaviour> ends(std::begin(kMisbehaviours), std::end(kMisbehaviours));
  // A refused QUIT is one more way to end; the message was taken before it.
  ends.push_back({"refuses", Say("500 no\r\n")});
  for (const auto& [what, act] : ends) {
    SCOPED_TRACE(what);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x"});
    const bool isGood = Run({{"QUIT", act}});
    // Whether such an end counts as good is left open, but Run's result and the error text must
    // agree.
    EXPECT_EQ(isGood, errorText_.empty());
    EXPECT_EQ(outbox_.outcomes, std::vector<SendState>{SendState::kSent});
  }
}

// Else the next session would send it again. The session itself may have got as far as QUIT, or not.
TEST_F(SmtpSession, BooksAMessageThatTheServerTookBeforeItClosed) {
  // The result isn't checked, as it depends on whether the close is noticed before or after QUIT.
  Run({{".", [](ServerTalk& talk) {
          talk.Say("250 taken\r\n");
          talk.Close();
        }}});
  EXPECT_EQ(outbox_.outcomes, std::vector<SendState>{SendState::kSent});
}

TEST_F(SmtpSession, KeepsTheNextMessageWhenTheServerHasLostPatience) {
  AddMessage("2", {"b@x"});
  // Fetching takes 10 times 20 milliseconds, while the server closes after 50. The link is thus
  // gone when the second message is ready, and the poll behind the fetch must find that out before
  // a mail phase starts.
  outbox_.whileFetching = [] {
    for (int i = 0; i < 10; i++) WaitAndPump(std::chrono::milliseconds(20));
  };
  EXPECT_FALSE(Run({{".", [](ServerTalk& talk) {
                       talk.Say("250 taken\r\n");
                       talk.Pause(std::chrono::milliseconds(50));
                       talk.Say("421 too slow\r\n");
                       talk.Close();
                     }}}));
  EXPECT_EQ(outbox_.outcomes, std::vector<SendState>{SendState::kSent});
  EXPECT_EQ(outbox_.released, 1);
  EXPECT_NE(errorText_, "");
}

TEST_F(SmtpSession, HasMorePatienceOnlyWhileTheServerExaminesAMessage) {
  AddMessage("2", {"b@x"});
  const auto takeTime = [](ServerTalk& talk) {
    // Nine minutes lie within the ten that SmtpEOFCommand grants the server, but beyond what a
    // RCPT waits for.
    PassMinutes(9);
    talk.Say("250 ok\r\n");
  };
  EXPECT_TRUE(Run({{".", takeTime}}));
  EXPECT_EQ(outbox_.outcomes, (std::vector<SendState>{SendState::kSent, SendState::kSent}));

  outbox_ = OutboxStandIn();
  AddMessage("1", {"a@x"});
  AddMessage("2", {"b@x"});
  // The first message is answered as late as before and counts as sent; the session fails at the
  // second one's recipient.
  EXPECT_FALSE(Run({{".", takeTime}, {"RCPT TO:<b", takeTime}}));
  EXPECT_EQ(outbox_.outcomes, std::vector<SendState>{SendState::kSent});
  EXPECT_EQ(errorText_, "The server did not respond");
}

TEST_F(SmtpSession, KnowsAMessageThatTheServerRefusesDuringTheUpload) {
  for (const bool closes : {false, true}) {
    SCOPED_TRACE(closes);
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x"}, std::string(20000000, 'x'));
    EXPECT_FALSE(Run({{"DATA", [closes](ServerTalk& talk) {
                         talk.Say("354 go\r\n");
                         talk.Bytes(100000);
                         // The reply comes while the upload still runs, and its first line has 604
                         // characters. That line makes the recorded text long, so only the ends of
                         // the texts are compared.
                         talk.Say("552-" + std::string(600, '.') + "\r\n552 too large\r\n");
                         if (closes) talk.Close();
                         talk.Until("\r\n.\r\n");
                         FallSilent(talk);
                       }}}));
    EXPECT_TRUE(outbox_.badAddresses.ends_with(" too large\n")) << outbox_.badAddresses;
    // Whether the server closes or falls silent after the upload, the session can't go on and
    // gives up. The refusal was noted before that and remains the error text.
    EXPECT_EQ(outbox_.released, 1);
    EXPECT_TRUE(errorText_.starts_with("The server refuses the message \"About 1\"")) << errorText_;
  }
}

TEST_F(SmtpSession, EndsWithoutTheMessageFile) {
  for (const char* text : {"", "gone"}) {
    outbox_ = OutboxStandIn();
    AddMessage("1", {"a@x"}, text);
    // The empty text leaves an empty file in place; the other file is deleted after the outbox has
    // learned its path.
    if (*text) DeleteFile(outbox_.messages[0].file);
    EXPECT_FALSE(Run());
    EXPECT_EQ(errorText_, "Error -- file I/O");
    // Behind DATA nothing may follow, not even the end-of-data line, or the server would accept a
    // message without a text.
    EXPECT_TRUE(heard_.ends_with("DATA\r\n")) << "the server must not take an empty mail";
    EXPECT_EQ(outbox_.released, 1);
  }
}

TEST_F(SmtpSession, TellsOfAMessageThatCantBeConverted) {
  for (const bool isRefused : {false, true}) {
    SCOPED_TRACE(isRefused);
    outbox_ = OutboxStandIn();
    outbox_.messages.emplace_back();
    AddMessage("2", {"a@x"});
    EXPECT_FALSE(Run(isRefused ? Surprises{{"RCPT", Say("550 no such user\r\n")}} : Surprises{}));
    EXPECT_TRUE(heard_.ends_with(isRefused ? "RSET\r\nQUIT\r\n" : "\r\n.\r\nQUIT\r\n"));
    // The conversion error is a passing one, so a refused recipient replaces its text and clears
    // its title.
    EXPECT_EQ(title_, isRefused ? "" : "Conversion Error") << "which comes again at the next session";
    EXPECT_EQ(errorText_.starts_with("At least one of the recipients"), isRefused) << errorText_;
  }
}

TEST_F(SmtpSession, CanBeAborted) {
  outbox_.messages.clear();
  AddMessage("1", {"a@x"}, std::string(5000000, 'x'));
  status_.whenMoving = [this] {
    // Abort serves messages while it waits, so the hook may run again within it; the check keeps
    // it from calling Abort a second time.
    if (!session_->WasAborted()) session_->Abort();
  };
  EXPECT_FALSE(Run());
  EXPECT_TRUE(outbox_.outcomes.empty());
  // Run releases the message itself once the aborted phase is gone.
  EXPECT_EQ(outbox_.released, 1);
}

TEST_F(SmtpSession, UsesTheMailboxAddressWithoutASender) {
  data_.senderAddress.clear();
  // The field holds a whole mailbox address here, which then stands in MAIL FROM as it is.
  data_.popServer = "ann@pop";
  EXPECT_TRUE(Run());
  EXPECT_NE(heard_.find("MAIL FROM:<ann@pop>\r\n"), heard_.npos);
}

}  // namespace
}  // namespace lark
