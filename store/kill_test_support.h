#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/user.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <fstream>
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

namespace lark {

// A system call that a process is about to make.
struct PendingCall {
  pid_t process;
  uint64_t number;
  const uint64_t* arguments;

  bool Is(std::initializer_list<uint64_t> numbers) const { return std::ranges::count(numbers, number) != 0; }

  // The path of the file that it concerns. Sockets and the like have a name without a slash.
  std::string Path() const {
    if (Is({SYS_read, SYS_write, SYS_ftruncate, SYS_fsync, SYS_sendto})) {
      std::error_code failure;
      const auto descriptor = "/proc/" + std::to_string(process) + "/fd/" + std::to_string(arguments[0]);
      return std::filesystem::read_symlink(descriptor, failure).string();
    }
    std::ifstream memory("/proc/" + std::to_string(process) + "/mem", std::ios::binary);
    memory.seekg(static_cast<std::streamoff>(arguments[Is({SYS_unlink, SYS_rename}) ? 0 : 1]));
    std::string path;
    std::getline(memory, path, '\0');
    return path;
  }

  // Whether it concerns a file of the test, other than those by which processes find each other.
  bool IsInHome() const {
    const std::string home = std::getenv("LARK_HOME");
    const std::string path = Path();
    return path.starts_with(home) && !path.starts_with(home + "/Run");
  }

  // Whether it may change a file or a folder, or tells a server something.
  bool ChangesSomething() const {
    if (Is({SYS_sendto})) return true;
    if (Is({SYS_openat})) return (arguments[2] & O_CREAT) != 0 && IsInHome();
    return Is({SYS_write, SYS_ftruncate, SYS_unlink, SYS_unlinkat, SYS_rename, SYS_renameat,
               SYS_renameat2}) &&
           IsInHome();
  }

  bool CanFail() const { return ChangesSomething() || (Is({SYS_openat, SYS_read, SYS_fsync}) && IsInHome()); }
};

// From now on this process stops before each of these calls, until the one that traces it lets it go on.
inline void AnnounceCalls() {
  constexpr uint32_t kCalls[] = {SYS_openat,   SYS_read,   SYS_write,    SYS_ftruncate, SYS_fsync, SYS_unlink,
                                 SYS_unlinkat, SYS_rename, SYS_renameat, SYS_renameat2, SYS_sendto};
  std::vector<sock_filter> filter = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
  for (const uint32_t call : kCalls) {
    filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1));
    filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_TRACE));
  }
  filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));
  const sock_fprog program{static_cast<uint16_t>(filter.size()), filter.data()};
  prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
  prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program);
}

// The call that the process is about to make isn't made, and answers with this error.
inline void FailCall(pid_t process, int error) {
  user_regs_struct registers{};
  ptrace(PTRACE_GETREGS, process, nullptr, &registers);
  registers.orig_rax = static_cast<unsigned long long>(-1);
  registers.rax = static_cast<unsigned long long>(-error);
  ptrace(PTRACE_SETREGS, process, nullptr, &registers);
}

// A child process gets the memory as it is, with the locks that other threads hold just then. A thread that
// sleeps holds none that memory needs.
inline void WaitUntilOtherThreadsSleep() {
  const auto isAwake = [](const std::filesystem::directory_entry& thread) {
    if (thread.path().filename() == std::to_string(gettid())) return false;
    std::string status;
    std::getline(std::ifstream(thread.path() / "stat"), status);
    const size_t nameEnd = status.rfind(')');
    return nameEnd != status.npos && status.compare(nameEnd, 3, ") S") != 0;
  };
  while (std::ranges::any_of(std::filesystem::directory_iterator("/proc/self/task"), isAwake)) usleep(100);
}

// Runs `work` in a child process until `isPoint` answers true for a call that it is about to make. There the
// child is killed. Or, with an `error`, the call fails, and the work goes on. False when the work came to its
// end before.
inline bool InterruptAt(const std::function<bool(const PendingCall&)>& isPoint, int error,
                        const std::function<void()>& work) {
  WaitUntilOtherThreadsSleep();
  const pid_t child = fork();
  if (child == 0) {
    ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
    raise(SIGSTOP);
    AnnounceCalls();
    try {
      work();
    } catch (const std::exception&) {
      // As in the relay, where a session may end so.
    }
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFSTOPPED(status));
  ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESECCOMP | PTRACE_O_EXITKILL);
  for (bool isInterrupted = false;;) {
    ptrace(PTRACE_CONT, child, nullptr, nullptr);
    waitpid(child, &status, 0);
    if (WIFEXITED(status)) {
      EXPECT_EQ(WEXITSTATUS(status), 0);
      return isInterrupted;
    }
    if (WIFSIGNALED(status)) {
      ADD_FAILURE() << "the work ended with signal " << WTERMSIG(status);
      return false;
    }
    if (status >> 8 != (SIGTRAP | PTRACE_EVENT_SECCOMP << 8)) continue;
    __ptrace_syscall_info call{};
    ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof call, &call);
    if (!isPoint({child, call.seccomp.nr, call.seccomp.args})) continue;
    isInterrupted = true;
    if (error != 0) {
      FailCall(child, error);
      continue;
    }
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    return true;
  }
}

// As InterruptAt, right before the work changes something for the n-th time, counted from 0, or, with an
// `error`, makes the n-th call that can fail.
inline bool Interrupt(int n, int error, const std::function<void()>& work) {
  const auto isPoint = [error, n, calls = 0](const PendingCall& call) mutable {
    return (error == 0 ? call.ChangesSomething() : call.CanFail()) && calls++ == n;
  };
  return InterruptAt(isPoint, error, work);
}

inline bool KillBeforeChange(int n, const std::function<void()>& work) { return Interrupt(n, 0, work); }

// Runs `work` to its end in a child process.
inline void RunApart(const std::function<void()>& work) {
  constexpr int kNever = -1;
  Interrupt(kNever, 0, work);
}

}  // namespace lark
