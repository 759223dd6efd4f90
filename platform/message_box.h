#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>

#include "platform/windows.h"

namespace lark {

// Kinds of buttons and pictures, combined by |.
constexpr uint32_t kBoxOk = 0x0;
constexpr uint32_t kBoxOkCancel = 0x1;
constexpr uint32_t kBoxYesNoCancel = 0x3;
constexpr uint32_t kBoxYesNo = 0x4;
constexpr uint32_t kBoxIconError = 0x10;
constexpr uint32_t kBoxIconQuestion = 0x20;
constexpr uint32_t kBoxIconExclamation = 0x30;
constexpr uint32_t kBoxIconInformation = 0x40;
constexpr uint32_t kBoxTaskModal = 0x2000;

constexpr int kAnswerOk = 1;
constexpr int kAnswerCancel = 2;
constexpr int kAnswerYes = 6;
constexpr int kAnswerNo = 7;

struct MessageBoxRequest {
  WindowHandle owner = kNoWindow;
  std::string text;
  std::string caption;
  uint32_t type = kBoxOk;
};

// Asks whoever runs: the desktop shows a box and serves messages meanwhile, a test answers from its script.
// Without either, the text goes to standard error and the answer is the one that changes least (Cancel, No,
// else OK).
int MessageBox(WindowHandle owner, const std::string& text, const std::string& caption, uint32_t type);

using MessageBoxHandler = std::function<int(const MessageBoxRequest&)>;

// Returns the handler that was there.
MessageBoxHandler SetMessageBoxHandler(MessageBoxHandler handler);

// asterisk, exclamation, hand: the picture flags above.
void MessageBeep(uint32_t type);
void SetMessageBeepHandler(std::function<void(uint32_t)> handler);

}  // namespace lark
