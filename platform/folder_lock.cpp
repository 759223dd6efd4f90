#include "platform/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/paths.h"

namespace lark {
namespace {

// The folder itself could be locked by all users who may read it.
constexpr char kLockFile[] = "\\.larkspire-lock";
constexpr int kMode = O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC;

}  // namespace

FolderLock::FolderLock(std::string_view folder)
    : descriptor_(open(HostPath(std::string(folder) + kLockFile).c_str(), kMode, 0600)) {
  while (flock(descriptor_, LOCK_EX) != 0 && errno == EINTR) {
  }
}

FolderLock::~FolderLock() {
  if (descriptor_ >= 0) close(descriptor_);
}

}  // namespace lark
