/*
 * Hands each box to one handler for the whole process; with none set, the text goes to standard
 * error and the box counts as closed. While the handler runs, an OpenBox keeps a message window
 * whose handle lies in the request that the handler gets, so both sides work on the same object.
 * The sound takes a similar way but is dropped when it has no handler.
 */
#include "platform/message_box.h"

#include <iostream>
#include <utility>

#include "platform/text_tables.h"

namespace lark {
namespace {

MessageBoxHandler& BoxHandler() {
  static MessageBoxHandler handler;
  return handler;
}

std::function<void(uint32_t)>& BeepHandler() {
  static std::function<void(uint32_t)> handler;
  return handler;
}

// The window that stands for an open box.
class OpenBox {
 public:
  explicit OpenBox(MessageBoxRequest& request) : request_(request) {
    // `whenClosed` is looked up when the window goes, not now: the handler sets it only after this
    // constructor has run.
    const auto procedure = [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
      const uint32_t result = DefWindowProc(window, message, wParam, lParam);
      if (message == kWmDestroy && !isAnswered_ && request_.whenClosed) request_.whenClosed();
      return result;
    };
    request_.box = CreateMessageWindow("MessageBox", request.caption, procedure);
  }
  ~OpenBox() {
    // Comes before DestroyWindow, whose WM_DESTROY would otherwise run `whenClosed` after the
    // handler has returned, when locals that it refers to are gone.
    isAnswered_ = true;
    DestroyWindow(request_.box);
  }
  OpenBox(const OpenBox&) = delete;
  OpenBox& operator=(const OpenBox&) = delete;

 private:
  MessageBoxRequest& request_;
  bool isAnswered_ = false;
};

}  // namespace

int MessageBox(WindowHandle owner, const std::string& text, const std::string& caption, uint32_t type) {
  // A copy, so that the handler may be replaced while its box is open.
  const MessageBoxHandler handler = BoxHandler();
  if (!handler) {
    std::cerr << WindowsToUtf8(caption) << ": " << WindowsToUtf8(text) << std::endl;
    return AnswerOfClosedBox(type);
  }
  MessageBoxRequest request{.owner = owner, .text = text, .caption = caption, .type = type};
  OpenBox box(request);
  return handler(request);
}

int AnswerOfClosedBox(uint32_t type) {
  // The mask drops pictures and flags: kBoxYesNo | kBoxTaskModal is 0x2004, which leaves 0x4 and
  // gives No.
  switch (type & kBoxButtons) {
    case kBoxOkCancel:
    case kBoxYesNoCancel:
      return kAnswerCancel;
    case kBoxYesNo:
      return kAnswerNo;
    default:
      return kAnswerOk;
  }
}

MessageBoxHandler SetMessageBoxHandler(MessageBoxHandler handler) {
  return std::exchange(BoxHandler(), std::move(handler));
}

void MessageBeep(uint32_t type) {
  if (BeepHandler()) BeepHandler()(type);
}

void SetMessageBeepHandler(std::function<void(uint32_t)> handler) { BeepHandler() = std::move(handler); }

}  // namespace lark
