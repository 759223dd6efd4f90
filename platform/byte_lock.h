#pragma once

#include <sys/types.h>

namespace lark {

// Locks on single bytes of a file, between all who opened it, in this process too. They end with the opened
// file, so also with a process that was killed. The byte needs not exist.

enum class ByteLock { kShared, kAlone };

// Waits for the lock; for what others hold only for a moment.
bool LockByte(int file, off_t position, ByteLock lock);
bool TryLockByte(int file, off_t position, ByteLock lock);
void UnlockByte(int file, off_t position);
bool IsByteLockedByOthers(int file, off_t position);

}  // namespace lark
