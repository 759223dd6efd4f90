#include "platform/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>
#include <string>

#include "platform/paths.h"

namespace lark {
namespace {

// A file of its own is locked: the folder itself could be locked by every user who may read it.
constexpr char kLockFile[] = "\\.larkspire-lock";
constexpr int kMode = O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC;

}  // namespace

FolderLock::FolderLock(std::string_view folder)
    : file_(open(HostPath(std::string(folder) + kLockFile).c_str(), kMode, 0600)) {
  while (flock(file_, LOCK_EX) != 0 && errno == EINTR) {
  }
}

}  // namespace lark
