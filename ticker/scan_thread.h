#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

#include "ticker/lk_interface.h"

namespace lark {

// Keeps the list of items up to date, in a thread of its own: asking the relay and reading mail folders may
// take long. It ends within a second, whatever it waits for.
class ScanThread {
 public:
  // `onList` tells, from that thread, that TakeList has something.
  ScanThread(const DisplaySettings& display, std::function<void()> onList);
  ~ScanThread();
  ScanThread(const ScanThread&) = delete;
  ScanThread& operator=(const ScanThread&) = delete;

  // The user wants to see something else: scans at once.
  void Refresh(const DisplaySettings& display);

  // The newest list; none when it has been taken already.
  std::optional<LtViewList> TakeList();

 private:
  void ScanThreadProc();
  // Waits until it's time to scan again, or something cuts the wait short.
  void WaitForNews(LkInterface& relay, RefreshOutcome outcome, const DisplaySettings& display);
  // What to scan for next; none when the thread is to end.
  std::optional<DisplaySettings> NextScan();
  void PutList(LtViewList list);
  // False when the thread is to end or to scan for something else.
  bool Sleep(std::chrono::milliseconds time);

  const std::function<void()> onList_;
  std::mutex mutex_;
  std::condition_variable cut_;
  bool isEnding_ = false;
  bool isRefreshWanted_ = false;
  DisplaySettings display_;
  std::optional<LtViewList> list_;
  std::thread thread_;
};

}  // namespace lark
