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

// Takes all mail and counts the copies that each recipient gets. Recipients are the letters a to c.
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

  std::atomic<int> copies_[3] = {};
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

// Whatever goes wrong once at any point of a session: after the next one each mail has been sent to everybody
// and is among the sent ones, and nobody has more than one copy too many.
void InterruptEachChange(int error) {
  bool isInterrupted = true;
  int step = 0;
  for (; isInterrupted; step++) {
    SCOPED_TRACE(step);
    const MailFolders folders;
    const CountingServer server;
    folders.AddMessage("1", "aB", "one");
    folders.AddMessage("2", "c", "two");
    isInterrupted = Interrupt(step, error, [&] { Send(folders.account, server.Port()); });
    RunApart([&] { Send(folders.account, server.Port()); });
    server.WaitForEnd();

    int copies = 0;
    for (const char recipient : {'a', 'b', 'c'}) {
      EXPECT_GE(server.CopiesFor(recipient), 1) << recipient;
      copies += server.CopiesFor(recipient);
    }
    EXPECT_LE(copies, 4);
    Names sent = folders.ListedMessages("SentMail");
    std::ranges::sort(sent);
    EXPECT_EQ(sent, (Names{"one", "two"}));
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
