#include "platform/desktop/tray_icon.h"

#include <QApplication>

#include "platform/desktop/display_text.h"
#include "platform/desktop/icons.h"

namespace lark {

TrayIcon::TrayIcon(WindowHandle window, uint32_t identifier, uint32_t message, uint32_t iconNumber,
                   std::string_view tip)
    : window_(window),
      identifier_(identifier),
      message_(message),
      wanted_(iconNumber),
      shown_(iconNumber),
      icon_(LoadIcon(iconNumber), qApp) {
  pause_.setSingleShot(true);
  QObject::connect(&pause_, &QTimer::timeout, [this] { ShowWanted(); });
  icon_.setToolTip(DisplayText(tip));
  QObject::connect(&icon_, &QSystemTrayIcon::activated,
                   [this](QSystemTrayIcon::ActivationReason reason) { OnActivated(reason); });
  icon_.show();
}

void TrayIcon::SetIcon(uint32_t iconNumber) {
  wanted_ = iconNumber;
  if (!pause_.isActive()) ShowWanted();
}

void TrayIcon::ShowWanted() {
  constexpr std::chrono::milliseconds kPause{100};
  if (shown_ == wanted_) return;
  shown_ = wanted_;
  icon_.setIcon(LoadIcon(shown_));
  pause_.start(kPause);
}

void TrayIcon::OnActivated(QSystemTrayIcon::ActivationReason reason) {
  // Many desktops tell of single clicks only; two in quick succession are a double click.
  const bool isSecond = reason == QSystemTrayIcon::Trigger && sinceClick_.isValid() &&
                        sinceClick_.elapsed() <= QApplication::doubleClickInterval();
  if (reason == QSystemTrayIcon::DoubleClick || isSecond) {
    sinceClick_.invalidate();
    PostMessage(window_, message_, identifier_, kWmLeftButtonDoubleClick);
  } else if (reason == QSystemTrayIcon::Trigger) {
    sinceClick_.start();
  }
}

}  // namespace lark
