#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

#include "platform/windows.h"

namespace lark {

// One repeated call. Callers keep the pointer only to hand it back to its timer.
struct LkTimerItem {
  std::function<void()> callback;
  std::chrono::milliseconds interval{};
  std::chrono::milliseconds elapsed{};
  bool removed = false;
};

enum class TimerKind { kProgram, kBackground };

// The heartbeat of a process: every 500 ms it calls each item whose interval has passed since its last call,
// so an interval is in effect rounded up to the next half second. Ticks are messages: they come while
// messages are pumped, also inside a callback, and missed ones aren't made up.
//
// A callback may add, remove and restart any item, its own included, pump messages, and even destroy the
// timer.
class LkTimer {
 public:
  explicit LkTimer(TimerKind kind);
  ~LkTimer();
  LkTimer(const LkTimer&) = delete;
  LkTimer& operator=(const LkTimer&) = delete;

  // The timer that the process has made; null without one.
  static LkTimer* ForCurrentProcess();

  // False when the system gave no window or timer: then no item is ever called.
  bool IsReady() const { return ready_; }

  // The item is called until it is removed; the timer owns it.
  LkTimerItem* AddItem(std::function<void()> callback, std::chrono::milliseconds interval);
  // False when the item isn't in the list.
  bool RemoveItem(const LkTimerItem* item);
  // Counts from 0 again, with a new interval. False when the item isn't in the list.
  bool RestartItem(const LkTimerItem* item, std::chrono::milliseconds interval);

 private:
  using Items = std::vector<std::shared_ptr<LkTimerItem>>;

  void Tick();
  Items::iterator Find(const LkTimerItem* item);

  TimerKind kind_;
  Items items_;
  WindowHandle window_ = kNoWindow;
  bool ready_ = false;
};

}  // namespace lark
