#pragma once

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/owned_descriptor.h"
#include "platform/thread_queue.h"
#include "platform/windows.h"

namespace lark {

// What every process can see of a window. Lies in a file as it stands.
struct WindowRecord {
  WindowHandle window = kNoWindow;
  uint32_t isOpen = 0;
  Show show = Show::kHide;
  std::array<char, 128> className{};
  std::array<char, 372> title{};

  bool operator==(const WindowRecord&) const = default;
};
static_assert(sizeof(WindowRecord) == 512);

// The windows of all processes of the user: one file for each process, with a record for each window. The
// process holds a lock on its file for life, so its windows are gone with it however it ends.
//
// Processes take places, numbered from 1. A handle is made of the place and a number that counts the windows
// of that place, also over several processes: one that is kept too long finds nothing instead of a stranger.
class WindowDirectory {
 public:
  static WindowDirectory& Get();

  // Takes a place for this process when it has none, or has one in another folder but no windows there.
  // Answers the path of the socket on which the process takes messages; an empty one when the user has no
  // folder for that. Then the process alone knows its windows.
  std::string TakePlace();

  WindowHandle Add(std::string_view className, std::string_view title);
  void Remove(WindowHandle window);
  bool SetTitle(WindowHandle window, std::string_view title);
  bool SetShow(WindowHandle window, Show show);

  // Of any living process.
  std::optional<WindowRecord> Read(WindowHandle window);
  std::vector<WindowRecord> ReadAll();
  // Where the window's process takes messages. Empty when the window isn't there.
  std::string SocketOf(WindowHandle window);

 private:
  bool TryPlace(uint32_t place);
  // These expect the lock.
  WindowRecord* Find(WindowHandle window);
  WindowHandle NextHandle();
  void Publish(const WindowRecord& record);

  std::mutex mutex_;
  std::string folder_;
  uint32_t place_ = 0;
  OwnedDescriptor file_;
  uint32_t lastNumber_ = 0;
  std::vector<WindowRecord> records_;  // as they stand in the file
};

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
