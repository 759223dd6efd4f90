#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "foundation/lk_timer.h"
#include "foundation/program_messages.h"
#include "mailproto/backgnd_status_handler.h"
#include "platform/desktop/popup_menu.h"
#include "platform/desktop/tray_icon.h"
#include "platform/message_box.h"
#include "relay/backgrnd_lk_comm.h"

namespace lark {

// Shows what the relay is doing: by its picture in the notification area, by the title of its main window,
// and to the desktop client. Without a screen the picture is only a number.
class StatusDisplay : public BackgndStatusHandler {
 public:
  // What the main window gets when the user clicks on the picture; lParam is the mouse message.
  static constexpr uint32_t kTrayMessage = kWmUser + 3;

  // `idleIcon` tells which picture shows while nothing is going on.
  StatusDisplay(WindowHandle mainWindow, BackgrndLkComm& client, std::function<uint16_t()> idleIcon);

  void SetStatusText(std::string_view text) override;
  void SetTrayIcon(uint16_t iconId) override;
  void PostStatus(uint16_t code, uint16_t first, uint16_t second) override;
  void AnimateIcons4003() override { ShowNextFrame(sendFrame_, kIconSend); }
  void AnimateIcons4000() override { ShowNextFrame(receiveFrame_, kIconReceive); }
  void AnimateIcons3040() override { ShowNextFrame(convertFrame_, kIconConvert); }

  // Covers the picture for a moment, or uncovers it.
  void Blink(bool isCovered);

  void SetMenu(PopupMenu& menu);

 private:
  void ShowNextFrame(uint16_t& frame, uint16_t firstIcon);

  const WindowHandle mainWindow_;
  BackgrndLkComm& client_;
  const std::function<uint16_t()> idleIcon_;
  std::unique_ptr<TrayIcon> trayIcon_;
  uint16_t icon_ = kIconIdle;
  uint16_t sendFrame_ = 0;
  uint16_t receiveFrame_ = 0;
  uint16_t convertFrame_ = 0;
};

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
