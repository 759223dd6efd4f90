/*
 * Puts itself between the callers of message boxes and the handler that shows them: a request
 * starts the blinking, goes on to the old handler and stops the blinking when that returns.
 * ShowErrorBox takes the same way through MessageBox, and CountDown, called meanwhile, closes the
 * box by a message.
 */
#include "relay/relay_boxes.h"

#include <utility>

namespace lark {

RelayBoxes::RelayBoxes(LkTimer& timer, StatusDisplay& display) : timer_(timer), display_(display) {
  handler_ = SetMessageBoxHandler({});
  // Without a handler nothing is put in, so AppMessageBox never calls an empty one.
  if (handler_) SetMessageBoxHandler([this](MessageBoxRequest& request) { return AppMessageBox(request); });
}

RelayBoxes::~RelayBoxes() {
  StopBlinking();
  SetMessageBoxHandler(std::move(handler_));
}

int RelayBoxes::AppMessageBox(MessageBoxRequest& request) {
  // Only the first box after the call of ShowErrorBox is taken; one that opens above it must not
  // be closed in its place.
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
  const bool wasShown = std::exchange(isErrorBoxShown_, true);
  const WindowHandle boxBefore = std::exchange(errorBox_, kNoWindow);
  const std::chrono::milliseconds patienceBefore = std::exchange(patience_, patience);
  const int answer = MessageBox(kNoWindow, text, caption, type);
  isErrorBoxShown_ = wasShown;
  errorBox_ = boxBefore;
  patience_ = patienceBefore;
  return answer;
}

void RelayBoxes::CountDown() {
  constexpr std::chrono::seconds kUntilNextTry{2};
  // A patience of 1200 ms runs out at the third tick.
  patience_ -= kTick;
  if (patience_.count() > 0) return;
  patience_ = kUntilNextTry;
  if (errorBox_ != kNoWindow) PostMessage(errorBox_, kWmClose, 0, 0);
}

}  // namespace lark
