#pragma once

#include <array>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/windows.h"

namespace lark {

// What every process can see of a window. Lies in a file as it stands.
struct WindowRecord {
  WindowHandle window = kNoWindow;  // none: the record is free
  uint32_t show = 0;                // a Show value
  uint32_t generation = 0;          // how often the record was taken
  std::array<char, 128> className{};
  std::array<char, 372> title{};
};
static_assert(sizeof(WindowRecord) == 512);

// The windows of all processes of the user: one file for each process, with a record for each window. The
// process holds a lock on its file for life, so its windows are gone with it however it ends. A handle names
// the process's place, the record, and which use of the record it is.
class WindowDirectory {
 public:
  static WindowDirectory& Get();

  // Processes take places, numbered from 1. The file name of the socket on which the process of a place takes
  // messages.
  static uint32_t PlaceOf(WindowHandle window) { return window >> 22; }
  static std::string SocketName(uint32_t place) { return "messages-" + std::to_string(place); }

  // Takes a place for this process when it has none, or has one in another folder but no windows there.
  // Answers the path of its socket.
  std::string TakePlace();

  // kNoWindow when no more fit.
  WindowHandle Add(std::string_view className, std::string_view title);
  void Remove(WindowHandle window);
  bool SetTitle(WindowHandle window, std::string_view title);
  bool SetShow(WindowHandle window, Show show);

  // Of any living process.
  std::optional<WindowRecord> Read(WindowHandle window);
  // Until `visit` answers false.
  void ForEach(const std::function<bool(const WindowRecord&)>& visit);

 private:
  // What this process must know of its own records; the rest stands in the file alone.
  struct Own {
    WindowHandle window = kNoWindow;
    uint32_t generation = 0;
  };

  bool TryPlace(uint32_t place);
  void Write(size_t index, const WindowRecord& record);
  // Expects the lock. None when the window isn't there.
  std::optional<size_t> OwnIndex(WindowHandle window) const;

  std::mutex mutex_;
  std::string folder_;
  uint32_t place_ = 0;
  int file_ = -1;
  std::vector<Own> own_;
  std::deque<size_t> free_;
};

}  // namespace lark
