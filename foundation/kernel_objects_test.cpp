/*
 * Opens the named shared memory, events and mutexes twice under one name and checks that what is
 * done through one object shows through the other. One test leaves a mutex behind in a child
 * process, and another uses two threads to see how the shared text behaves while its mutex is
 * taken. The waits get 0 ms, so they test the state at that moment.
 */
#include "foundation/kernel_objects.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "testing/temporary_home.h"

namespace lark {
namespace {

using namespace std::chrono_literals;

TEST(KernelObjects, ShareOneBlockByName) {
  TemporaryHome home;
  TSharedMem one("Block", 512);
  TSharedMem two("Block", 512);
  ASSERT_EQ(one.Bytes().size(), 512u);
  ASSERT_EQ(two.Bytes().size(), 512u);
  EXPECT_TRUE(CopyStringBounded(one.Bytes(), "ann"));
  EXPECT_STREQ(reinterpret_cast<const char*>(two.Bytes().data()), "ann");
}

TEST(KernelObjects, LetOneWaiterThroughForEachSignal) {
  TemporaryHome home;
  // Both objects stand for one event. The wait through the second uses up the signal set through
  // the first, so the next wait fails.
  TEvent one("Block", false);
  TEvent two("Block", false);
  EXPECT_TRUE(one.Set());
  EXPECT_TRUE(two.Wait(0ms));
  EXPECT_FALSE(one.Wait(0ms));
  EXPECT_TRUE(one.Set());
  EXPECT_TRUE(two.Reset());
  EXPECT_FALSE(one.Wait(0ms));
}

TEST(KernelObjects, GiveAMutexBackWhoseOwnerDied) {
  TemporaryHome home;
  TMutex mutex("Block");
  // The statement runs in a process of its own, which ends without releasing the mutex.
  EXPECT_EXIT(
      {
        TMutex held("Block");
        std::_Exit(held.Wait(0ms) ? 7 : 1);
      },
      testing::ExitedWithCode(7), "");
  // The first wait after the owner's death still reports false. Only the second returns true, so a
  // single failed attempt doesn't mean that somebody holds the mutex.
  EXPECT_FALSE(mutex.Wait(0ms));
  EXPECT_TRUE(mutex.Wait(0ms));
  EXPECT_TRUE(mutex.Release());
}

TEST(KernelObjects, CopyNoMoreThanFits) {
  struct Case {
    size_t size;
    bool fits;
    const char* copy;
  };
  // Size 11 holds ten digits and the terminator. Size 5 leaves room for four digits, and the copy
  // is still terminated.
  const Case cases[] = {{5, false, "0123"}, {10, false, "012345678"}, {11, true, "0123456789"}};
  for (const Case& c : cases) {
    // The filling of x would show up in the comparison if the terminator were missing.
    std::vector<uint8_t> destination(c.size, 'x');
    EXPECT_EQ(CopyStringBounded(destination, "0123456789"), c.fits);
    EXPECT_STREQ(reinterpret_cast<const char*>(destination.data()), c.copy);
  }
  // An empty destination has no room even for the terminator, so an empty text fails too.
  EXPECT_FALSE(CopyStringBounded({}, ""));
}

TEST(KernelObjects, KnowTheFolderOfApplicationData) {
  TemporaryHome home;
  EXPECT_TRUE(GetSpecialFolderPath(kApplicationDataFolder).starts_with(home.Path()));
  EXPECT_EQ(GetSpecialFolderPath(9999), "");
}

TEST(SharedText, NeverWaitsForAPartnerThatHoldsTheBlock) {
  const TemporaryHome home;
  SharedText block("Text", 16);
  EXPECT_TRUE(block.Write("ann"));
  // This wait uses up the signal of the first write. Otherwise the failing wait below couldn't
  // show that a refused write signals nothing.
  EXPECT_TRUE(block.Event().Wait(0ms));
  // The outer thread holds the mutex until the inner one has been joined, so each attempt in
  // between meets a mutex owned by another thread.
  std::thread([] {
    TMutex partner("Text");
    ASSERT_TRUE(partner.Wait(0ms));
    std::thread([] {
      SharedText other("Text", 16);
      EXPECT_FALSE(other.Write("bob"));
      EXPECT_FALSE(other.Event().Wait(0ms));
      EXPECT_EQ(other.Read(), std::nullopt);
    }).join();
    partner.Release();
  }).join();
  // Read gives the whole block of 16 bytes: three letters and 13 zeros, untouched by the refused
  // "bob".
  EXPECT_EQ(block.Read(), "ann" + std::string(13, '\0'));
}

}  // namespace
}  // namespace lark
