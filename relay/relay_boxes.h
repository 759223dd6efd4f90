#pragma once

#include <chrono>
#include <string>

#include "foundation/lk_timer.h"
#include "platform/message_box.h"
#include "relay/status_display.h"

namespace lark {

// What all message boxes of the program have in common while this object lives: as long as one is open, the
// picture in the notification area blinks. Error boxes also close themselves when nobody answers.
class RelayBoxes {
 public:
  static constexpr std::chrono::milliseconds kTick{500};

  RelayBoxes(LkTimer& timer, StatusDisplay& display);
  ~RelayBoxes();
  RelayBoxes(const RelayBoxes&) = delete;
  RelayBoxes& operator=(const RelayBoxes&) = delete;

  // Answers when the user has answered, or at the first tick after `patience`.
  int ShowErrorBox(const std::string& text, const std::string& caption, uint32_t type,
                   std::chrono::milliseconds patience);
  bool IsErrorBoxShown() const { return isErrorBoxShown_; }

  // To be called every kTick while an error box is shown.
  void CountDown();

 private:
  int AppMessageBox(MessageBoxRequest& request);
  void StartBlinking();
  void StopBlinking();

  LkTimer& timer_;
  StatusDisplay& display_;
  MessageBoxHandler handler_;  // who shows the boxes; none without a screen
  LkTimerItem* blinkItem_ = nullptr;
  bool isCovered_ = false;

  bool isErrorBoxShown_ = false;
  WindowHandle errorBox_ = kNoWindow;
  std::chrono::milliseconds patience_{0};
};

}  // namespace lark
