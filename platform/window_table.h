#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "platform/thread_queue.h"

namespace lark {

// The window classes and windows of this process.
class WindowTable {
 public:
  struct Window {
    std::shared_ptr<ThreadQueue> queue;
    std::shared_ptr<const WindowProcedure> procedure;
  };

  static WindowTable& Get();

  bool AddClass(std::string_view name, WindowProcedure procedure);
  void RemoveClass(std::string_view name);
  std::shared_ptr<const WindowProcedure> ClassProcedure(std::string_view name);

  // From here on every process can find the window.
  WindowHandle Add(std::string_view className, std::string_view title, Window window);
  std::optional<Window> Find(WindowHandle handle);
  void Remove(WindowHandle handle);
  std::vector<WindowHandle> WindowsOf(const ThreadQueue& queue);

 private:
  std::mutex mutex_;
  std::map<std::string, std::shared_ptr<const WindowProcedure>, std::less<>> classes_;
  std::map<WindowHandle, Window> windows_;
};

// Runs the procedure of a window of this process on the calling thread; 0 when there is no such window.
uint32_t CallWindow(const Message& message);

}  // namespace lark
