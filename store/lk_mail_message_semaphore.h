#pragma once

#include <string>
#include <string_view>

namespace lark {

// Marks a message of the outbox as being in somebody's hands: by an empty file with its name and the
// extension ".SEM". The desktop client keeps to the same rule.
//
// The lock file outlives the object, and the program: only Release removes it.
class LkMailMessageSemaphore {
 public:
  // `path` is any file of the message. False when somebody has the message, or the lock file can't be made;
  // the lock that is held already stays.
  bool Acquire(std::string_view path);

  // Removes the lock of the message that was acquired last. False when none is held, or it was gone already.
  bool Release();
  // Removes the lock of any message.
  static bool Release(std::string_view path);

  bool IsHeld() const { return !path_.empty(); }

  // Leaves the lock file where it is, for good.
  void Forget() { path_.clear(); }

 private:
  std::string path_;  // of the message; empty while none is held
};

}  // namespace lark
