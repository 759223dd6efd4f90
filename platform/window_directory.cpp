#include "platform/window_directory.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <cstring>
#include <memory>
#include <stdexcept>

#include "platform/byte_lock.h"
#include "platform/paths.h"

namespace lark {
namespace {

constexpr uint32_t kMostPlaces = 1023;
constexpr uint32_t kMostRecords = 1 << 14;
// Freed records rest for a while, so that a handle kept too long finds nothing instead of a stranger.
constexpr size_t kResting = 64;

// Bytes far behind the records stand for two locks: the process lives; the records are being changed.
constexpr off_t kLifeLock = off_t{1} << 40;
constexpr off_t kRecordsLock = kLifeLock + 1;

constexpr std::string_view kFilePrefix = "windows-";

std::string FileName(uint32_t place) { return std::string(kFilePrefix) + std::to_string(place); }

size_t IndexOf(WindowHandle window) { return (window >> 8) & (kMostRecords - 1); }

off_t PositionOf(size_t index) { return static_cast<off_t>(index * sizeof(WindowRecord)); }

template <size_t size>
void Store(std::array<char, size>& field, std::string_view text) {
  field.fill(0);
  std::copy_n(text.data(), std::min(text.size(), size - 1), field.data());
}

// The file of another process, or of this one, opened for one look or one change.
class DirectoryFile {
 public:
  DirectoryFile(const std::string& path, int mode)
      : file_(open(path.c_str(), mode | O_CLOEXEC | O_NOFOLLOW)) {
    if (file_ < 0) return;
    const ByteLock lock = mode == O_RDWR ? ByteLock::kAlone : ByteLock::kShared;
    isAlive_ = IsByteLockedByOthers(file_, kLifeLock) && LockByte(file_, kRecordsLock, lock);
  }
  ~DirectoryFile() {
    if (file_ >= 0) close(file_);
  }
  DirectoryFile(const DirectoryFile&) = delete;
  DirectoryFile& operator=(const DirectoryFile&) = delete;

  bool IsAlive() const { return isAlive_; }

  std::vector<WindowRecord> ReadAll() const {
    struct stat info;
    if (fstat(file_, &info) != 0) return {};
    std::vector<WindowRecord> records(static_cast<size_t>(info.st_size) / sizeof(WindowRecord));
    const ssize_t size = pread(file_, records.data(), records.size() * sizeof(WindowRecord), 0);
    records.resize(size < 0 ? 0 : static_cast<size_t>(size) / sizeof(WindowRecord));
    return records;
  }

  std::optional<WindowRecord> Read(WindowHandle window) const {
    WindowRecord record;
    if (pread(file_, &record, sizeof record, PositionOf(IndexOf(window))) != sizeof record)
      return std::nullopt;
    if (record.window != window) return std::nullopt;
    return record;
  }

  bool WriteShow(WindowHandle window, Show show) const {
    const uint32_t value = static_cast<uint32_t>(show);
    const off_t position = PositionOf(IndexOf(window)) + static_cast<off_t>(offsetof(WindowRecord, show));
    return pwrite(file_, &value, sizeof value, position) == sizeof value;
  }

 private:
  int file_;
  bool isAlive_ = false;
};

std::string PathOf(WindowHandle window) {
  return RuntimeFolder() + "/" + FileName(WindowDirectory::PlaceOf(window));
}

}  // namespace

// Never destroyed: the process's windows stay where they are until it is gone.
WindowDirectory& WindowDirectory::Get() {
  static WindowDirectory& directory = *new WindowDirectory;
  return directory;
}

std::string WindowDirectory::TakePlace() {
  std::lock_guard lock(mutex_);
  const std::string folder = RuntimeFolder();
  const bool hasWindows = free_.size() < own_.size();
  if (place_ == 0 || (folder != folder_ && !hasWindows)) {
    folder_ = folder;
    uint32_t place = 1;
    while (!TryPlace(place)) {
      if (++place > kMostPlaces) throw std::runtime_error("too many programs have windows");
    }
  }
  return folder_ + "/" + SocketName(place_);
}

bool WindowDirectory::TryPlace(uint32_t place) {
  const std::string path = folder_ + "/" + FileName(place);
  const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
  if (file < 0) return false;
  // Whoever sees the process alive must not see the windows of the one before it.
  if (!TryLockByte(file, kRecordsLock, ByteLock::kAlone) || !TryLockByte(file, kLifeLock, ByteLock::kAlone)) {
    close(file);
    return false;
  }
  if (file_ >= 0) close(file_);
  file_ = file;
  place_ = place;
  own_.clear();
  free_.clear();
  WindowRecord old;
  while (pread(file, &old, sizeof old, PositionOf(own_.size())) == sizeof old) {
    const size_t index = own_.size();
    own_.push_back({.generation = old.generation});
    free_.push_back(index);
    const WindowRecord emptied{.generation = old.generation};
    if (pwrite(file, &emptied, sizeof emptied, PositionOf(index)) != sizeof emptied) break;
  }
  UnlockByte(file, kRecordsLock);
  return true;
}

void WindowDirectory::Write(size_t index, const WindowRecord& record) {
  LockByte(file_, kRecordsLock, ByteLock::kAlone);
  // On a full disk other programs don't see the window; within this one it still works.
  [[maybe_unused]] ssize_t written = pwrite(file_, &record, sizeof record, PositionOf(index));
  UnlockByte(file_, kRecordsLock);
}

std::optional<size_t> WindowDirectory::OwnIndex(WindowHandle window) const {
  const size_t index = IndexOf(window);
  if (index >= own_.size() || own_[index].window != window) return std::nullopt;
  return index;
}

WindowHandle WindowDirectory::Add(std::string_view className, std::string_view title) {
  std::lock_guard lock(mutex_);
  size_t index = own_.size();
  if (free_.size() > kResting || index == kMostRecords) {
    if (free_.empty()) return kNoWindow;
    index = free_.front();
    free_.pop_front();
  } else {
    own_.emplace_back();
  }
  Own& own = own_[index];
  ++own.generation;
  own.window = place_ << 22 | static_cast<uint32_t>(index) << 8 | (own.generation & 0xFF);
  WindowRecord record{.window = own.window, .generation = own.generation};
  Store(record.className, className);
  Store(record.title, title);
  Write(index, record);
  return own.window;
}

void WindowDirectory::Remove(WindowHandle window) {
  std::lock_guard lock(mutex_);
  const std::optional<size_t> index = OwnIndex(window);
  if (!index) return;
  own_[*index].window = kNoWindow;
  free_.push_back(*index);
  Write(*index, {.generation = own_[*index].generation});
}

bool WindowDirectory::SetTitle(WindowHandle window, std::string_view title) {
  std::lock_guard lock(mutex_);
  const std::optional<size_t> index = OwnIndex(window);
  if (!index) return false;
  WindowRecord record;
  LockByte(file_, kRecordsLock, ByteLock::kAlone);
  bool done = pread(file_, &record, sizeof record, PositionOf(*index)) == sizeof record;
  Store(record.title, title);
  done = done && pwrite(file_, &record, sizeof record, PositionOf(*index)) == sizeof record;
  UnlockByte(file_, kRecordsLock);
  return done;
}

bool WindowDirectory::SetShow(WindowHandle window, Show show) {
  DirectoryFile file(PathOf(window), O_RDWR);
  return file.IsAlive() && file.Read(window) && file.WriteShow(window, show);
}

std::optional<WindowRecord> WindowDirectory::Read(WindowHandle window) {
  DirectoryFile file(PathOf(window), O_RDONLY);
  if (!file.IsAlive()) return std::nullopt;
  return file.Read(window);
}

void WindowDirectory::ForEach(const std::function<bool(const WindowRecord&)>& visit) {
  const std::string folder = RuntimeFolder();
  std::vector<std::string> names;
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  while (const dirent* entry = entries ? readdir(entries.get()) : nullptr) {
    if (std::string_view(entry->d_name).starts_with(kFilePrefix)) names.emplace_back(entry->d_name);
  }
  for (const std::string& name : names) {
    std::vector<WindowRecord> records;
    {
      DirectoryFile file(folder + "/" + name, O_RDONLY);
      if (file.IsAlive()) records = file.ReadAll();
    }
    for (const WindowRecord& record : records) {
      if (record.window != kNoWindow && !visit(record)) return;
    }
  }
}

}  // namespace lark
