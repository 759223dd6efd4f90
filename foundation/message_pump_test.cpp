/*
 * Drives PumpMessages and WaitAndPump with a message window whose handler records each wParam in
 * served_. The tests post to the window or post a quit, then compare what was served, whether a
 * quit was reported and how long the call slept.
 */
#include "foundation/message_pump.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

class Pump : public testing::Test {
 protected:
  // The window's handler writes to served_, so the window goes here, while the members still
  // exist.
  ~Pump() override { DestroyWindow(window_); }

  TemporaryHome home_;
  std::vector<uint32_t> served_;
  WindowHandle window_ = CreateMessageWindow(
      "PumpTest", "", [this](WindowHandle, uint32_t, uint32_t wParam, uint32_t) -> uint32_t {
        served_.push_back(wParam);
        return 0;
      });
};

TEST_F(Pump, LeavesAQuitForTheMainLoop) {
  EXPECT_FALSE(PumpMessages());
  PostQuitMessage(7);
  // Posted after the quit, yet both window messages must be served before the quit is reported.
  PostMessage(window_, kWmUser, 1, 0);
  PostMessage(window_, kWmQuit, 2, 0);
  EXPECT_TRUE(PumpMessages());
  EXPECT_TRUE(PumpMessages());
  EXPECT_EQ(served_, (std::vector<uint32_t>{1, 2}));
  Message message;
  EXPECT_FALSE(GetMessage(message));
  EXPECT_EQ(message.wParam, 7u);
}

TEST_F(Pump, SleepsUntilAMessageComes) {
  const auto start = Clock::now();
  EXPECT_FALSE(WaitAndPump(50ms));
  EXPECT_GE(Clock::now() - start, 50ms);
  // Already in the queue when the wait begins, so the limit of 10 s must not be used up.
  PostMessage(window_, kWmUser, 3, 0);
  EXPECT_FALSE(WaitAndPump(10s));
  EXPECT_EQ(served_.size(), 1u);
  EXPECT_LT(Clock::now() - start, 5s);
}

TEST_F(Pump, SleepsOnBesideAQuitThatItHasReported) {
  PostQuitMessage(0);
  EXPECT_TRUE(WaitAndPump(10s));
  const auto start = Clock::now();
  EXPECT_TRUE(WaitAndPump(50ms));
  EXPECT_GE(Clock::now() - start, 50ms);
  // Takes out the quit, which both calls left in the queue, so that it doesn't outlast the test.
  PeekMessage(Peek::kRemove);
}

}  // namespace
}  // namespace lark
