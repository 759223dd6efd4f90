/*
 * Drives the timer by sending its window the tick message directly, so that whole sequences of
 * ticks run at once and in a known order. Callbacks append letters or count, which shows who was
 * called on which tick. Only the last test waits for real ticks.
 */
#include "foundation/lk_timer.h"

#include <gtest/gtest.h>

#include <optional>

#include "foundation/message_pump.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using namespace std::chrono_literals;

class Timer : public testing::Test {
 protected:
  // A tick of the system timer, without the half second of waiting.
  static void Tick() { SendMessage(FindWindow("LkBgTimerWindow", "LkBgTimerWindow"), kWmTimer, 200, 0); }

  // Declared before the timer, so it is destroyed after it.
  TemporaryHome home_;
  // Being optional, the timer can be destroyed or replaced in the middle of a test.
  std::optional<LkTimer> timer_{TimerKind::kBackground};
};

TEST_F(Timer, CallsEachItemAtItsInterval) {
  std::string calls;
  timer_->AddItem([&] { calls += 'a'; }, 500ms);
  timer_->AddItem([&] { calls += 'b'; }, 1000ms);
  // 1200 ms isn't a multiple of the tick, so the call comes on the third tick, at 1500 ms.
  LkTimerItem* slow = timer_->AddItem([&] { calls += 'c'; }, 1200ms);
  for (int i = 0; i < 3; i++) {
    Tick();
    calls += ' ';
  }
  EXPECT_EQ(calls, "a ab ac ");

  calls.clear();
  Tick();
  // The item has 500 ms behind it here. If they were kept, the new interval would be reached on
  // the next tick instead of the one after it.
  EXPECT_TRUE(timer_->RestartItem(slow, 1000ms));
  Tick();
  Tick();
  EXPECT_EQ(calls, "abaabc");
  EXPECT_TRUE(timer_->RemoveItem(slow));
  EXPECT_FALSE(timer_->RemoveItem(slow));
  EXPECT_FALSE(timer_->RestartItem(slow, 1000ms));
}

TEST_F(Timer, LetsCallbacksChangeTheList) {
  std::string calls;
  LkTimerItem* first = nullptr;
  LkTimerItem* third = nullptr;
  first = timer_->AddItem(
      [&] {
        calls += 'a';
        timer_->RemoveItem(first);
        timer_->RemoveItem(third);
        timer_->AddItem([&] { calls += 'd'; }, 500ms);
      },
      500ms);
  timer_->AddItem([&] { calls += 'b'; }, 500ms);
  third = timer_->AddItem([&] { calls += 'c'; }, 500ms);
  // The walk goes over a copy of the list: the third item is skipped because it is marked as
  // removed, and the new one isn't called before the next tick.
  Tick();
  EXPECT_EQ(calls, "ab");
  Tick();
  EXPECT_EQ(calls, "abbd");
}

TEST_F(Timer, CountsEachTickOnceWhenTicksNest) {
  int depth = 0;
  int others = 0;
  timer_->AddItem(
      [&] {
        if (++depth < 3) Tick();
      },
      500ms);
  timer_->AddItem([&] { others++; }, 500ms);
  // The elapsed time is reset before the callback runs, so each nested tick counts a full 500 ms
  // again. The second item is called once by each of the three walks, the innermost first.
  Tick();
  EXPECT_EQ(depth, 3);
  EXPECT_EQ(others, 3);
}

TEST_F(Timer, MayEndInsideACallback) {
  int calls = 0;
  timer_->AddItem(
      [&] {
        calls++;
        // The walk's copy keeps the running callback alive, and the destructor marks the second
        // item as removed, so it is skipped.
        timer_.reset();
      },
      500ms);
  timer_->AddItem([&] { calls++; }, 500ms);
  Tick();
  EXPECT_EQ(calls, 1);
  EXPECT_EQ(LkTimer::ForCurrentProcess(), nullptr);
}

TEST_F(Timer, TicksWhileMessagesArePumped) {
  // Taken before the new timer starts, so two ticks can't appear to take less than 1000 ms.
  const auto start = std::chrono::steady_clock::now();
  timer_.emplace(TimerKind::kBackground);
  ASSERT_TRUE(timer_->IsReady());
  EXPECT_EQ(LkTimer::ForCurrentProcess(), &*timer_);
  int calls = 0;
  timer_->AddItem([&] { calls++; }, 500ms);
  while (calls < 2) WaitAndPump(10s);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 1000ms);
}

}  // namespace
}  // namespace lark
