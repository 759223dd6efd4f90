#include "platform/window_directory.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "platform/paths.h"
#include "platform/shared_file.h"

namespace lark {
namespace {

constexpr uint32_t kMostPlaces = 1023;
// How much of a handle is the window's number; the place stands above.
constexpr uint32_t kNumberBits = 22;
constexpr uint32_t kMostNumbers = (1 << kNumberBits) - 1;

// Bytes far behind the records stand for two locks: the process lives; somebody is about to take its place.
// Nobody waits for them: whoever holds one may have been stopped.
constexpr off_t kLifeLock = off_t{1} << 40;
constexpr off_t kTakingLock = kLifeLock + 1;

constexpr std::string_view kFilePrefix = "windows-";

std::string FileOf(const std::string& folder, uint32_t place) {
  return folder + "/" + std::string(kFilePrefix) + std::to_string(place);
}

std::string SocketOfPlace(const std::string& folder, uint32_t place) {
  return folder + "/messages-" + std::to_string(place);
}

template <size_t size>
void Store(std::array<char, size>& field, std::string_view text) {
  field.fill(0);
  std::copy_n(text.data(), std::min(text.size(), size - 1), field.data());
}

// Reads the records of all windows, also closed ones, until they come out the same twice: their process may
// be writing meanwhile.
std::vector<WindowRecord> ReadRecords(int file) {
  struct stat info;
  if (fstat(file, &info) != 0) return {};
  std::vector<WindowRecord> records(static_cast<size_t>(info.st_size) / sizeof(WindowRecord));
  std::vector<WindowRecord> before;
  do {
    before = records;
    const ssize_t size = pread(file, records.data(), records.size() * sizeof(WindowRecord), 0);
    records.resize(size < 0 ? 0 : static_cast<size_t>(size) / sizeof(WindowRecord));
  } while (records != before);
  return records;
}

// Marks the windows that an ended process has left as closed, and hands out their records.
bool CloseWindows(int file, std::vector<WindowRecord>& records) {
  records = ReadRecords(file);
  for (WindowRecord& record : records) record.isOpen = 0;
  const size_t size = records.size() * sizeof(WindowRecord);
  return pwrite(file, records.data(), size, 0) == static_cast<ssize_t>(size);
}

// None when the process has ended.
std::vector<WindowRecord> ReadWindows(const std::string& path) {
  const OwnedDescriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW));
  std::vector<WindowRecord> records;
  if (IsByteLockedByOthers(file, kLifeLock)) records = ReadRecords(file);
  std::erase_if(records, [](const WindowRecord& record) { return record.isOpen == 0; });
  return records;
}

std::optional<WindowRecord> ReadWindow(const std::string& folder, WindowHandle window) {
  if (folder.empty()) return std::nullopt;
  for (const WindowRecord& record : ReadWindows(FileOf(folder, window >> kNumberBits))) {
    if (record.window == window) return record;
  }
  return std::nullopt;
}

}  // namespace

// Never destroyed: the process's windows stay where they are until it is gone.
WindowDirectory& WindowDirectory::Get() {
  static WindowDirectory& directory = *new WindowDirectory;
  return directory;
}

std::string WindowDirectory::TakePlace() {
  std::lock_guard lock(mutex_);
  const bool hasWindows = std::any_of(records_.begin(), records_.end(),
                                      [](const WindowRecord& record) { return record.isOpen != 0; });
  // Windows stay where they are, even when the folder is gone.
  const std::string folder = hasWindows ? folder_ : FindRuntimeFolder();
  if (folder.empty()) {
    folder_.clear();
    file_ = OwnedDescriptor();
    place_ = 0;
    return "";
  }
  if (place_ == 0 || folder != folder_) {
    folder_ = folder;
    uint32_t place = 1;
    while (!TryPlace(place)) {
      if (++place > kMostPlaces) throw std::runtime_error("too many programs have windows");
    }
  }
  return SocketOfPlace(folder_, place_);
}

bool WindowDirectory::TryPlace(uint32_t place) {
  OwnedDescriptor file(open(FileOf(folder_, place).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600));
  std::vector<WindowRecord> records;
  // Whoever sees the process alive must not see the windows of the one before it.
  if (!TryLockByte(file, kTakingLock, ByteLock::kAlone) || IsByteLockedByOthers(file, kLifeLock) ||
      !CloseWindows(file, records) || !TryLockByte(file, kLifeLock, ByteLock::kAlone)) {
    return false;
  }
  UnlockByte(file, kTakingLock);
  file_ = std::move(file);
  place_ = place;
  records_ = std::move(records);
  lastNumber_ = 0;
  for (const WindowRecord& record : records_) {
    lastNumber_ = std::max(lastNumber_, record.window & kMostNumbers);
  }
  return true;
}

WindowHandle WindowDirectory::Add(std::string_view className, std::string_view title) {
  std::lock_guard lock(mutex_);
  const WindowHandle window = NextHandle();
  auto record = std::find_if(records_.begin(), records_.end(),
                             [](const WindowRecord& candidate) { return candidate.isOpen == 0; });
  if (record == records_.end()) record = records_.emplace(record);
  *record = {.window = window, .isOpen = 1};
  Store(record->className, className);
  Store(record->title, title);
  Publish(*record);
  return window;
}

WindowHandle WindowDirectory::NextHandle() {
  WindowHandle window;
  do {
    lastNumber_ = lastNumber_ % kMostNumbers + 1;
    window = place_ << kNumberBits | lastNumber_;
  } while (Find(window));
  return window;
}

WindowRecord* WindowDirectory::Find(WindowHandle window) {
  auto record = std::find_if(records_.begin(), records_.end(), [window](const WindowRecord& candidate) {
    return candidate.window == window && candidate.isOpen != 0;
  });
  return record == records_.end() ? nullptr : &*record;
}

void WindowDirectory::Publish(const WindowRecord& record) {
  const off_t position = (&record - records_.data()) * static_cast<off_t>(sizeof record);
  // On a full disk, or without a file, other programs don't see the window; within this one it still works.
  [[maybe_unused]] ssize_t written = pwrite(file_, &record, sizeof record, position);
}

void WindowDirectory::Remove(WindowHandle window) {
  std::lock_guard lock(mutex_);
  WindowRecord* record = Find(window);
  if (!record) return;
  record->isOpen = 0;
  Publish(*record);
}

bool WindowDirectory::SetTitle(WindowHandle window, std::string_view title) {
  std::lock_guard lock(mutex_);
  WindowRecord* record = Find(window);
  if (!record) return false;
  Store(record->title, title);
  Publish(*record);
  return true;
}

bool WindowDirectory::SetShow(WindowHandle window, Show show) {
  std::lock_guard lock(mutex_);
  WindowRecord* record = Find(window);
  if (!record) return false;
  record->show = show;
  Publish(*record);
  return true;
}

std::optional<WindowRecord> WindowDirectory::Read(WindowHandle window) {
  return ReadWindow(FindRuntimeFolder(), window);
}

std::vector<WindowRecord> WindowDirectory::ReadAll() {
  std::vector<WindowRecord> all;
  std::error_code error;  // without the folder there are no windows
  std::filesystem::directory_iterator entry(FindRuntimeFolder(), error);
  for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
    if (!entry->path().filename().native().starts_with(kFilePrefix)) continue;
    const std::vector<WindowRecord> windows = ReadWindows(entry->path());
    all.insert(all.end(), windows.begin(), windows.end());
  }
  return all;
}

std::string WindowDirectory::SocketOf(WindowHandle window) {
  const std::string folder = FindRuntimeFolder();
  return ReadWindow(folder, window) ? SocketOfPlace(folder, window >> kNumberBits) : "";
}

// Never destroyed: threads may still end, and messages arrive, while the process leaves.
WindowTable& WindowTable::Get() {
  static WindowTable& table = *new WindowTable;
  return table;
}

bool WindowTable::AddClass(std::string_view name, WindowProcedure procedure) {
  std::lock_guard lock(mutex_);
  return classes_.emplace(name, std::make_shared<const WindowProcedure>(std::move(procedure))).second;
}

void WindowTable::RemoveClass(std::string_view name) {
  std::lock_guard lock(mutex_);
  const auto place = classes_.find(name);
  if (place != classes_.end()) classes_.erase(place);
}

std::shared_ptr<const WindowProcedure> WindowTable::ClassProcedure(std::string_view name) {
  std::lock_guard lock(mutex_);
  auto place = classes_.find(name);
  return place == classes_.end() ? nullptr : place->second;
}

// The lock is held until the window is in both places: a message may come as soon as others can find it.
WindowHandle WindowTable::Add(std::string_view className, std::string_view title, Window window) {
  std::lock_guard lock(mutex_);
  const WindowHandle handle = WindowDirectory::Get().Add(className, title);
  windows_[handle] = std::move(window);
  return handle;
}

std::optional<WindowTable::Window> WindowTable::Find(WindowHandle handle) {
  std::lock_guard lock(mutex_);
  auto place = windows_.find(handle);
  if (place == windows_.end()) return std::nullopt;
  return place->second;
}

void WindowTable::Remove(WindowHandle handle) {
  std::lock_guard lock(mutex_);
  WindowDirectory::Get().Remove(handle);
  windows_.erase(handle);
}

std::vector<WindowHandle> WindowTable::WindowsOf(const ThreadQueue& queue) {
  std::lock_guard lock(mutex_);
  std::vector<WindowHandle> handles;
  for (const auto& [handle, window] : windows_) {
    if (window.queue.get() == &queue) handles.push_back(handle);
  }
  return handles;
}

uint32_t CallWindow(const Message& message) {
  std::optional<WindowTable::Window> window = WindowTable::Get().Find(message.window);
  if (!window) return 0;
  return (*window->procedure)(message.window, message.message, message.wParam, message.lParam);
}

}  // namespace lark
