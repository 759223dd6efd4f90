#pragma once

#include <QElapsedTimer>
#include <QIcon>
#include <QMenu>
#include <QSystemTrayIcon>
#include <QTimer>
#include <cstdint>
#include <string_view>

#include "platform/windows.h"

namespace lark {

// The program's picture in the notification area while it lives. A double click, or what the desktop has in
// its place, comes to the window as `message`, with WM_LBUTTONDBLCLK as lParam and the icon's identifier as
// wParam.
class TrayIcon {
 public:
  TrayIcon(WindowHandle window, uint32_t identifier, uint32_t message, uint32_t iconNumber,
           std::string_view tip);
  TrayIcon(const TrayIcon&) = delete;
  TrayIcon& operator=(const TrayIcon&) = delete;

  // When icons change faster than the desktop can follow, some are left out, but never the last.
  void SetIcon(uint32_t iconNumber);
  // The desktop shows it, in its own way.
  void SetMenu(QMenu& menu) { icon_.setContextMenu(&menu); }

 private:
  void OnActivated(QSystemTrayIcon::ActivationReason reason);
  void ShowWanted();

  const WindowHandle window_;
  const uint32_t identifier_;
  const uint32_t message_;
  uint32_t wanted_;
  uint32_t shown_;
  QTimer pause_;
  QSystemTrayIcon icon_;
  QElapsedTimer sinceClick_;
};

// The picture with this number among the program's resources (type "ICON", in any format that Qt reads); an
// empty icon when there is none.
QIcon LoadIcon(uint32_t number);

// The picture that the program's windows and boxes bear.
void SetProgramIcon(uint32_t number);

}  // namespace lark
