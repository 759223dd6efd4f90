#pragma once

#include <sys/resource.h>

#include <csignal>
#include <cstddef>

namespace lark {

// While it lives, no file can grow beyond the limit: the disk is full there.
class FullDisk {
 public:
  explicit FullDisk(size_t limit) {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &old_);
    rlimit full = old_;
    full.rlim_cur = limit;
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &old_);
    signal(SIGXFSZ, SIG_DFL);
  }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  rlimit old_;
};

}  // namespace lark
