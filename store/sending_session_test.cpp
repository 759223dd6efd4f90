#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cerrno>

#include "foundation/lk_timer.h"
#include "mailproto/smtp_handler.h"
#include "store/kill_test_support.h"
#include "store/lk_folder_manipulator.h"
#include "store/mail_folders_test_support.h"
#include "testing/scripted_server.h"

namespace lark {
namespace {

using Names = std::vector<std::string>;

// Takes all mail and counts the copies that each of the two recipients gets.
class CountingServer {
 public:
  uint16_t Port() const { return server_.Port(); }
  int CopiesFor(char recipient) const { return copies_[static_cast<size_t>(recipient - 'a')]; }
  // Of the dialogues that have begun.
  void WaitForEnd() const { server_.WaitForEnd(server_.Connections()); }

 private:
  void Talk(ServerTalk& talk) {
    std::string recipients;
    talk.Say("220 hello\r\n");
    for (;;) {
      const std::string line = talk.Line();
      talk.Say(line == "DATA" ? "354 go\r\n" : "250 ok\r\n");
      if (line == "QUIT") return;
      if (line.starts_with("MAIL")) recipients.clear();
      if (line.starts_with("RCPT")) recipients += static_cast<char>(line[9] | 0x20);
      if (line != "DATA") continue;
      talk.Until("\r\n.\r\n");
      for (const char recipient : recipients) copies_[static_cast<size_t>(recipient - 'a')]++;
      talk.Say("250 taken\r\n");
    }
  }

  std::atomic<int> copies_[2] = {};
  ScriptedServer server_{[this](ServerTalk& talk) { Talk(talk); }};
};

// As the relay sends an outbox.
void Send(LkBackgndData account, uint16_t port) {
  account.smtpServer = "127.0.0.1";
  account.smtpPort = port;
  account.senderAddress = "me@x";
  const LkTimer timer(TimerKind::kProgram);
  SilentStatus status;
  StandInEngine engine;
  LkFolderManipulator outbox(status, engine.Engine());
  outbox.SetAccount(account);
  const CsWinPlatformData platformData;
  SmtpHandler session(account, outbox, platformData, status, nullptr);
  session.Run();
}

// Whatever goes wrong once at any point of a session: after the next one the mail has been sent to everybody
// and is among the sent ones, and at most one has a copy too many.
void InterruptEachChange(int error) {
  bool isInterrupted = true;
  int step = 0;
  for (; isInterrupted; step++) {
    SCOPED_TRACE(step);
    const MailFolders folders;
    const CountingServer server;
    folders.AddMessage("1", "aB");
    const auto send = [&] { Send(folders.account, server.Port()); };
    if (error == 0) {
      isInterrupted = KillBeforeChange(step, send);
      RunApart(send);
    } else {
      isInterrupted = Interrupt(step, error, [&] {
        send();
        send();
      });
    }
    server.WaitForEnd();

    const int copiesForA = server.CopiesFor('a');
    const int copiesForB = server.CopiesFor('b');
    EXPECT_TRUE(copiesForA >= 1 && copiesForB >= 1 && copiesForA + copiesForB <= 3)
        << copiesForA << " and " << copiesForB;
    EXPECT_EQ(folders.ListedMessages("SentMail"), Names{"text"});
    EXPECT_EQ(folders.Files("OutBox\\?.???"), Names{});
    const auto waiting = folders.Records("OutBox");
    EXPECT_TRUE(std::ranges::none_of(waiting, [](const auto& record) { return record.IsValid(); }));
    EXPECT_EQ(folders.Files("BckgWork\\*"), Names{});
  }
  EXPECT_GT(step, 20);
}

TEST(SendingSession, MayBeKilledAnywhere) { InterruptEachChange(0); }

TEST(SendingSession, MayFailAnywhere) { InterruptEachChange(ENOSPC); }

}  // namespace
}  // namespace lark
