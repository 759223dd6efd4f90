/*
 * Tests the listener over real local connections. The connecting side blocks, so it runs on a
 * second thread while the test's own thread pumps the messages that the listener lives on. Silent
 * peers take up all places to show the limit and the timeout.
 */
#include "relay/finger_listener.h"

#include <gtest/gtest.h>

#include <array>
#include <future>

#include "foundation/message_pump.h"
#include "relay/backgrnd_lk_comm.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

constexpr uint32_t kLoopback = 0x7F000001;

// Connects, sends the request and reads to the end.
std::string Finger(uint16_t port, const std::string& request) {
  const SocketHandle socket = OpenSocket();
  // This stays only when the connection fails. An empty answer means that the peer was taken and
  // then closed without a word.
  std::string answer = "(refused)";
  if (ConnectSocket(socket, kLoopback, port)) {
    SendSocket(socket, request.data(), static_cast<int>(request.size()));
    answer.clear();
    char buffer[16];
    for (int count; (count = ReceiveSocket(socket, buffer, sizeof buffer)) > 0;) {
      answer.append(buffer, static_cast<size_t>(count));
    }
  }
  CloseSocket(socket);
  return answer;
}

std::string FingerWhileServing(uint16_t port, const std::string& request) {
  auto answer = std::async(std::launch::async, Finger, port, request);
  while (answer.wait_for(milliseconds(0)) != std::future_status::ready) WaitAndPump(milliseconds(10));
  // The relay's command is posted after the answer is sent, so it may still be queued when the
  // answer is in. This delivers it before the caller looks.
  PumpMessages();
  return answer.get();
}

TEST(FingerListener, AnswersALineAndHasTheRelayCheckItsMail) {
  const TemporaryHome home;
  std::vector<RelayCommand> commands;
  const BackgrndLkComm relay([&](RelayCommand command, uint32_t) {
    commands.push_back(command);
    return 4u;
  });
  FingerListener listener(0);
  listener.Start();
  // Kept in a variable because Port() gives 0 after Stop, and the last request has to try the old
  // port.
  const uint16_t port = listener.Port();
  ASSERT_NE(port, 0);
  const auto finger = [port](const std::string& request) { return FingerWhileServing(port, request); };
  EXPECT_EQ(finger("bob\r\n"), "OK\r\n");
  EXPECT_EQ(finger("\r\n"), "OK\r\n");
  EXPECT_EQ(commands, (std::vector{RelayCommand::kCheckAndSend, RelayCommand::kCheckAndSend}));
  EXPECT_EQ(finger("bob"), "");
  // The request without a line end has added no third command.
  EXPECT_EQ(commands.size(), 2u);

  listener.Stop();
  EXPECT_EQ(finger("bob\r\n"), "(refused)");
}

// They take all the room and say nothing.
class SilentPeers {
 public:
  explicit SilentPeers(const FingerListener& listener) {
    for (SocketHandle& socket : sockets_) {
      // The system completes these connections by itself. The listener accepts them only when
      // messages are pumped.
      socket = OpenSocket();
      EXPECT_TRUE(ConnectSocket(socket, kLoopback, listener.Port()));
    }
  }
  ~SilentPeers() {
    for (const SocketHandle socket : sockets_) CloseSocket(socket);
  }

 private:
  std::array<SocketHandle, FingerListener::kMostPeers> sockets_;
};

TEST(FingerListener, HearsOnlySoManyAtATime) {
  const TemporaryHome home;
  // Ten minutes of patience keep the timeout out of this test, so only the limit can explain the
  // empty answer.
  FingerListener listener(0, std::chrono::minutes(10));
  listener.Start();
  {
    const SilentPeers peers(listener);
    // The silent ones stand first in the queue and fill the 16 places, which makes this request
    // the seventeenth.
    EXPECT_EQ(FingerWhileServing(listener.Port(), "bob\r\n"), "");
  }
  // The silent sockets are closed by now, and their close events make room again.
  EXPECT_EQ(FingerWhileServing(listener.Port(), "bob\r\n"), "OK\r\n");
}

TEST(FingerListener, LosesPatienceWithThoseWhoSayNothing) {
  const TemporaryHome home;
  FingerListener listener(0, milliseconds(50));
  listener.Start();
  const SilentPeers peers(listener);
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  // The first tries may still find all places taken. Each one pumps messages, so the timers of 50
  // milliseconds get to run, and the limit of 30 seconds ends a loop that would never succeed.
  while (FingerWhileServing(listener.Port(), "bob\r\n").empty()) {
    ASSERT_LT(std::chrono::steady_clock::now(), end);
  }
}

}  // namespace
}  // namespace lark
