/*
 * Tests messages between real processes: the test program starts itself again through PeerProcess
 * to run one of the DISABLED_ tests as the other side. The two find each other by window name, and
 * named events tell when the other side has reached a certain point. A TemporaryHome has to exist
 * before the second process starts, and the first window before a peer that looks for it. The
 * tests cover sends in both directions, a peer that is stopped, one that is killed, and one that
 * takes the place of another.
 */
#include "platform/process_link.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <future>
#include <thread>

#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/peer_process_test_support.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// The longest wait for something that should come; a test that goes well doesn't use it up.
constexpr milliseconds kPatience{60000};
constexpr uint32_t kRounds = 500;
// The numbers run from 0 to 11999.
constexpr uint32_t kPosts = 12000;

constexpr uint32_t kReady = kWmUser;           // posted: wParam is the sender's window
constexpr uint32_t kAddOne = kWmUser + 1;      // sent
constexpr uint32_t kSendMany = kWmUser + 2;    // posted: the peer sends kAddOne many times
constexpr uint32_t kAllSent = kWmUser + 3;     // posted: wParam is the count of right answers
constexpr uint32_t kNumbered = kWmUser + 4;    // posted: wParam counts up
constexpr uint32_t kAllNumbers = kWmUser + 5;  // posted: wParam is the count in the right order
constexpr uint32_t kFreeze = kWmUser + 6;      // sent: the peer never answers

uint32_t CountRightAnswers(WindowHandle to) {
  uint32_t right = 0;
  // Adds 1 for a right answer and 0 for a wrong one. The least value expected is 1, so the 0 of a
  // failed send never counts as right.
  for (uint32_t i = 0; i < kRounds; ++i) right += SendMessage(to, kAddOne, i, 0) == i + 1;
  return right;
}

// What the second process does; the first finds its window as "Peer", and is found as "Test".
class Peer {
 public:
  void Run() {
    const WindowHandle window = CreateMessageWindow(
        "Peer", "the peer", [this](WindowHandle self, uint32_t message, uint32_t wParam, uint32_t lParam) {
          return Handle(self, message, wParam, lParam);
        });
    test_ = FindWindow("Test", "the test");
    ASSERT_NE(test_, kNoWindow);
    // Comes after the window is made, because the receiver uses the handle in wParam at once.
    ASSERT_TRUE(PostMessage(test_, kReady, window, 0));
    Message message;
    while (GetMessage(message)) DispatchMessage(message);
  }

 private:
  uint32_t Handle(WindowHandle self, uint32_t message, uint32_t wParam, uint32_t lParam) {
    switch (message) {
      case kAddOne:
        return wParam + 1;
      case kSendMany:
        // The count is finished before the post goes out, so kAllSent also says that this side has
        // stopped sending.
        PostMessage(test_, kAllSent, CountRightAnswers(test_), 0);
        return 0;
      case kNumbered:
        // inOrder_ is also the number expected next. After 0, 1, 3 it stays at 2 for good, so a
        // single lost or displaced number keeps the final count below kPosts.
        inOrder_ += wParam == inOrder_;
        if (wParam == kPosts - 1) PostMessage(test_, kAllNumbers, inOrder_, 0);
        return 0;
      case kFreeze:
        // Tells the test that the message is being handled. Nobody sets "never", so the process
        // sits here until it is killed or its patience ends.
        NamedEvent::Create("frozen")->Set();
        NamedEvent::Create("never")->Wait(kPatience);
        return 0;
      case kWmClose:
        // Ends the loop in Run, and with it the test and the process, whose exit code tells how it
        // went.
        PostQuitMessage(0);
        return 0;
      default:
        return DefWindowProc(self, message, wParam, lParam);
    }
  }

  WindowHandle test_ = kNoWindow;
  uint32_t inOrder_ = 0;
};

TEST(ProcessLink, DISABLED_Peer) { Peer().Run(); }

// Answers every message with the number of its process.
TEST(ProcessLink, DISABLED_Newcomer) {
  CreateMessageWindow("Newcomer", "", [](WindowHandle, uint32_t, uint32_t, uint32_t) {
    return static_cast<uint32_t>(getpid());
  });
  // Set only once the window exists, so whoever waits for it can look the window up right away.
  NamedEvent::Create("ready")->Set();
  Message message;
  while (GetMessage(message)) DispatchMessage(message);
}

// The user's last login has ended meanwhile, and with it the folder where the programs meet.
TEST(ProcessLink, TakesNoOldProgramForTheNewOneInItsPlace) {
  TemporaryHome home;
  const auto startNewcomer = [](std::unique_ptr<PeerProcess>& process) {
    // Made before the process starts, so the event is there whichever side gets to it first.
    const auto ready = NamedEvent::Create("ready");
    process = std::make_unique<PeerProcess>("ProcessLink.DISABLED_Newcomer");
    EXPECT_EQ(ready->Wait(kPatience), WaitResult::kSignalled);
    return SendMessage(FindWindow("Newcomer", ""), kWmUser, 0, 0);
  };
  std::unique_ptr<PeerProcess> first, second;
  const uint32_t firstNumber = startNewcomer(first);
  // 0 is what a failed send gives, and no process has that number.
  EXPECT_NE(firstNumber, 0u);
  std::filesystem::remove_all(HostPath(home.Path("Run")));
  // The first process isn't waited for until the end of the test, so the system can't give its
  // number to the second: equal numbers would mean that the old process had answered.
  EXPECT_NE(startNewcomer(second), firstNumber);
}

// Changes its own window and looks for that of the test without end.
TEST(ProcessLink, DISABLED_Busy) {
  const WindowHandle window =
      CreateMessageWindow("Busy", "", [](WindowHandle, uint32_t, uint32_t, uint32_t) { return 0u; });
  NamedEvent::Create("ready")->Set();
  while (FindWindow("Test", "") != kNoWindow) SetWindowText(window, "busy");
}

TEST(ProcessLink, IsHeldUpByNobodyWhoStandsStill) {
  TemporaryHome home;
  const WindowHandle window =
      CreateMessageWindow("Test", "", [](WindowHandle, uint32_t, uint32_t, uint32_t) { return 0u; });
  const auto ready = NamedEvent::Create("ready");
  PeerProcess busy("ProcessLink.DISABLED_Busy");
  ASSERT_EQ(ready->Wait(kPatience), WaitResult::kSignalled);
  // A round stops the peer wherever it happens to be, perhaps in the midst of a change to its
  // window; many rounds raise the chance of such a moment.
  for (int i = 0; i < 50 && !HasFailure(); ++i) {
    busy.Pause();
    std::this_thread::sleep_for(milliseconds(1));
    // Runs on a thread of its own, so that a call that hangs shows up as a timeout. The future's
    // destructor waits for that thread, and Continue comes before it to let a blocked call finish.
    const auto isDone = std::async(std::launch::async, [window] {
      return SetWindowText(window, "still here") && FindWindow("Busy", "") != kNoWindow;
    });
    EXPECT_EQ(isDone.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    busy.Continue();
  }
  // The peer's loop runs until this window is gone, so waiting for its end first would take
  // forever.
  DestroyWindow(window);
  EXPECT_TRUE(busy.WaitForEnd());
}

class ProcessLinkTest : public testing::Test {
 protected:
  void SetUp() override {
    // Has to come before the process: the peer looks for this window as soon as it starts and
    // fails without it.
    window_ = CreateMessageWindow("Test", "the test",
                                  [](WindowHandle, uint32_t message, uint32_t wParam, uint32_t) {
                                    return message == kAddOne ? wParam + 1 : 0;
                                  });
    process_ = std::make_unique<PeerProcess>("ProcessLink.DISABLED_Peer");
    peer_ = Await(kReady);
    ASSERT_EQ(FindWindow("Peer", "the peer"), peer_);
  }
  void TearDown() override { DestroyWindow(window_); }

  // The wParam of the next message of this kind.
  static uint32_t Await(uint32_t kind) {
    const auto end = steady_clock::now() + kPatience;
    while (steady_clock::now() < end) {
      while (std::optional<Message> message = PeekMessage(Peek::kRemove)) {
        if (message->message == kind) return message->wParam;
        DispatchMessage(*message);
      }
      WaitMessage(kPatience);
    }
    ADD_FAILURE() << "message " << kind << " didn't come";
    return 0;
  }

  // Declared first and so destroyed last: the peer is killed before the folder that it uses goes.
  TemporaryHome home_;
  std::unique_ptr<NamedEvent> frozen_ = NamedEvent::Create("frozen");
  WindowHandle window_ = kNoWindow;
  WindowHandle peer_ = kNoWindow;
  std::unique_ptr<PeerProcess> process_;
};

TEST_F(ProcessLinkTest, SendsInBothDirectionsAtOnceWithoutHanging) {
  // The peer begins its 500 sends while this side makes its own, so both must answer the other
  // while they wait for an answer themselves.
  ASSERT_TRUE(PostMessage(peer_, kSendMany, 0, 0));
  EXPECT_EQ(CountRightAnswers(peer_), kRounds);
  EXPECT_EQ(Await(kAllSent), kRounds);

  EXPECT_EQ(FindWindow("Peer", "another"), kNoWindow);
  EXPECT_EQ(FindWindow("", "the peer"), peer_);
  EXPECT_EQ(GetWindowText(peer_), "the peer");
  EXPECT_FALSE(DestroyWindow(peer_)) << "it belongs to another";
  PostMessage(peer_, kWmClose, 0, 0);
  EXPECT_TRUE(process_->WaitForEnd());
  EXPECT_EQ(FindWindow("Peer", ""), kNoWindow);
}

TEST_F(ProcessLinkTest, KeepsWhatIsPostedToAProcessThatStandsStill) {
  process_->Pause();
  // The peer takes nothing in during this loop, yet the posts must succeed. Its count shows
  // afterwards whether they came complete and in order.
  for (uint32_t i = 0; i < kPosts; ++i) ASSERT_TRUE(PostMessage(peer_, kNumbered, i, 0));
  process_->Continue();
  EXPECT_EQ(Await(kAllNumbers), kPosts);
}

TEST_F(ProcessLinkTest, NoticesAtOnceThatTheReceiverWasKilledBeforeItsAnswer) {
  steady_clock::time_point killed;
  std::thread killer([&] {
    // Without this wait the kill could come before the message had arrived, and the test would no
    // longer be about an answer that is due.
    EXPECT_EQ(frozen_->Wait(kPatience), WaitResult::kSignalled);
    killed = steady_clock::now();
    process_->Kill();
  });
  EXPECT_EQ(SendMessage(peer_, kFreeze, 0, 0), 0u);
  const steady_clock::time_point noticed = steady_clock::now();
  // The join also makes it right to read killed, which the other thread has written.
  killer.join();
  // Far below the minute that the peer would sit there, so the 0 can only come from noticing its
  // death.
  EXPECT_LT(noticed - killed, std::chrono::seconds(5));
  EXPECT_EQ(FindWindow("Peer", ""), kNoWindow);
  EXPECT_FALSE(IsWindow(peer_));
  EXPECT_FALSE(PostMessage(peer_, kAddOne, 0, 0));
  EXPECT_EQ(SendMessage(peer_, kAddOne, 0, 0), 0u);
}

}  // namespace
}  // namespace lark
