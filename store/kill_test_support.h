#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdint>
#include <functional>

namespace lark {

// Whether a system call, given by its number and arguments, may change a file or a folder.
inline bool ChangesFiles(uint64_t call, const uint64_t* arguments) {
  constexpr uint64_t kChangingCalls[] = {SYS_write,  SYS_ftruncate, SYS_unlink,   SYS_unlinkat,
                                         SYS_rename, SYS_renameat,  SYS_renameat2};
  if (call == SYS_openat) return (arguments[2] & O_CREAT) != 0;
  return std::ranges::count(kChangingCalls, call) != 0;
}

// Runs `work` in a child process and kills it right before it changes a file or a folder for the n-th time,
// counted from 0. False when the work came to its end before.
inline bool KillBeforeChange(int n, const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
    raise(SIGSTOP);
    work();
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFSTOPPED(status));
  ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
  for (int changes = 0;;) {
    ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
    waitpid(child, &status, 0);
    if (WIFEXITED(status)) {
      EXPECT_EQ(WEXITSTATUS(status), 0);
      return false;
    }
    __ptrace_syscall_info call{};
    ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof call, &call);
    if (call.op != PTRACE_SYSCALL_INFO_ENTRY || !ChangesFiles(call.entry.nr, call.entry.args)) continue;
    if (changes++ < n) continue;
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    return true;
  }
}

}  // namespace lark
