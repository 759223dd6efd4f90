/*
 * Keeps the window classes and windows of this process in two maps under one mutex, and runs
 * window procedures. A procedure is shared by its class entry, the windows made from it and a
 * running call, so removing the class doesn't harm windows that exist. Lookups hand out copies,
 * and the lock is released before a procedure runs.
 */
#include "platform/window_table.h"

#include "platform/window_directory.h"

namespace lark {

// Never destroyed: threads may still end, and messages arrive, while the process leaves.
WindowTable& WindowTable::Get() {
  static WindowTable& table = *new WindowTable;
  return table;
}

// A name that is taken keeps its first procedure, and the answer is false.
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

// The directory is called under this table's lock, as in Add, so it must not call back into the
// table: the mutex isn't recursive.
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
  // This is a copy, so the procedure may destroy its own window or use the table while it runs.
  std::optional<WindowTable::Window> window = WindowTable::Get().Find(message.window);
  if (!window) return 0;
  return (*window->procedure)(message.window, message.message, message.wParam, message.lParam);
}

}  // namespace lark
