#pragma once

#include <functional>
#include <memory>

#include "foundation/program_messages.h"
#include "mailproto/backgnd_status_handler.h"
#include "platform/desktop/popup_menu.h"
#include "platform/desktop/tray_icon.h"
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

}  // namespace lark
