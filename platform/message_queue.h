#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "platform/windows.h"

namespace lark {

struct Message {
  WindowHandle window = kNoWindow;
  uint32_t message = 0;
  uint32_t wParam = 0;
  uint32_t lParam = 0;
};

// Each thread has one queue. Order: sent messages (served inside these calls), posted messages in order,
// quit, timers. Quit is a flag that shows only when no posted message is left, and stays until GetMessage or
// a removing PeekMessage takes it. No timer message comes while a quit is pending.

enum class Peek { kKeep, kRemove };

// The next message, if one is there; never waits.
std::optional<Message> PeekMessage(Peek peek);

// Waits for the next message. False for quit; `message.wParam` is then the quit code.
bool GetMessage(Message& message);

// Calls the window's procedure.
uint32_t DispatchMessage(const Message& message);

void PostQuitMessage(uint32_t code);

// Sleeps until a message, socket event or timer is there, at most `limit`. False when the time ran out.
bool WaitMessage(std::chrono::milliseconds limit);

// Readable for `poll` whenever the thread's queue has something to serve; an outer event loop may watch it.
int QueueDescriptor();

}  // namespace lark
