/*
 * Tests the waiting open against a second process that holds the file for a set time, and measures
 * how long the call takes. A wait shows as elapsed time and as served messages; a refusal to wait
 * shows as a return before the first retry at 500 ms.
 */
#include "foundation/zn_file_retry_open.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>

#include "foundation/message_pump.h"
#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

class ZnFileRetryOpenTest : public testing::Test {
 protected:
  // Another process that has the file for itself as long as the time says.
  void HoldFor(std::chrono::microseconds time) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    holder_ = fork();
    if (holder_ == 0) {
      File file;
      file.Open(path_, FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting);
      // The byte tells the parent that the open was attempted, so the test can't get to the file
      // first; only then does the holding time run.
      if (write(ready[1], "", 1) == 1) usleep(static_cast<useconds_t>(time.count()));
      // Leaves without running the test program's exit handlers, which the child inherited.
      _exit(0);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    close(ready[0]);
    close(ready[1]);
  }
  ~ZnFileRetryOpenTest() override {
    // Collects the child, so that its hold on the file ends before the next test.
    if (holder_ > 0) waitpid(holder_, nullptr, 0);
  }

  TemporaryHome home_;
  std::string path_ = home_.Write("DFile", "records");
  LkTimer timer_{TimerKind::kBackground};
  pid_t holder_ = 0;
};

TEST_F(ZnFileRetryOpenTest, WaitsForAnotherProgramAndServesMessagesMeanwhile) {
  int served = 0;
  WindowHandle window = CreateMessageWindow("test", "", [&](auto, auto, auto, auto) { return served++, 0u; });
  HoldFor(700ms);
  PostMessage(window, kWmUser, 0, 0);

  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_TRUE(file.OpenPath(path_, kOpenRead | kOpenBinary));
  const auto waited = Clock::now() - start;
  // The retry at 500 ms still meets the holder; the one at 1000 ms succeeds.
  EXPECT_GE(waited, 600ms);
  EXPECT_LE(waited, 2000ms);
  EXPECT_EQ(served, 1);
  std::string text;
  file >> text;
  EXPECT_EQ(text, "records");
  DestroyWindow(window);
}

TEST_F(ZnFileRetryOpenTest, WaitsNeitherForAMissingFileNorInOpen) {
  HoldFor(1500ms);
  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(home_.Path("Absent"), kOpenRead));
  file.SetPath(path_);
  EXPECT_FALSE(file.Open(kOpenRead));
  EXPECT_LT(Clock::now() - start, 400ms);
}

TEST_F(ZnFileRetryOpenTest, GivesUpWhenTheProgramQuits) {
  HoldFor(1500ms);
  PostQuitMessage(0);
  const auto start = Clock::now();
  ZnFileRetryOpen file;
  EXPECT_FALSE(file.OpenPath(path_, kOpenRead));
  EXPECT_LT(Clock::now() - start, 400ms);
  EXPECT_TRUE(PumpMessages()) << "the quit stays for the main loop";
  // Takes the quit away, or it would end the next test's wait.
  PeekMessage(Peek::kRemove);
}

}  // namespace
}  // namespace lark
