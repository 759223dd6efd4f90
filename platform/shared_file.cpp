#include "platform/shared_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cctype>
#include <cerrno>
#include <map>
#include <mutex>

#include "platform/paths.h"

namespace lark {
namespace {

struct flock Range(short type, off_t position) {
  struct flock range {};
  range.l_type = type;
  range.l_whence = SEEK_SET;
  range.l_start = position;
  range.l_len = 1;
  return range;
}

short TypeOf(ByteLock lock) { return lock == ByteLock::kAlone ? F_WRLCK : F_RDLCK; }

// Whoever holds the file keeps a shared lock on this byte of it.
constexpr off_t kHeld = 0;
constexpr size_t kLongestName = 200;

OwnedDescriptor OpenPrivate(const std::string& path) {
  return OwnedDescriptor(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
}

// One process at a time makes or deletes shared files.
class Guard {
 public:
  explicit Guard(const std::string& folder)
      : file_(OpenPrivate(folder + "/objects")), isLocked_(LockByte(file_, 0, ByteLock::kAlone)) {}

  bool IsLocked() const { return isLocked_; }

 private:
  const OwnedDescriptor file_;
  const bool isLocked_;
};

// Letters and digits stay; every other byte is written as a number, so that no name leaves the folder.
std::string FileName(std::string_view kind, std::string_view name) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string result = std::string(kind) + "-";
  for (unsigned char c : name) {
    if (c < 0x80 && std::isalnum(c)) {
      result += static_cast<char>(c);
    } else {
      result += {'%', kDigits[c >> 4], kDigits[c & 15]};
    }
  }
  return result;
}

bool IsAt(int file, const std::string& path) {
  struct stat own, there;
  return fstat(file, &own) == 0 && lstat(path.c_str(), &there) == 0 && own.st_ino == there.st_ino &&
         own.st_dev == there.st_dev;
}

struct OpenFiles {
  std::mutex mutex;
  std::map<std::string, std::weak_ptr<SharedFile>> byPath;
};

OpenFiles& Opened() {
  static OpenFiles& files = *new OpenFiles;
  return files;
}

}  // namespace

bool LockByte(int file, off_t position, ByteLock lock) {
  struct flock range = Range(TypeOf(lock), position);
  while (fcntl(file, F_OFD_SETLKW, &range) != 0) {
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
  struct flock range = Range(F_WRLCK, position);
  return fcntl(file, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK;
}

std::shared_ptr<SharedFile> SharedFile::Open(std::string_view kind, std::string_view name, size_t size,
                                             bool& existed, const std::function<void(void*)>& initialise) {
  const std::string folder = FindRuntimeFolder();
  const std::string fileName = FileName(kind, name);
  const std::string path = folder + "/" + fileName;
  if (folder.empty() || fileName.size() > kLongestName || size == 0) return nullptr;

  std::lock_guard lock(Opened().mutex);
  std::weak_ptr<SharedFile>& known = Opened().byPath[path];
  if (std::shared_ptr<SharedFile> file = known.lock()) {
    existed = true;
    return file->size_ >= size ? file : nullptr;
  }
  Guard guard(folder);
  if (!guard.IsLocked()) return nullptr;
  std::shared_ptr<SharedFile> file(new SharedFile(path, OpenPrivate(path)));
  existed = IsByteLockedByOthers(file->file_, kHeld);
  if (!file->Map(size, !existed)) return nullptr;
  if (!existed && initialise) initialise(file->memory_);
  if (!LockByte(file->file_, kHeld, ByteLock::kShared)) return nullptr;
  known = file;
  return file;
}

bool SharedFile::Map(size_t size, bool isNew) {
  if (isNew) {
    // Room is taken now: a disk that is full later would end whoever writes to the memory.
    const off_t length = static_cast<off_t>(size);
    if (ftruncate(file_, 0) != 0 || posix_fallocate(file_, 0, length) != 0) return false;
  }
  struct stat info;
  if (fstat(file_, &info) != 0 || static_cast<size_t>(info.st_size) < size) return false;
  size_ = static_cast<size_t>(info.st_size);
  void* memory = mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
  if (memory == MAP_FAILED) return false;
  memory_ = memory;
  return true;
}

SharedFile::~SharedFile() {
  if (memory_) munmap(memory_, size_);
  UnlockByte(file_, kHeld);
  // Open holds this guard when it gives up a file that it couldn't map; that file stays for the next who
  // asks.
  if (memory_) {
    Guard guard(path_.substr(0, path_.rfind('/')));
    // When the folder has been made anew meanwhile, the file there belongs to others.
    if (guard.IsLocked() && !IsByteLockedByOthers(file_, kHeld) && IsAt(file_, path_)) unlink(path_.c_str());
  }
}

}  // namespace lark
