/*
 * Drives the queue of the test's own thread, and those of helper threads, through the public
 * calls. The fixture's windows note what reaches them in `seen_`, which Pump empties, fills and
 * returns. Several cases depend on real time: they either wait generously for something that must
 * come or briefly for something that must not.
 */
#include "platform/message_queue.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/time.h>

#include <csignal>
#include <future>
#include <thread>

#include "platform/clock.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

// Only a failing test waits this long, since the waits that use it end as soon as something is
// there.
constexpr milliseconds kPatience{20000};

class MessageQueue : public testing::Test {
 protected:
  // Notes the messages that it gets.
  WindowHandle MakeWindow() {
    return CreateMessageWindow(
        "Test", "", [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
          // Lower numbers are left out, so that the lists hold what a test posted or a timer sent.
          if (message >= kWmTimer) seen_.push_back(message);
          return DefWindowProc(window, message, wParam, lParam);
        });
  }

  // Handles all that waits; the messages that came, and quit.
  std::vector<uint32_t> Pump() {
    seen_.clear();
    while (std::optional<Message> message = PeekMessage(Peek::kRemove)) {
      // A quit belongs to no window, so the procedure can't note it.
      if (message->message == kWmQuit) seen_.push_back(kWmQuit);
      DispatchMessage(*message);
    }
    return seen_;
  }

  // Sleeps until the queue is readable from outside.
  static bool IsReadable(milliseconds limit) {
    pollfd queue{QueueDescriptor(), POLLIN, 0};
    return poll(&queue, 1, static_cast<int>(limit.count())) == 1;
  }

  TemporaryHome home_;
  std::vector<uint32_t> seen_;
};

TEST_F(MessageQueue, ServesPostedMessagesBeforeQuitAndQuitBeforeTimers) {
  const WindowHandle window = MakeWindow();
  SetTimer(window, 1, 10);
  // The timer is due before anything is posted. If it comes last below, that is due to the order
  // of serving and not to its being late.
  ASSERT_TRUE(IsReadable(kPatience));
  PostMessage(window, kWmUser, 0, 0);
  PostQuitMessage(7);
  // Posted after the quit, yet it must come before it.
  PostMessage(window, kWmUser + 1, 0, 0);

  Message message;
  ASSERT_TRUE(GetMessage(message));
  EXPECT_EQ(message.message, kWmUser);
  ASSERT_TRUE(GetMessage(message));
  EXPECT_EQ(message.message, kWmUser + 1);
  // kKeep leaves the quit in place but counts as having shown it, which is what the next wait
  // depends on.
  EXPECT_EQ(PeekMessage(Peek::kKeep)->message, kWmQuit);
  EXPECT_FALSE(WaitMessage(milliseconds(50))) << "neither the quit that was seen nor the timer behind it";
  ASSERT_FALSE(GetMessage(message));
  EXPECT_EQ(message.wParam, 7u);
  // With the quit taken, the timer that it held back comes through.
  ASSERT_TRUE(GetMessage(message));
  EXPECT_EQ(message.message, kWmTimer);
  DestroyWindow(window);
}

TEST_F(MessageQueue, HoldsOneMessageOfATimerHoweverLateItIsTaken) {
  constexpr int kInterval = 50;
  constexpr size_t kMissed = 10;
  // This clock isn't moved on, and the timer must still come due: timers don't go by it.
  FakeClock clock(0);
  const WindowHandle window = MakeWindow();
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(SetTimer(window, 100, kInterval), 100u);
  ASSERT_TRUE(WaitMessage(kPatience));
  EXPECT_GE(std::chrono::steady_clock::now() - start, milliseconds(kInterval));
  // Ten intervals pass with nobody taking messages. If each were queued, Pump would return about
  // eleven; the test accepts fewer than five, which leaves room for a slow machine.
  std::this_thread::sleep_for(milliseconds(kInterval * kMissed));
  const size_t taken = Pump().size();
  EXPECT_GE(taken, 1u);
  EXPECT_LT(taken, kMissed / 2) << "more than one only when the next is due already";

  EXPECT_TRUE(KillTimer(window, 100));
  EXPECT_FALSE(KillTimer(window, 100));
  // Two intervals of silence show that the killed timer doesn't fire again.
  EXPECT_FALSE(IsReadable(milliseconds(2 * kInterval)));
  DestroyWindow(window);
}

TEST_F(MessageQueue, ADestroyedWindowTakesItsMessagesAndTimersWithIt) {
  const WindowHandle window = MakeWindow();
  const WindowHandle other = MakeWindow();
  SetTimer(window, 1, 10);
  PostMessage(window, kWmUser, 0, 0);
  PostMessage(other, kWmUser + 1, 0, 0);
  ASSERT_TRUE(DestroyWindow(window));
  EXPECT_FALSE(DestroyWindow(window));
  EXPECT_FALSE(IsWindow(window));
  EXPECT_FALSE(PostMessage(window, kWmUser, 0, 0));
  EXPECT_EQ(Pump(), std::vector<uint32_t>{kWmUser + 1});
  // Three times the timer's interval, so a timer left behind would have shown itself.
  EXPECT_FALSE(IsReadable(milliseconds(30)));
  DestroyWindow(other);
}

TEST_F(MessageQueue, AWaitWithNothingToDoUsesNoProcessorTime) {
  const WindowHandle window = MakeWindow();
  PostQuitMessage(0);
  const std::clock_t before = std::clock();
  const auto start = std::chrono::steady_clock::now();
  while (std::chrono::steady_clock::now() - start < milliseconds(1000)) {
    // Looking without taking marks the quit as seen, so each WaitMessage should sleep its full 50
    // ms, about twenty times in all. If the quit ended the sleep, this loop would spin for the
    // whole second.
    ASSERT_EQ(PeekMessage(Peek::kKeep)->message, kWmQuit);
    WaitMessage(milliseconds(50));
  }
  // std::clock counts processor time, not elapsed time: at most a fifth of the second may be spent
  // working.
  EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 5);
  Message message;
  // Takes the quit away, which would otherwise stay in this thread's queue for the next test.
  EXPECT_FALSE(GetMessage(message));
  DestroyWindow(window);
}

TEST_F(MessageQueue, ASignalDoesNotEndAWait) {
  // A handler that does nothing, because an ignored signal wouldn't interrupt a system call at
  // all.
  signal(SIGALRM, [](int) {});
  // Fires once, after 20 ms, well inside the wait of 100 ms.
  const itimerval soon{{}, {0, 20'000}};
  setitimer(ITIMER_REAL, &soon, nullptr);
  EXPECT_FALSE(WaitMessage(milliseconds(100)));
  signal(SIGALRM, SIG_DFL);
}

// Both threads send at once, and each must answer the other's messages while it waits for its own
// answer. If sending only blocked, the two would wait for each other for ever.
TEST_F(MessageQueue, ThreadsSendToEachOtherAtTheSameTimeWithoutHanging) {
  constexpr uint32_t kRounds = 300;
  auto answerPlusOne = [](WindowHandle, uint32_t message, uint32_t wParam, uint32_t) {
    return message == kWmUser ? wParam + 1 : 0;
  };
  auto sendAll = [](WindowHandle to) {
    uint32_t wrong = 0;
    for (uint32_t i = 0; i < kRounds; ++i) wrong += SendMessage(to, kWmUser, i, 0) != i + 1;
    return wrong;
  };
  const WindowHandle ours = CreateMessageWindow("Test", "ours", answerPlusOne);
  std::thread other([&] {
    const WindowHandle theirs = CreateMessageWindow("Test", "theirs", answerPlusOne);
    // Carries the new window's handle to the main thread, which can't know it otherwise.
    PostMessage(ours, kWmUser + 1, theirs, 0);
    EXPECT_EQ(sendAll(ours), 0u);
    PostMessage(ours, kWmUser + 2, 0, 0);
    Message message;
    // Goes on serving after its own sends are done, as the main thread may still be sending to
    // `theirs`.
    while (GetMessage(message)) {
      if (message.message == kWmUser + 3) PostQuitMessage(0);
    }
  });

  Message message;
  ASSERT_TRUE(GetMessage(message));
  const WindowHandle theirs = message.wParam;
  EXPECT_EQ(sendAll(theirs), 0u);
  // While it waits here, GetMessage also answers what the other thread still sends to `ours`.
  ASSERT_TRUE(GetMessage(message));
  EXPECT_EQ(message.message, kWmUser + 2);
  PostMessage(theirs, kWmUser + 3, 0, 0);
  other.join();
  EXPECT_FALSE(IsWindow(theirs)) << "a window ends with its thread";
  // A living window would have answered 2, so 0 shows that nobody did.
  EXPECT_EQ(SendMessage(theirs, kWmUser, 1, 0), 0u);
  DestroyWindow(ours);
}

TEST_F(MessageQueue, WaitsForAReceiverThatHangsNoLongerThanTheLimit) {
  std::promise<WindowHandle> made;
  std::promise<void> mayEnd;
  std::thread hanging([&] {
    // The window belongs to this thread, which then blocks without serving its queue.
    made.set_value(MakeWindow());
    mayEnd.get_future().wait();
  });
  // Default handling answers 1 to this message, so 0 can only mean that the limit ran out.
  EXPECT_EQ(SendMessage(made.get_future().get(), kWmQueryEndSession, 0, 0, milliseconds(50)), 0u);
  // Must come before the join, which would otherwise never return.
  mayEnd.set_value();
  hanging.join();
}

TEST_F(MessageQueue, AcceleratorsTurnCharactersOfAnyWindowIntoCommands) {
  uint32_t command = 0;
  const WindowHandle main =
      CreateMessageWindow("Main", "", [&command](WindowHandle, uint32_t message, uint32_t wParam, uint32_t) {
        if (message == kWmCommand) command = wParam & 0xFFFF;
        return 0u;
      });
  const Accelerator table[] = {{15, 101}, {1, 102}};
  // The message is for window 1, not for `main`: the character alone decides, and 1 stands for
  // command 102.
  EXPECT_TRUE(TranslateAccelerator(main, table, {.window = 1, .message = kWmChar, .wParam = 1}));
  EXPECT_EQ(command, 102u);
  EXPECT_FALSE(TranslateAccelerator(main, table, {.window = 1, .message = kWmChar, .wParam = 2}));
  // The number fits an entry, but the message is no character.
  EXPECT_FALSE(TranslateAccelerator(main, table, {.window = 1, .message = kWmUser, .wParam = 1}));
  DestroyWindow(main);
}

TEST_F(MessageQueue, DefaultHandlingClosesAndRestoresWindows) {
  const WindowHandle window = MakeWindow();
  EXPECT_FALSE(IsWindowVisible(window));
  ShowWindow(window, Show::kMinimize);
  EXPECT_TRUE(IsIconic(window));
  // Restoring also makes the window visible, which it wasn't before it was minimised.
  SendMessage(window, kWmSysCommand, kScRestore, 0);
  EXPECT_FALSE(IsIconic(window));
  EXPECT_TRUE(IsWindowVisible(window));
  EXPECT_EQ(SendMessage(window, kWmQueryEndSession, 0, 0), 1u);
  SendMessage(window, kWmClose, 0, 0);
  EXPECT_FALSE(IsWindow(window));
}

}  // namespace
}  // namespace lark
