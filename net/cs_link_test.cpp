/*
 * Runs links against scripted servers on this machine and compares states, replies, error texts
 * and what the server heard. States are compared as a string of StreamState digits in the order of
 * their reports, so "15" means open, then connected. Reports need served messages, which is why
 * the tests pump until a condition holds. Some tests act from within a report or a nested message
 * loop, where the order of events matters most.
 */
#include "net/cs_link.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <chrono>
#include <string_view>
#include <thread>

#include "net/cs_win_sock_stream.h"
#include "net/link_test_support.h"
#include "testing/scripted_server.h"
#include "testing/temporary_home.h"

// Stands before the system's own. The name server doesn't answer questions about "silent".
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wanted, addrinfo** found) {
  // RTLD_NEXT finds the definition behind this one, so the call doesn't come back here. Being
  // static, it is looked up once.
  static const auto systemsOwn = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (name != std::string_view("silent")) return systemsOwn(name, service, wanted, found);
  // The delay keeps a look-up under way long enough for a test to act during it.
  std::this_thread::sleep_for(std::chrono::seconds(2));
  return EAI_AGAIN;
}

namespace lark {
namespace {

constexpr char kLoopback[] = "127.0.0.1";

class Link : public testing::Test {
 protected:
  TemporaryHome home_;
  LkTimer timer_{TimerKind::kBackground};
};

TEST_F(Link, CarriesADialogue) {
  ScriptedServer server([](ServerTalk& talk) {
    // The greeting may take several receives, and the session must still see it whole.
    talk.SayInPieces("+OK ready\r\n", 4);
    talk.Answer("USER ann", "+OK\r\n");
    talk.Answer("QUIT", "+OK bye\r\n");
  });
  RecordingSession session("localhost", server.Port());
  ASSERT_TRUE(session.Link().Open(OpenMode::kDialFirst));
  session.PumpUntil([&] { return session.Replies() == "+OK ready\r\n"; });
  EXPECT_EQ(session.Ask("USER ann\r\n"), "+OK\r\n");
  EXPECT_EQ(session.Ask("QUIT\r\n"), "+OK bye\r\n");
  session.PumpUntilState(StreamState::kDisconnected);
  session.Link().Close();
  session.PumpUntilState(StreamState::kClosed);
  // Open, connected, disconnected, closed: the server's end of the connection is reported before
  // our own Close.
  EXPECT_EQ(session.States(), "1520");
  EXPECT_EQ(server.Heard(), "USER ann\r\nQUIT\r\n");
  EXPECT_EQ(server.Trouble(), "");
}

TEST_F(Link, TellsTheEndAfterTheLastByteAlsoWhenProgressPumpsMessages) {
  std::string text(30000, 'x');
  text += "\n";
  ScriptedServer server([&text](ServerTalk& talk) { talk.Say(text); });
  RecordingSession session(kLoopback, server.Port());
  std::string repliesAtEnd;
  // Pumping within progress lets the message about the end be served while received data are still
  // being handled.
  session.onProgress = [] { WaitAndPump(std::chrono::milliseconds(5)); };
  session.onState = [&](StreamState state) {
    // The replies are copied at the moment of the report; looking at them only afterwards wouldn't
    // show that the last byte came first.
    if (state == StreamState::kDisconnected) repliesAtEnd = session.Replies();
  };
  session.Link().Open(OpenMode::kDirect);
  session.PumpUntilState(StreamState::kDisconnected);
  EXPECT_EQ(repliesAtEnd, text);
  EXPECT_EQ(session.ErrorText(), "");
}

TEST_F(Link, SaysWhyNoConnectionCameAbout) {
  uint16_t freePort;
  {
    ScriptedServer server([](ServerTalk&) {});
    // The server is gone after this block but its port number is kept, so connecting there is
    // refused.
    freePort = server.Port();
  }
  struct Case {
    const char* host;
    uint16_t port;
    std::string states;
    std::string text;
  };
  // The digits differ by failure: "13" is open and then an error, "132" also reports disconnected,
  // and "12" for port 0 ends without any error text.
  const Case cases[] = {
      {kLoopback, freePort, "13", "Connection has been rejected\n\nWinSock error 10061 (0x274d)"},
      {"255.255.255.255", 110, "132", "Invalid address format"},
      {"no..host", 110, "132", "Could not connect to server: gethostbyname() failed"},
      {kLoopback, 0, "12", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.host + std::string(" ") + c.states);
    RecordingSession session(c.host, c.port);
    session.Link().Open(OpenMode::kDirect);
    // Waiting for the number of states, not for their values, lets a wrong state show up in the
    // comparison below.
    session.PumpUntil([&] { return session.States().size() == c.states.size(); });
    EXPECT_EQ(session.States(), c.states);
    EXPECT_EQ(session.ErrorText().substr(0, c.text.size()), c.text);
    // An empty expected text is a prefix of anything, so only this check notices an unexpected
    // error.
    EXPECT_EQ(session.ErrorText().empty(), c.text.empty());
  }
}

TEST_F(Link, CanBeClosedWhileTheNameServerIsSilent) {
  RecordingSession session("silent", 110);
  session.Link().Open(OpenMode::kDirect);
  const auto close = [&](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
    if (message == kWmUser) session.Link().Close();
    return DefWindowProc(window, message, wParam, lParam);
  };
  // The message is posted after Open and served once the test pumps, so Close can come from a
  // message handler while the look-up still waits.
  PostMessage(CreateMessageWindow("", "", close), kWmUser, 0, 0);
  session.PumpUntilState(StreamState::kClosed);
  // No error and no disconnect is reported between open and closed.
  EXPECT_EQ(session.States(), "10");
}

TEST_F(Link, ReportsASystemWithoutSockets) {
  RecordingSession session(kLoopback, 110);
  FailSocketStart(10091);
  EXPECT_FALSE(session.Link().Open(OpenMode::kDirect));
  // Ends the simulated failure, so that the same link can show that it opens after a failed
  // attempt.
  FailSocketStart(0);
  EXPECT_EQ(session.ErrorText(), "WSAStartup() failed\n\nWinSock error 10091 (0x276b)");
  EXPECT_TRUE(session.Link().Open(OpenMode::kDirect));
}

// A server may fall silent before its greeting as well as instead of any reply.
TEST_F(Link, GivesUpAServerThatStaysSilentFor240Seconds) {
  // The first round waits for a greeting that never comes, the second for the reply to a command.
  for (const bool hasGreeted : {false, true}) {
    SCOPED_TRACE(hasGreeted);
    ScriptedServer server([hasGreeted](ServerTalk& talk) {
      if (hasGreeted) talk.Say("+OK\r\n");
      talk.StaySilent();
    });
    RecordingSession session(kLoopback, server.Port());
    session.Link().Open(OpenMode::kDirect);
    session.PumpUntilState(StreamState::kConnected);
    std::string line = "LIST\r\n";
    CxTransaction command;
    if (hasGreeted) {
      session.PumpUntil([&] { return !session.Replies().empty(); });
      command.SetSendBuffer(line.data(), 6);
      session.Link().SendBlock(command);
      // The command must have left before the ticks begin, so that they measure silence and not
      // sending.
      session.PumpUntil([&] { return session.SentBlocks() == 1; });
    }
    const WindowHandle timerWindow = FindWindow("LkBgTimerWindow", "");
    // 240 seconds at two ticks a second make 480.
    constexpr int kTicks = 480;  // two a second
    // The ticks are sent straight to the timer's window, so nobody waits four minutes. After 475
    // of them, 237.5 seconds, there must be no error yet; the last five complete the 480.
    for (int i = 0; i < kTicks - 5; ++i) SendMessage(timerWindow, kWmTimer, 200, 0);
    EXPECT_EQ(session.ErrorText(), "");
    for (int i = 0; i < 5; ++i) SendMessage(timerWindow, kWmTimer, 200, 0);
    EXPECT_EQ(session.ErrorText(), "The server did not respond");
  }
}

TEST_F(Link, SendsWhatCannotWaitWithinTheCallAndOnlyOnce) {
  ScriptedServer server([](ServerTalk& talk) {
    talk.Answer("DELE 1", "+OK\r\n");
    talk.Answer("QUIT", "+OK bye\r\n");
  });
  RecordingSession session(kLoopback, server.Port());
  session.Link().Open(OpenMode::kDirect);
  session.PumpUntilState(StreamState::kConnected);
  std::string line = "DELE 1\r\n";
  CxTransaction command;
  command.SetSendBuffer(line.data(), static_cast<int32_t>(line.size()));
  session.Link().SendBlock(command);
  // SendBlock alone reports nothing yet, as no messages have been served since.
  EXPECT_EQ(session.SentBlocks(), 0);
  session.Link().SendNow();
  EXPECT_EQ(session.SentBlocks(), 1);
  session.PumpUntil([&] { return session.Replies() == "+OK\r\n"; });
  EXPECT_EQ(session.Ask("QUIT\r\n"), "+OK bye\r\n");
  // QUIT was answered after DELE, so a second copy of DELE would show up here.
  EXPECT_EQ(server.Heard(), "DELE 1\r\nQUIT\r\n");
}

TEST_F(Link, IsClosedOnceHoweverFarItCame) {
  RecordingSession session(kLoopback, 110);
  session.Link().Close();
  session.PumpUntilState(StreamState::kClosed);
  // Even a link that was never opened reports closed.
  EXPECT_EQ(session.States(), "0");
  session.Link().Open(OpenMode::kDirect);
  session.Link().Close();
  // Open's report was still to come when Close was called. The second Close adds its 0, and no 1
  // appears before it.
  session.PumpUntil([&session] { return session.States() != "0"; });
  EXPECT_EQ(session.States(), "00") << "nothing opens any more";

  ScriptedServer server([](ServerTalk& talk) {
    talk.Say("+OK\r\n");
    talk.StaySilent();
  });
  RecordingSession open(kLoopback, server.Port());
  open.Link().Open(OpenMode::kDirect);
  // Closes the link from within progress and waits there for the report, so the transfer ends
  // while the protocol is still handling the received bytes.
  open.onProgress = [&open] {
    open.Link().Close();
    open.PumpUntilState(StreamState::kClosed);
  };
  open.PumpUntilState(StreamState::kClosed);
  EXPECT_EQ(open.States(), "150") << "closed while the greeting was being taken";
  // The protocol notices after progress that its transfer has ended and doesn't hand over the
  // greeting.
  EXPECT_EQ(open.Replies(), "");
  EXPECT_TRUE(server.WaitForEnd());
  EXPECT_FALSE(CleanUpSockets()) << "every start of the socket system was undone";
}

TEST_F(Link, LeavesNothingBehindWhenItIsDeletedOpen) {
  ScriptedServer server([](ServerTalk& talk) { talk.StaySilent(); });
  RecordingSession session(kLoopback, server.Port());
  session.Link().Open(OpenMode::kDirect);
  session.PumpUntilState(StreamState::kConnected);
  session.DeleteLink();
  EXPECT_TRUE(server.WaitForEnd());
  EXPECT_FALSE(CleanUpSockets());
  // Serves whatever messages are left over from the deleted link; the states must stay as they
  // were.
  PumpMessages();
  EXPECT_EQ(session.States(), "15");
}

TEST_F(Link, AReplyDuringAnUploadAnswersTheBlockThatEndsIt) {
  // At no more than 32768 bytes a chunk this takes at least 92 chunks, so the server's refusal
  // after 1000 bytes can arrive in the middle.
  const std::string file = home_.Write("mail.eml", std::string(3000000, 'x'));
  ScriptedServer server([](ServerTalk& talk) {
    talk.Say("220 ready\r\n");
    talk.Bytes(1000);
    talk.Say("552 too big\r\n");
    talk.Until("\r\n.\r\n");
    talk.StaySilent();
  });
  RecordingSession session(kLoopback, server.Port());
  session.Link().Open(OpenMode::kDirect);
  session.PumpUntil([&] { return session.Replies() == "220 ready\r\n"; });
  {
    // The block may go out of scope after its report, because the protocol lets go of a block
    // before it reports it as sent.
    CxTransaction upload;
    upload.SetSendFile(file);
    session.Link().SendBlock(upload);
    session.PumpUntil([&] { return session.SentBlocks() == 1; });
  }
  // After a file the protocol doesn't start to receive, so the refusal lies unread until this
  // closing block has been sent and then counts as its reply.
  EXPECT_EQ(session.Ask("\r\n.\r\n"), "552 too big\r\n");
}

TEST_F(Link, WithoutAChoiceOfConnectionDoesNothing) {
  CsConnectionChooser nothing;
  CsConnectionEntry entry;
  CsWinPlatformData platformData;
  // Serves only as the observer; its own link is not opened.
  RecordingSession observer(kLoopback, 1);
  CsLink link(entry, platformData, nothing, observer);
  EXPECT_FALSE(link.IsOk());
  EXPECT_FALSE(link.Open(OpenMode::kDirect));
  EXPECT_TRUE(link.Close());
}

TEST_F(Link, TakesConnectionsWhenItsStreamListens) {
  CsWinPlatformData platformData;
  CsConnectionEntry entry;
  std::unique_ptr<CsConnection> connection = CsConnectionFactory::CreateAcceptedConnection();
  auto ownStream = std::make_unique<CsWinSockStream>(*connection, entry, platformData);
  // Ownership moves to the connection on the next line, but the test still needs Listen and
  // LocalPort, which CsLink doesn't offer.
  CsWinSockStream& stream = *ownStream;
  connection->SetStream(std::move(ownStream));

  struct Host : CxStateHandler {
    void OnLinkState(StreamState state, const ZNString&) override {
      states += std::to_string(static_cast<int>(state));
      // The new connection can be taken only during this report. While takes is false it is left
      // alone, and the client sees its connection end.
      if (state == StreamState::kConnected && takes) accepted = listener->AcceptLink(*this, nullptr);
    }
    std::string states;
    bool takes = false;
    CsLink* listener = nullptr;
    std::unique_ptr<CsLink> accepted;
  } host;
  CsLink listener(std::move(connection), entry, platformData, nullptr, host);
  // The listener needs the host as its observer, so the host can learn of the listener only
  // afterwards.
  host.listener = &listener;
  ASSERT_TRUE(stream.Listen());

  RecordingSession refused(kLoopback, stream.LocalPort());
  refused.Link().Open(OpenMode::kDirect);
  refused.PumpUntilState(StreamState::kDisconnected);
  // Listening, connected, and listening again after the connection that nobody took.
  refused.PumpUntil([&] { return host.states == "454"; });

  host.takes = true;
  RecordingSession client(kLoopback, stream.LocalPort());
  client.Link().Open(OpenMode::kDirect);
  // Client and listener live in the same thread, so pumping through one session serves both ends.
  client.PumpUntil([&] { return host.accepted != nullptr; });
  std::string greeting = "hello\n";
  CxTransaction block;
  block.SetSendBuffer(greeting.data(), 6);
  host.accepted->SendBlock(block);
  client.PumpUntil([&] { return client.Replies() == greeting; });
}

}  // namespace
}  // namespace lark
