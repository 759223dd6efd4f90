#pragma once

#include <QElapsedTimer>
#include <QSystemTrayIcon>
#include <cstdint>
#include <string_view>

#include "platform/windows.h"

namespace lark {

// The program's picture in the notification area while it lives. A right click and a double click come to the
// window as `message`, with WM_RBUTTONUP or WM_LBUTTONDBLCLK as lParam and the icon's identifier as wParam.
class TrayIcon {
 public:
  TrayIcon(WindowHandle window, uint32_t identifier, uint32_t message, uint32_t iconNumber,
           std::string_view tip);
  TrayIcon(const TrayIcon&) = delete;
  TrayIcon& operator=(const TrayIcon&) = delete;

  void SetIcon(uint32_t iconNumber);

 private:
  void OnActivated(QSystemTrayIcon::ActivationReason reason);
  void Notify(uint32_t mouseMessage);

  const WindowHandle window_;
  const uint32_t identifier_;
  const uint32_t message_;
  QSystemTrayIcon icon_;
  QElapsedTimer sinceClick_;
};

}  // namespace lark
