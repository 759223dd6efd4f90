/*
 * Checks, over loopback connections with both ends in this process, which events reach a window,
 * in which order and with which error numbers. The fixture's window notes each event under its
 * socket's handle and then calls the test's own handler, if one is set. Events arrive only while a
 * test handles messages through PumpUntil, so whatever it does before that comes ahead of the
 * first event. The last test reads addresses and needs no fixture.
 */
#include "platform/sockets.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <map>

#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

constexpr uint32_t kLoopback = 0x7F000001;
constexpr uint32_t kAllEvents = kSocketRead | kSocketWrite | kSocketConnect | kSocketClose;

class Sockets : public testing::Test {
 protected:
  struct Event {
    uint32_t kind;
    uint32_t error;
    int lastError;
    bool operator==(const Event&) const = default;
  };

  void SetUp() override {
    ASSERT_EQ(StartSockets(), 0);
    window_ =
        CreateMessageWindow("Test", "", [this](WindowHandle, uint32_t, uint32_t wParam, uint32_t lParam) {
          events_[wParam].push_back({lParam & 0xFFFF, lParam >> 16, GetLastSocketError()});
          if (onEvent_) onEvent_(wParam, lParam & 0xFFFF);
          return 0u;
        });
    listener_ = OpenSocket();
    ASSERT_TRUE(BindSocket(listener_, 0));
    // Room for the connections of the first test, which are all begun before any is accepted.
    ASSERT_TRUE(ListenSocket(listener_, 2000));
  }
  void TearDown() override {
    CloseSocket(listener_);
    DestroyWindow(window_);
    EXPECT_TRUE(CleanUpSockets());
  }

  SocketHandle Connect(uint16_t port) {
    const SocketHandle client = OpenSocket();
    EXPECT_TRUE(SelectSocketEvents(client, window_, kWmUser, kAllEvents));
    EXPECT_FALSE(ConnectSocket(client, kLoopback, port));
    EXPECT_EQ(GetLastSocketError(), kWouldBlock);
    return client;
  }

  // Handles messages until nothing comes for a moment after `isDone`, so that an event too many shows.
  void PumpUntil(const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (std::chrono::steady_clock::now() < end) {
      while (std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
      // `isDone` is asked only after 50 ms without a message, so a surplus event is noted before
      // the test counts. With a condition that is true from the start, this just waits for quiet.
      if (!WaitMessage(std::chrono::milliseconds(50)) && isDone()) return;
    }
    FAIL() << "events are missing";
  }

  TemporaryHome home_;
  WindowHandle window_ = kNoWindow;
  SocketHandle listener_ = kInvalidSocket;
  std::map<SocketHandle, std::vector<Event>> events_;
  std::function<void(SocketHandle, uint32_t)> onEvent_;
};

TEST_F(Sockets, TellEachEventOnceAndTheCloseAfterTheLastByteUnderAThousandConnections) {
  constexpr int kSize = 2500;
  rlimit files;
  getrlimit(RLIMIT_NOFILE, &files);
  // The soft limit is raised to the hard one, as each connection takes two descriptors. With a
  // hard limit of 1024, the test makes 1024 / 2 - 50 = 462 connections instead of 1000.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
  // Both ends of a connection are in this process, which has some other files too.
  const rlim_t clients = std::min<rlim_t>(1000, files.rlim_max / 2 - 50);

  std::map<SocketHandle, int> received;
  std::vector<char> buffer(1000, 'x');
  // The server waits for a line, answers and closes. The client takes the answer in parts.
  onEvent_ = [&](SocketHandle socket, uint32_t event) {
    if (event == kSocketAccept) {
      const SocketHandle accepted = AcceptSocket(socket, nullptr);
      ASSERT_NE(accepted, kInvalidSocket);
      ASSERT_TRUE(SelectSocketEvents(accepted, window_, kWmUser, kSocketRead | kSocketClose));
    } else if (event == kSocketWrite) {
      EXPECT_EQ(SendSocket(socket, "hello", 5), 5);
    } else if (event == kSocketRead && received.contains(socket)) {
      // Taking 2500 bytes by at most 1000 gives reads of 1000, 1000 and 500, with a new read event
      // after each that leaves data.
      const int size = ReceiveSocket(socket, buffer.data(), static_cast<int>(buffer.size()));
      EXPECT_GT(size, 0);
      received[socket] += size;
    } else if (event == kSocketRead) {
      EXPECT_EQ(ReceiveSocket(socket, buffer.data(), static_cast<int>(buffer.size())), 5);
      const std::string answer(kSize, 'a');
      EXPECT_EQ(SendSocket(socket, answer.data(), kSize), kSize);
      // Closed straight after the send, with the client's five bytes read; unread bytes would make
      // the host reset the connection instead. The client's close event must still wait behind all
      // 2500 bytes.
      CloseSocket(socket);
    } else if (event == kSocketClose) {
      EXPECT_EQ(received[socket], kSize);
      EXPECT_EQ(ReceiveSocket(socket, buffer.data(), 1), 0);
    }
  };
  ASSERT_TRUE(SelectSocketEvents(listener_, window_, kWmUser, kSocketAccept | kSocketClose));
  // No message is handled in this loop, so each client is in `received` before its first event.
  // That is how the handler tells clients from accepted sockets.
  for (rlim_t i = 0; i < clients; ++i) received[Connect(LocalPort(listener_))] = 0;

  PumpUntil([&] {
    return std::all_of(received.begin(), received.end(), [&](const auto& client) {
      const std::vector<Event>& events = events_[client.first];
      return !events.empty() && events.back().kind == kSocketClose;
    });
  });
  for (const auto& [client, size] : received) {
    std::vector<uint32_t> kinds;
    for (const Event& event : events_[client]) {
      EXPECT_EQ(event.error, 0u);
      kinds.push_back(event.kind);
    }
    // Three parts, unless the host delivered fewer bytes at once.
    const std::vector<uint32_t> reads(kinds.size() - 3, kSocketRead);
    std::vector<uint32_t> expected{kSocketConnect, kSocketWrite};
    expected.insert(expected.end(), reads.begin(), reads.end());
    expected.push_back(kSocketClose);
    ASSERT_EQ(kinds, expected);
    EXPECT_GE(reads.size(), 3u);
    CloseSocket(client);
  }
}

TEST_F(Sockets, DataThatNobodyTakesIsToldOnceAndAgainWhenEventsAreChosenAnew) {
  const SocketHandle client = Connect(LocalPort(listener_));
  // The listener has no events chosen in this test, so the accept waits until the connection is
  // there.
  const SocketHandle server = AcceptSocket(listener_, nullptr);
  SendSocket(server, "abc", 3);
  CloseSocket(server);
  auto has = [&](size_t count) { return [&, count] { return events_[client].size() >= count; }; };
  PumpUntil(has(3));
  ASSERT_EQ(events_[client].size(), 3u) << "connect, write, read: the close waits behind the data";
  ASSERT_TRUE(SelectSocketEvents(client, window_, kWmUser, kSocketRead | kSocketClose));
  PumpUntil(has(4));
  ASSERT_EQ(events_[client].size(), 4u);
  EXPECT_EQ(events_[client].back().kind, kSocketRead);

  char buffer[2];
  // Two of three bytes: one is left, so a read event follows. The next read asks for two and gets
  // one, which empties the socket and lets the close through.
  EXPECT_EQ(ReceiveSocket(client, buffer, 2), 2);
  PumpUntil(has(5));
  EXPECT_EQ(events_[client].back().kind, kSocketRead);
  EXPECT_EQ(ReceiveSocket(client, buffer, 2), 1);
  PumpUntil(has(6));
  EXPECT_EQ(events_[client].back().kind, kSocketClose);

  ASSERT_TRUE(SelectSocketEvents(client, window_, kWmUser, kSocketRead | kSocketClose));
  PumpUntil([] { return true; });
  EXPECT_EQ(events_[client].size(), 6u) << "the close is told once";
  CloseSocket(client);
}

TEST_F(Sockets, WritingIsToldAgainOnlyAfterASendThatWouldHaveWaited) {
  const SocketHandle client = Connect(LocalPort(listener_));
  const SocketHandle server = AcceptSocket(listener_, nullptr);
  PumpUntil([&] { return events_[client].size() == 2; });
  const std::string block(1 << 16, 'x');
  size_t sent = 0;
  int size;
  while ((size = SendSocket(client, block.data(), 1 << 16)) > 0) sent += static_cast<size_t>(size);
  EXPECT_EQ(GetLastSocketError(), kWouldBlock);
  // The host holds about 128 KiB unsent, plus what is under way or in the peer's buffer; 1 << 20
  // is 1 MiB.
  EXPECT_LT(sent, 1u << 20) << "a slow connection must not look like one that stands still";
  PumpUntil([] { return true; });
  EXPECT_EQ(events_[client].size(), 2u);

  std::string buffer(1 << 16, 0);
  // `server` has no events chosen, so ReceiveSocket waits for data. `size` is set inside the
  // assertion and added by the loop's step.
  for (size_t taken = 0; taken < sent; taken += static_cast<size_t>(size)) {
    ASSERT_GT(size = ReceiveSocket(server, buffer.data(), 1 << 16), 0);
  }
  PumpUntil([&] { return events_[client].size() == 3; });
  EXPECT_EQ(events_[client].back().kind, kSocketWrite);
  CloseSocket(client);
  CloseSocket(server);
}

TEST_F(Sockets, CarryTheErrorNumbers) {
  const SocketHandle unused = OpenSocket();
  ASSERT_TRUE(BindSocket(unused, 0));
  // `unused` is bound but doesn't listen, so the host refuses the connection.
  const SocketHandle refused = Connect(LocalPort(unused));
  PumpUntil([&] { return !events_[refused].empty(); });
  EXPECT_EQ(events_[refused], (std::vector<Event>{{kSocketConnect, 10061, 10061}}));

  const SocketHandle client = Connect(LocalPort(listener_));
  const SocketHandle server = AcceptSocket(listener_, nullptr);
  char byte;
  EXPECT_EQ(ReceiveSocket(client, &byte, 1), -1);
  EXPECT_EQ(GetLastSocketError(), kWouldBlock);
  // With linger zero the close sends a reset, so the client's close event carries an error, and a
  // read after it must fail with the same number instead of answering 0.
  EXPECT_TRUE(SetLingerZero(server));
  EXPECT_TRUE(CloseSocket(server));
  PumpUntil([&] { return !events_[client].empty() && events_[client].back().kind == kSocketClose; });
  EXPECT_EQ(events_[client].back(), (Event{kSocketClose, 10054, 10054}));
  EXPECT_EQ(ReceiveSocket(client, &byte, 1), -1);
  EXPECT_EQ(GetLastSocketError(), 10054);

  // SO_REUSEADDR doesn't help against a port on which another socket is listening.
  EXPECT_FALSE(BindSocket(refused, LocalPort(listener_)));
  EXPECT_EQ(GetLastSocketError(), 10048);
  EXPECT_TRUE(CloseSocket(client));
  EXPECT_FALSE(CloseSocket(client));
  EXPECT_EQ(GetLastSocketError(), 10038);
  CloseSocket(refused);
  CloseSocket(unused);

  FailSocketStart(10091);
  EXPECT_EQ(StartSockets(), 10091);
  // The error holds for the whole process; left in place, it would fail SetUp of the tests that
  // follow.
  FailSocketStart(0);
}

TEST_F(Sockets, SendNoEventAfterTheirEnd) {
  const SocketHandle client = Connect(LocalPort(listener_));
  const SocketHandle server = AcceptSocket(listener_, nullptr);
  SendSocket(server, "abc", 3);
  while (PeekMessage(Peek::kKeep) == std::nullopt) WaitMessage(std::chrono::seconds(10));
  // kKeep has left at least one event unhandled in the queue. After the close none may arrive, not
  // even the connect event from before it.
  CloseSocket(client);
  PumpUntil([] { return true; });
  EXPECT_TRUE(events_.empty());
  CloseSocket(server);
}

TEST(SocketAddresses, AreReadAsNumbersOnlyWhenTheyAreAddresses) {
  EXPECT_EQ(ParseAddress("10.1.2.3"), 0x0A010203u);
  EXPECT_EQ(ParseAddress("10.1"), 0x0A000001u);
  // The first is a real address whose number is kNoAddress; 256 doesn't fit a byte, and "10.1 x"
  // fails at the space.
  for (const char* none : {"255.255.255.255", "", "256.1.1.1", "1.2.3.4.5", "10.1 x", "mail"}) {
    EXPECT_EQ(ParseAddress(none), kNoAddress) << none;
  }
  EXPECT_EQ(LookUpHost("localhost"), kLoopback);
  EXPECT_EQ(LookUpHost(""), kNoAddress);
}

}  // namespace
}  // namespace lark
