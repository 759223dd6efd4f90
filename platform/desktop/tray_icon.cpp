#include "platform/desktop/tray_icon.h"

#include <QApplication>

#include "platform/desktop/display_text.h"
#include "platform/desktop/icons.h"

namespace lark {

TrayIcon::TrayIcon(WindowHandle window, uint32_t identifier, uint32_t message, uint32_t iconNumber,
                   std::string_view tip)
    : window_(window), identifier_(identifier), message_(message), icon_(LoadIcon(iconNumber), qApp) {
  icon_.setToolTip(DisplayText(tip));
  QObject::connect(&icon_, &QSystemTrayIcon::activated,
                   [this](QSystemTrayIcon::ActivationReason reason) { OnActivated(reason); });
  icon_.show();
}

void TrayIcon::SetIcon(uint32_t iconNumber) { icon_.setIcon(LoadIcon(iconNumber)); }

void TrayIcon::OnActivated(QSystemTrayIcon::ActivationReason reason) {
  if (reason == QSystemTrayIcon::Context) return Notify(kWmRightButtonUp);
  // Many desktops tell of single clicks only; two in quick succession are a double click.
  const bool isSecond = reason == QSystemTrayIcon::Trigger && sinceClick_.isValid() &&
                        sinceClick_.elapsed() <= QApplication::doubleClickInterval();
  if (reason == QSystemTrayIcon::DoubleClick || isSecond) {
    sinceClick_.invalidate();
    Notify(kWmLeftButtonDoubleClick);
  } else if (reason == QSystemTrayIcon::Trigger) {
    sinceClick_.start();
  }
}

void TrayIcon::Notify(uint32_t mouseMessage) { PostMessage(window_, message_, identifier_, mouseMessage); }

}  // namespace lark
