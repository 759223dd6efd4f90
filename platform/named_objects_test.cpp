/*
 * Checks that named objects are shared between threads and processes, and that they outlive a
 * killed holder or a lost folder. Two tests run DISABLED_Holder in a second process: it takes the
 * mutex, changes the block and then sets "ready", which tells the test to go on. Names lead to the
 * folder "Run" in the temporary home, which some tests break on purpose.
 */
#include "platform/named_objects.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "platform/message_queue.h"
#include "platform/paths.h"
#include "platform/peer_process_test_support.h"
#include "platform/windows.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds kPatience{60000};
constexpr milliseconds kNow{0};

// Holds everything, then sleeps on the event "door" until it is killed.
TEST(NamedObjects, DISABLED_Holder) {
  // Makes no home of its own: the names must lead to the objects of the test that started it.
  auto mutex = NamedMutex::Create("mutex");
  auto block = SharedBlock::Create("block", 4);
  auto door = NamedEvent::Create("door");
  ASSERT_EQ(mutex->Wait(kPatience), WaitResult::kSignalled);
  block->Bytes()[3] += 1;
  // Comes last, so whoever sees "ready" finds the mutex taken and the byte raised. The event
  // outlives this short-lived handle because the test holds one, too.
  NamedEvent::Create("ready")->Set();
  door->Wait(kPatience);
}

TEST(NamedObjects, SurviveAKilledHolder) {
  TemporaryHome home;
  auto mutex = NamedMutex::Create("mutex");
  auto block = SharedBlock::Create("block", 4);
  auto door = NamedEvent::Create("door");
  auto ready = NamedEvent::Create("ready");
  // Set before the peer starts: its += 1 then gives 8, while a separate block of its own would
  // leave 7 here.
  block->Bytes()[3] = 7;

  PeerProcess holder("NamedObjects.DISABLED_Holder");
  ASSERT_EQ(ready->Wait(kPatience), WaitResult::kSignalled);
  EXPECT_EQ(block->Bytes()[3], 8);
  EXPECT_EQ(mutex->Wait(kNow), WaitResult::kTimeOut);
  EXPECT_FALSE(mutex->Release());

  // Whether this wait begins before the kill or after it, the dead owner must show as kAbandoned.
  // The thread then ends without a Release.
  std::thread waiter([&] { EXPECT_EQ(mutex->Wait(kPatience), WaitResult::kAbandoned); });
  holder.Kill();
  waiter.join();
  // That thread ended as the owner, too.
  EXPECT_EQ(mutex->Wait(kPatience), WaitResult::kAbandoned);
  EXPECT_TRUE(mutex->Release());
  // The death is reported once: after a proper Release the next wait is an ordinary one.
  EXPECT_EQ(mutex->Wait(kNow), WaitResult::kSignalled);
  EXPECT_TRUE(mutex->Release());

  door->Set();
  EXPECT_EQ(door->Wait(kNow), WaitResult::kSignalled) << "the killed waiter took nothing with it";
}

TEST(NamedObjects, ExistAsLongAsSomebodyHoldsThem) {
  TemporaryHome home;
  auto first = SharedBlock::Create("LKBG\\Data", 8);
  ASSERT_TRUE(first);
  EXPECT_FALSE(first->Existed());
  first->Bytes()[0] = 1;
  // A smaller request opens the 8 bytes that are there, but shows just the 4 asked for. The limit
  // stays 8, so 9 gets null below.
  auto second = SharedBlock::Create("LKBG\\Data", 4);
  EXPECT_TRUE(second->Existed());
  EXPECT_EQ(second->Bytes().size(), 4u);
  EXPECT_EQ(second->Bytes()[0], 1);
  EXPECT_FALSE(SharedBlock::Create("LKBG\\Data", 9)) << "larger than it is";
  first.reset();
  second.reset();
  auto third = SharedBlock::Create("LKBG\\Data", 4);
  EXPECT_FALSE(third->Existed());
  EXPECT_EQ(third->Bytes()[0], 0);

  auto owned = NamedMutex::Create("one instance", true);
  // Needs another thread, as the mutex is recursive and its owner's wait would succeed. Asking to
  // own it gives nothing here, because the mutex isn't new.
  std::thread([] {
    auto again = NamedMutex::Create("one instance", true);
    EXPECT_TRUE(again->Existed());
    EXPECT_EQ(again->Wait(kNow), WaitResult::kTimeOut);
  }).join();
  EXPECT_TRUE(owned->Release());
  EXPECT_FALSE(owned->Release());
}

// Some desktops outlive the folder: it goes when the user's last login ends.
TEST(NamedObjects, AProgramLivesOnWithoutTheirFolder) {
  TemporaryHome home;
  const auto ignore = [](WindowHandle, uint32_t, uint32_t, uint32_t) { return 0u; };
  const WindowHandle before = CreateMessageWindow("", "", ignore);
  std::filesystem::remove_all(HostPath(home.Path("Run")));
  // With a plain file in its place the folder can't be made again: PrivateFolder finds no
  // directory and throws.
  home.Write("Run", "a file");
  const WindowHandle later = CreateMessageWindow("", "", ignore);
  EXPECT_TRUE(PostMessage(later, kWmUser, 0, 0));
  EXPECT_EQ(FindWindow("", ""), kNoWindow);
  EXPECT_FALSE(NamedMutex::Create("mutex"));
  DestroyWindow(later);
  DestroyWindow(before);
}

TEST(NamedObjects, AProgramStartsWithoutTheirFolder) {
  TemporaryHome home;
  const auto ignore = [](WindowHandle, uint32_t, uint32_t, uint32_t) { return 0u; };
  DestroyWindow(CreateMessageWindow("", "", ignore));
  std::filesystem::remove_all(HostPath(home.Path("Run")));
  home.Write("Run", "a file");
  uint32_t got = 0;
  const WindowHandle window = CreateMessageWindow(
      "", "", [&got](WindowHandle, uint32_t message, uint32_t, uint32_t) { return got = message; });
  ASSERT_NE(window, kNoWindow);
  EXPECT_TRUE(PostMessage(window, kWmUser, 0, 0));
  DispatchMessage(PeekMessage(Peek::kRemove).value());
  EXPECT_EQ(got, kWmUser);
  EXPECT_TRUE(DestroyWindow(window));

  std::filesystem::remove(HostPath(home.Path("Run")));
  const WindowHandle later = CreateMessageWindow("later", "", ignore);
  EXPECT_EQ(FindWindow("later", ""), later);
  EXPECT_TRUE(FileExists(home.Path("Run\\messages-1"))) << "others can reach it, too";
  DestroyWindow(later);
}

TEST(NamedObjects, StayWhenSomebodyLeavesWhoseFolderIsGone) {
  TemporaryHome home;
  auto old = SharedBlock::Create("block", 4);
  std::filesystem::remove_all(HostPath(home.Path("Run")));
  auto ready = NamedEvent::Create("ready");
  PeerProcess holder("NamedObjects.DISABLED_Holder");
  ASSERT_EQ(ready->Wait(kPatience), WaitResult::kSignalled);
  // Two blocks bear one name now: this one from the removed folder, and the holder's in the new
  // one. Letting go of the old must not remove the other.
  old.reset();
  EXPECT_TRUE(SharedBlock::Create("block", 4)->Existed());
}

TEST(NamedObjects, AnAutoResetEventLetsOneWaiterThroughForEachSet) {
  TemporaryHome home;
  auto event = NamedEvent::Create("event");
  std::atomic<int> passed = 0;
  auto counted = NamedEvent::Create("counted");
  std::vector<std::thread> waiters;
  for (int i = 0; i < 4; ++i) {
    waiters.emplace_back([&] {
      EXPECT_EQ(event->Wait(kPatience), WaitResult::kSignalled);
      ++passed;
      counted->Set();
    });
  }
  for (int set = 1; set <= 4; ++set) {
    event->Set();
    // Waits for each pass before the next Set, so that the count can be compared exactly; it is
    // raised before "counted" is set. The poll below shows that the waiter used the signal up.
    ASSERT_EQ(counted->Wait(kPatience), WaitResult::kSignalled);
    EXPECT_EQ(passed, set);
    EXPECT_EQ(event->Wait(kNow), WaitResult::kTimeOut);
  }
  for (std::thread& waiter : waiters) waiter.join();

  auto manual = NamedEvent::Create("manual", true);
  manual->Set();
  EXPECT_EQ(manual->Wait(kNow), WaitResult::kSignalled);
  EXPECT_EQ(manual->Wait(kNow), WaitResult::kSignalled);
  manual->Reset();
  EXPECT_EQ(manual->Wait(milliseconds(20)), WaitResult::kTimeOut);
}

}  // namespace
}  // namespace lark
