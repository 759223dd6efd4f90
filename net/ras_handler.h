#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "foundation/cs_win_platform_data.h"
#include "net/net_texts.h"
#include "net/ras_connection.h"

namespace lark {

// Whoever waits for a line. Hears one of the two, once, from the thread's message loop or within
// EnsureConnected.
class DialWaiter {
 public:
  virtual void OnLineUp() = 0;
  virtual void OnDialError(NetText error) = 0;

 protected:
  ~DialWaiter() = default;
};

// Keeps the program's one dial-up line for all streams. The line stays up for later streams until one that is
// closed wants it hung up; a line that was up before is never hung up.
class RasHandler {
 public:
  static RasHandler& Instance();

  enum class Outcome { kDialling, kConnected, kFailed };
  // Dials when the settings want it and no line is up. The waiter hears of the outcome only after kDialling.
  // May pump messages while the user is asked.
  Outcome EnsureConnected(const CsWinPlatformData& settings, DialWaiter& waiter);
  // The waiter hears nothing more.
  void Forget(DialWaiter& waiter);

  void HangUpIfWanted(const CsWinPlatformData& settings);
  void HangUpNow();

  // Minimises the window that shows how dialling goes on: the first whose title holds the entry's name.
  void HideDialWindow();

 private:
  RasHandler() = default;
  void OnDialProgress(DialupHandle line, uint32_t state, uint32_t error);
  void ReportError(NetText error);
  void TellWaiting(const std::function<void(DialWaiter&)>& tell);

  // Shared, because the question of Dial may pump a message that hangs up.
  std::shared_ptr<RasConnection> connection_;
  std::vector<DialWaiter*> waiting_;
};

}  // namespace lark
