#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/windows.h"

namespace lark {

// Kinds of buttons and pictures, combined by |.
constexpr uint32_t kBoxOk = 0x0;
constexpr uint32_t kBoxOkCancel = 0x1;
constexpr uint32_t kBoxYesNoCancel = 0x3;
constexpr uint32_t kBoxYesNo = 0x4;
constexpr uint32_t kBoxButtons = 0xF;  // the part of the type that says which buttons there are
constexpr uint32_t kBoxIconError = 0x10;
constexpr uint32_t kBoxIconQuestion = 0x20;
constexpr uint32_t kBoxIconExclamation = 0x30;
constexpr uint32_t kBoxIconInformation = 0x40;
constexpr uint32_t kBoxPicture = 0xF0;
constexpr uint32_t kBoxSecondIsDefault = 0x100;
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

  // The open box as everybody can find it, titled with the caption. WM_CLOSE ends it: then the window is gone
  // and `whenClosed` runs, if the handler has set it. The handler answers at once, with AnswerOfClosedBox.
  WindowHandle box = kNoWindow;
  std::function<void()> whenClosed = {};
};

// Asks whoever runs: the desktop shows a box and serves messages meanwhile, a test answers from its script.
// Without either, the text goes to standard error and the answer is AnswerOfClosedBox.
int MessageBox(WindowHandle owner, const std::string& text, const std::string& caption, uint32_t type);

// The answer that changes least: Cancel, else No, else OK.
int AnswerOfClosedBox(uint32_t type);

using MessageBoxHandler = std::function<int(MessageBoxRequest&)>;

// Returns the handler that was there.
MessageBoxHandler SetMessageBoxHandler(MessageBoxHandler handler);

// The sound of a picture: asterisk (information), exclamation, hand (error).
void MessageBeep(uint32_t type);
void SetMessageBeepHandler(std::function<void(uint32_t)> handler);

}  // namespace lark
