#pragma once

#include <sys/types.h>

#include <atomic>
#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/owned_descriptor.h"

namespace lark {

// Locks on single bytes of a file, between all who opened it, in this process too. They end with the opened
// file, so also with a process that was killed. The byte needs not exist.

enum class ByteLock { kShared, kAlone };

// Waits for the lock; for what others hold only for a moment.
bool LockByte(int file, off_t position, ByteLock lock);
bool TryLockByte(int file, off_t position, ByteLock lock);
void UnlockByte(int file, off_t position);
bool IsByteLockedByOthers(int file, off_t position);

// Memory that processes of one user share by name: a file in the runtime folder that each of them maps. It
// starts anew, as zeros, when nobody holds it, and is deleted by the last who lets go. Within a process, all
// holders of a name share one mapping.
class SharedFile {
 public:
  // `kind` keeps names of different kinds apart. `initialise` runs before anybody else can see a new one.
  // Null when it can't be had, or exists with less than `size` bytes.
  static std::shared_ptr<SharedFile> Open(std::string_view kind, std::string_view name, size_t size,
                                          bool& existed, const std::function<void(void*)>& initialise = {});
  ~SharedFile();
  SharedFile(const SharedFile&) = delete;
  SharedFile& operator=(const SharedFile&) = delete;

  void* Memory() const { return memory_; }
  // For a mutex in the memory: how often threads of this process have locked it.
  std::atomic<int>& LocksHeldHere() { return locksHeldHere_; }

 private:
  SharedFile(std::string path, OwnedDescriptor file) : path_(std::move(path)), file_(std::move(file)) {}
  bool Map(size_t size, bool isNew);

  std::string path_;
  const OwnedDescriptor file_;
  void* memory_ = nullptr;
  size_t size_ = 0;
  std::atomic<int> locksHeldHere_ = 0;
};

}  // namespace lark
