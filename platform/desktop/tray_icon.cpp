#include "platform/desktop/tray_icon.h"

#include <QApplication>
#include <QPixmap>
#include <map>
#include <string>

#include "platform/desktop/display_text.h"
#include "platform/resources.h"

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
  // A desktop that draws the picture itself doesn't say where. It tells once that the user wants the program,
  // be it by one click or by two, or once for each click.
  const bool isDrawnElsewhere = icon_.geometry().isEmpty();
  const bool isWanted =
      reason == QSystemTrayIcon::DoubleClick || (reason == QSystemTrayIcon::Trigger && isDrawnElsewhere);
  const bool isAnswered =
      sinceClick_.isValid() && sinceClick_.elapsed() <= QApplication::doubleClickInterval();
  if (!isWanted || isAnswered) return;
  sinceClick_.start();
  PostMessage(window_, message_, identifier_, kWmLeftButtonDoubleClick);
}

QIcon LoadIcon(uint32_t number) {
  // Never destroyed: pictures mustn't outlive the application. Each is made once, since Qt keeps some memory
  // for every new one.
  static std::map<uint32_t, QIcon>& icons = *new std::map<uint32_t, QIcon>;
  if (const auto known = icons.find(number); known != icons.end()) return known->second;
  const auto bytes = FindResource("ICON", std::to_string(number));
  QPixmap picture;
  if (!bytes || !picture.loadFromData(bytes->data(), static_cast<unsigned>(bytes->size()))) return {};
  return icons[number] = QIcon(picture);
}

void SetProgramIcon(uint32_t number) { QApplication::setWindowIcon(LoadIcon(number)); }

}  // namespace lark
