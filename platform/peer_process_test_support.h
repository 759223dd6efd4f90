#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

namespace lark {

// A second process for a test: the test program, started again to run one test alone. Such a test bears
// DISABLED_ before its name, so that it runs in no other way. The process is killed at the latest with this
// object.
class PeerProcess {
 public:
  explicit PeerProcess(const std::string& test) {
    std::string arguments[] = {"peer", "--gtest_also_run_disabled_tests", "--gtest_brief=1",
                               "--gtest_filter=" + test};
    char* vector[] = {arguments[0].data(), arguments[1].data(), arguments[2].data(), arguments[3].data(),
                      nullptr};
    EXPECT_EQ(posix_spawn(&process_, "/proc/self/exe", nullptr, nullptr, vector, environ), 0);
  }
  ~PeerProcess() { Kill(); }
  PeerProcess(const PeerProcess&) = delete;
  PeerProcess& operator=(const PeerProcess&) = delete;

  void Kill() {
    if (process_ > 0) kill(process_, SIGKILL);
    WaitForEnd();
  }

  // The whole process stands still until Continue.
  void Pause() { kill(process_, SIGSTOP); }
  void Continue() { kill(process_, SIGCONT); }

  // True when all went well in there.
  bool WaitForEnd() {
    int status = -1;
    if (process_ > 0) waitpid(process_, &status, 0);
    process_ = -1;
    return status == 0;
  }

 private:
  pid_t process_ = -1;
};

}  // namespace lark
