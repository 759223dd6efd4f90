/*
 * Takes a message by creating a lock file that must not exist yet, and gives it back by deleting
 * that file.
 */
#include "store/lk_mail_message_semaphore.h"

#include <utility>

#include "foundation/disk_helpers.h"

namespace lark {
namespace {

FileSpec LockFileOf(std::string_view path) {
  FileSpec file(path);
  file.SetPath(".SEM");
  return file;
}

}  // namespace

bool LkMailMessageSemaphore::Acquire(std::string_view path) {
  File lock;
  const FileError result = lock.Open(LockFileOf(path).GetFullPath(), FileAccess::kWrite,
                                     FileShare::kReadWrite, FileCreate::kCreateNew);
  if (result != FileError::kNone) return false;
  path_ = path;
  return true;
}

// The path is cleared before the deletion, so a second call returns false even when the deletion
// failed.
bool LkMailMessageSemaphore::Release() { return IsHeld() && Release(std::exchange(path_, {})); }

bool LkMailMessageSemaphore::Release(std::string_view path) { return DeleteFileSpec(LockFileOf(path)); }

}  // namespace lark
