/*
 * Scans for items in a loop on its own thread, hands over the list, then waits until another scan
 * is due. Settings come in through Refresh; lists go out through onList_ and TakeList. One mutex
 * guards settings, list and both flags, and setting a flag wakes Sleep early.
 */
#include "ticker/scan_thread.h"

#include <utility>

namespace lark {
namespace {

bool IsScanDue(LkInterface& relay, RefreshOutcome outcome, const DisplaySettings& display) {
  if (outcome == RefreshOutcome::kScanned) return relay.HasUserChanged() || relay.IndexFilesChanged(display);
  return relay.QueryRelayState() == RelayState::kSomebody;
}

}  // namespace

// The class declares thread_ last, so the mutex, flags and settings exist before the new thread
// uses them.
ScanThread::ScanThread(const DisplaySettings& display, std::function<void()> onList)
    : onList_(std::move(onList)), display_(display), thread_([this] { ScanThreadProc(); }) {}

ScanThread::~ScanThread() {
  {
    const std::lock_guard lock(mutex_);
    isEnding_ = true;
  }
  cut_.notify_one();
  thread_.join();
}

void ScanThread::Refresh(const DisplaySettings& display) {
  {
    const std::lock_guard lock(mutex_);
    display_ = display;
    isRefreshWanted_ = true;
  }
  cut_.notify_one();
}

std::optional<LtViewList> ScanThread::TakeList() {
  const std::lock_guard lock(mutex_);
  return std::exchange(list_, std::nullopt);
}

void ScanThread::ScanThreadProc() {
  LkInterface relay([this](std::chrono::milliseconds time) { return Sleep(time); });
  while (const std::optional<DisplaySettings> display = NextScan()) {
    LtViewList list;
    const RefreshOutcome outcome = relay.RefreshItems(list, *display);
    // A zero wait just tests the flags: a list made for settings that Refresh has since replaced
    // is dropped.
    if (!Sleep(std::chrono::milliseconds(0))) continue;
    PutList(std::move(list));
    WaitForNews(relay, outcome, *display);
  }
}

void ScanThread::WaitForNews(LkInterface& relay, RefreshOutcome outcome, const DisplaySettings& display) {
  constexpr std::chrono::seconds kBetweenLooks{15};
  constexpr std::chrono::seconds kBetweenQuestions{1};
  constexpr std::chrono::hours kLong{1};
  if (outcome == RefreshOutcome::kError) {
    while (Sleep(kLong)) {
    }
    return;
  }
  const auto pause = outcome == RefreshOutcome::kScanned ? kBetweenLooks : kBetweenQuestions;
  while (Sleep(pause) && !IsScanDue(relay, outcome, display)) {
  }
}

std::optional<DisplaySettings> ScanThread::NextScan() {
  const std::lock_guard lock(mutex_);
  // Cleared under the lock that copies display_, so a Refresh that comes later sets the flag again
  // and isn't lost.
  isRefreshWanted_ = false;
  return isEnding_ ? std::nullopt : std::optional(display_);
}

void ScanThread::PutList(LtViewList list) {
  {
    const std::lock_guard lock(mutex_);
    list_ = std::move(list);
  }
  // Called after unlocking, because TakeList locks the same mutex.
  onList_();
}

bool ScanThread::Sleep(std::chrono::milliseconds time) {
  std::unique_lock lock(mutex_);
  return !cut_.wait_for(lock, time, [this] { return isEnding_ || isRefreshWanted_; });
}

}  // namespace lark
