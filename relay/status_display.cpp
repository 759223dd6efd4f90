/*
 * Shows the relay's state through a tray picture and message boxes. StatusDisplay keeps the
 * current icon number and hands it to the tray icon if there is one. RelayBoxes puts itself before
 * the program's message box handler, so that the picture blinks while a box is open. An error box
 * also passes through there, which is how its window becomes known to CountDown.
 */
#include "relay/status_display.h"

#include <QCoreApplication>
#include <utility>

#include "relay/guards.h"
#include "relay/relay_icons.h"
#include "relay/relay_texts.h"

namespace lark {

StatusDisplay::StatusDisplay(WindowHandle mainWindow, BackgrndLkComm& client,
                             std::function<uint16_t()> idleIcon)
    : mainWindow_(mainWindow), client_(client), idleIcon_(std::move(idleIcon)) {
  constexpr uint32_t kIdentifier = 100;
  AddRelayPictures();
  // Without an application trayIcon_ stays null, so Blink and SetMenu test it first.
  if (!QCoreApplication::instance()) return;
  trayIcon_ = std::make_unique<TrayIcon>(mainWindow, kIdentifier, kTrayMessage, icon_,
                                         LoadString(RelayText::kProgramName));
}

void StatusDisplay::SetStatusText(std::string_view text) { SetWindowText(mainWindow_, text); }

void StatusDisplay::SetTrayIcon(uint16_t iconId) {
  // The idle icon is asked for only now, so a later change of it shows at the next call with 0.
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
  // The frame runs 0, 1, 2, 0, so an animation needs three consecutive icon numbers.
  SetTrayIcon(firstIcon + frame);
  frame = (frame + 1) % kFrames;
}

RelayBoxes::RelayBoxes(LkTimer& timer, StatusDisplay& display) : timer_(timer), display_(display) {
  // Taking the handler out is the way to see whether there is one. If not, boxes stay without a
  // handler.
  handler_ = SetMessageBoxHandler({});
  if (handler_) SetMessageBoxHandler([this](MessageBoxRequest& request) { return AppMessageBox(request); });
}

RelayBoxes::~RelayBoxes() {
  // The timer item refers to this object, so it has to go first.
  StopBlinking();
  SetMessageBoxHandler(std::move(handler_));
}

int RelayBoxes::AppMessageBox(MessageBoxRequest& request) {
  // Only the first box after ShowErrorBox began counts as the error box; one opened over it
  // doesn't take its place.
  if (isErrorBoxShown_ && errorBox_ == kNoWindow) errorBox_ = request.box;
  StartBlinking();
  const int answer = handler_(request);
  StopBlinking();
  return answer;
}

void RelayBoxes::StartBlinking() {
  constexpr std::chrono::seconds kInterval{1};
  if (blinkItem_) return;
  isCovered_ = false;
  blinkItem_ = timer_.AddItem(
      [this] {
        isCovered_ = !isCovered_;
        display_.Blink(isCovered_);
      },
      kInterval);
}

void RelayBoxes::StopBlinking() {
  if (!blinkItem_) return;
  timer_.RemoveItem(std::exchange(blinkItem_, nullptr));
  display_.Blink(false);
}

int RelayBoxes::ShowErrorBox(const std::string& text, const std::string& caption, uint32_t type,
                             std::chrono::milliseconds patience) {
  // Another error may come while one is shown.
  const ScopedValue shown(isErrorBoxShown_, true);
  // An inner error box starts with no window and its own patience. Afterwards the outer countdown
  // goes on from where it stood.
  const ScopedValue box(errorBox_, kNoWindow);
  const ScopedValue time(patience_, patience);
  return MessageBox(kNoWindow, text, caption, type);
}

void RelayBoxes::CountDown() {
  constexpr std::chrono::seconds kUntilNextTry{2};
  patience_ -= kTick;
  if (patience_.count() > 0) return;
  // A patience of 1200 ms leaves 700, 200 and -300, so the third tick closes the box. If it is
  // still open, the next try follows four ticks later.
  patience_ = kUntilNextTry;
  if (errorBox_ != kNoWindow) PostMessage(errorBox_, kWmClose, 0, 0);
}

}  // namespace lark
