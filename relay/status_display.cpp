#include "relay/status_display.h"

#include <QCoreApplication>

#include "relay/relay_icons.h"
#include "relay/relay_texts.h"

namespace lark {

StatusDisplay::StatusDisplay(WindowHandle mainWindow, BackgrndLkComm& client,
                             std::function<uint16_t()> idleIcon)
    : mainWindow_(mainWindow), client_(client), idleIcon_(std::move(idleIcon)) {
  constexpr uint32_t kIdentifier = 100;
  AddRelayPictures();
  if (!QCoreApplication::instance()) return;
  trayIcon_ = std::make_unique<TrayIcon>(mainWindow, kIdentifier, kTrayMessage, icon_,
                                         LoadString(RelayText::kProgramName));
}

void StatusDisplay::SetStatusText(std::string_view text) { SetWindowText(mainWindow_, text); }

void StatusDisplay::SetTrayIcon(uint16_t iconId) {
  icon_ = iconId != 0 ? iconId : idleIcon_();
  Blink(false);
}

void StatusDisplay::PostStatus(uint16_t code, uint16_t first, uint16_t second) {
  client_.PostToClient(code, first, second);
}

void StatusDisplay::Blink(bool isCovered) {
  if (trayIcon_) trayIcon_->SetIcon(isCovered ? kIconMessageBox : icon_);
}

void StatusDisplay::SetMenu(PopupMenu& menu) {
  if (trayIcon_) trayIcon_->SetMenu(menu.Widget());
}

void StatusDisplay::ShowNextFrame(uint16_t& frame, uint16_t firstIcon) {
  constexpr uint16_t kFrames = 3;
  SetTrayIcon(firstIcon + frame);
  frame = (frame + 1) % kFrames;
}

}  // namespace lark
