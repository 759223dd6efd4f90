/*
 * Takes, tests and frees locks on one byte through fcntl's open-file-description locks, with each
 * function building its own one-byte range.
 */
#include "platform/byte_lock.h"

#include <fcntl.h>

#include <cerrno>

namespace lark {
namespace {

struct flock Range(short type, off_t position) {
  // Zeroed because these lock commands demand an l_pid of 0.
  struct flock range {};
  range.l_type = type;
  range.l_whence = SEEK_SET;
  range.l_start = position;
  range.l_len = 1;
  return range;
}

short TypeOf(ByteLock lock) { return lock == ByteLock::kAlone ? F_WRLCK : F_RDLCK; }

}  // namespace

bool LockByte(int file, off_t position, ByteLock lock) {
  struct flock range = Range(TypeOf(lock), position);
  while (fcntl(file, F_OFD_SETLKW, &range) != 0) {
    // A signal only interrupts the wait; other errors end it.
    if (errno != EINTR) return false;
  }
  return true;
}

bool TryLockByte(int file, off_t position, ByteLock lock) {
  struct flock range = Range(TypeOf(lock), position);
  return fcntl(file, F_OFD_SETLK, &range) == 0;
}

void UnlockByte(int file, off_t position) {
  struct flock range = Range(F_UNLCK, position);
  fcntl(file, F_OFD_SETLK, &range);
}

bool IsByteLockedByOthers(int file, off_t position) {
  // Asks about an exclusive lock, so shared holders count too. Locks taken through the same opened
  // file don't.
  struct flock range = Range(F_WRLCK, position);
  return fcntl(file, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK;
}

}  // namespace lark
