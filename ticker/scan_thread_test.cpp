/*
 * Runs a real ScanThread against the fake relay and mail folders of a temporary home. OnList sets
 * a flag from the scan thread, and NextText waits for it, clears it and takes the list. The tests
 * cover a login, changed settings, and the destructor cutting a wait short.
 */
#include "ticker/scan_thread.h"

#include "ticker/ticker_test_support.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

class ScanThreadTest : public TickerTest {
 protected:
  // The next list's last text; empty when none comes in time.
  std::string NextText(ScanThread& scan, milliseconds limit = milliseconds(30000)) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait_for(lock, limit, [this] { return hasList_; })) return {};
    hasList_ = false;
    const std::optional<LtViewList> list = scan.TakeList();
    return !list || list->empty() ? "no items" : list->back().text;
  }

  std::function<void()> OnList() {
    return [this] {
      const std::lock_guard lock(mutex_);
      hasList_ = true;
      changed_.notify_one();
    };
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  bool hasList_ = false;
};

TEST_F(ScanThreadTest, ShowsTheMailOfAUserWhoLogsInAndWhatTheUserChooses) {
  // The later mail is the read one, so the last text is Old at first, and Lunch? once unreadOnly
  // hides Old.
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Lunch?"}, {"Old", "Lee|Ann", 3, true}}));
  ScanThread scan({}, OnList());
  EXPECT_EQ(NextText(scan), "Larkspire is servicing no one... ");
  relay_.LogIn("ann");
  EXPECT_EQ(NextText(scan), "Ann Lee: Old   ");
  scan.Refresh({.unreadOnly = true});
  // Ten seconds is less than the 15 between looks, so a Refresh that didn't cut the pause short
  // would fail here.
  EXPECT_EQ(NextText(scan, milliseconds(10000)), "Ann Lee: Lunch?   ");
}

TEST_F(ScanThreadTest, AsksAgainWhoIsLoggedIn) {
  relay_.LogIn("..");
  ScanThread scan({}, OnList());
  EXPECT_EQ(NextText(scan), "Error: can't get user data from Larkspire.");
  relay_.LogIn("ann");
  std::string text;
  // The same error may arrive again before the new user is noticed, so repeats are skipped. A
  // timeout gives an empty text, which also ends the loop.
  while ((text = NextText(scan)) == "Error: can't get user data from Larkspire.") {
  }
  EXPECT_EQ(text, "no items");
}

TEST_F(ScanThreadTest, EndsAtOnceWhateverItWaitsFor) {
  constexpr milliseconds kAtOnce{5000};  // its patience is 30 seconds
  const auto timeToEnd = [this] {
    auto scan = std::make_unique<ScanThread>(DisplaySettings(), OnList());
    // Gives the thread time to get into the wait that is to be cut short.
    std::this_thread::sleep_for(milliseconds(300));
    const auto start = std::chrono::steady_clock::now();
    // Runs the destructor, which joins the thread, so the measured time is how long the thread
    // takes to end.
    scan.reset();
    return std::chrono::steady_clock::now() - start;
  };
  relay_.LogIn("ann");
  relay_.writesUser_ = false;
  EXPECT_LT(timeToEnd(), kAtOnce) << "the relay doesn't name the user";
  relay_.isDeaf_ = true;
  EXPECT_LT(timeToEnd(), kAtOnce) << "the relay doesn't answer";
  relay_.isDeaf_ = false;
  relay_.writesUser_ = true;
  WriteIndex("ann\\LKMail\\Inbox", Index({}));
  File holder;
  holder.Open(IndexPath("ann\\LKMail\\Inbox"), FileAccess::kReadWrite, FileShare::kNone,
              FileCreate::kOpenExisting);
  EXPECT_LT(timeToEnd(), kAtOnce) << "somebody holds the index";
}

}  // namespace
}  // namespace lark
