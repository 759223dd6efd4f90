#include "foundation/lk_timer.h"

#include <algorithm>
#include <array>
#include <utility>

namespace lark {
namespace {

constexpr std::chrono::milliseconds kTick{500};

struct KindData {
  const char* windowName;  // class and title
  uint32_t timerId;
};
constexpr KindData kKinds[] = {{"LkTimerWindow", 100}, {"LkBgTimerWindow", 200}};

// The process's timer of each kind.
std::array<LkTimer*, std::size(kKinds)> timers{};

}  // namespace

LkTimer::LkTimer(TimerKind kind) : kind_(kind) {
  const KindData& data = kKinds[static_cast<size_t>(kind)];
  timers[static_cast<size_t>(kind)] = this;
  const auto procedure = [this, &data](WindowHandle window, uint32_t message, uint32_t wParam,
                                       uint32_t lParam) {
    if (message != kWmTimer) return DefWindowProc(window, message, wParam, lParam);
    if (wParam == data.timerId) Tick();
    return 0u;
  };
  if (!RegisterClass(data.windowName, procedure)) return;
  window_ = CreateWindow(data.windowName, data.windowName);
  ready_ = window_ != kNoWindow && SetTimer(window_, data.timerId, static_cast<uint32_t>(kTick.count())) != 0;
}

LkTimer::~LkTimer() {
  // A walk that is under way further up the stack sees that its items are gone.
  for (auto& item : items_) item->removed = true;
  const KindData& data = kKinds[static_cast<size_t>(kind_)];
  if (ready_) KillTimer(window_, data.timerId);
  if (window_ != kNoWindow) {
    DestroyWindow(window_);
    UnregisterClass(data.windowName);
  }
  LkTimer*& place = timers[static_cast<size_t>(kind_)];
  if (place == this) place = nullptr;
}

LkTimer* LkTimer::ForCurrentProcess() {
  auto found = std::find_if(timers.begin(), timers.end(), [](LkTimer* timer) { return timer != nullptr; });
  return found == timers.end() ? nullptr : *found;
}

LkTimer::Items::iterator LkTimer::Find(const LkTimerItem* item) {
  return std::find_if(items_.begin(), items_.end(), [item](const auto& each) { return each.get() == item; });
}

LkTimerItem* LkTimer::AddItem(std::function<void()> callback, std::chrono::milliseconds interval) {
  items_.push_back(std::make_shared<LkTimerItem>());
  LkTimerItem& item = *items_.back();
  item.callback = std::move(callback);
  item.interval = interval;
  return &item;
}

bool LkTimer::RemoveItem(const LkTimerItem* item) {
  auto found = Find(item);
  if (found == items_.end()) return false;
  (*found)->removed = true;
  items_.erase(found);
  return true;
}

bool LkTimer::RestartItem(const LkTimerItem* item, std::chrono::milliseconds interval) {
  auto found = Find(item);
  if (found == items_.end()) return false;
  (*found)->interval = interval;
  (*found)->elapsed = {};
  return true;
}

void LkTimer::Tick() {
  // Callbacks pump messages, so ticks nest, and any of them may change the list or end the timer: the walk
  // goes over a copy and touches nothing but its items.
  const Items walk = items_;
  for (const auto& item : walk) {
    if (item->removed) continue;
    item->elapsed += kTick;
    if (item->elapsed < item->interval) continue;
    item->elapsed = {};
    item->callback();
  }
}

}  // namespace lark
