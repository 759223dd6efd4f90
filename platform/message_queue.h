#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>

#include "platform/windows.h"

namespace lark {

struct Message {
  WindowHandle window = kNoWindow;
  uint32_t message = 0;
  uint32_t wParam = 0;
  uint32_t lParam = 0;
  bool isSocketEvent = false;  // its error number becomes the last socket error while it is handled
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

// Sleeps until a message, socket event or timer is there, at most `limit`. False when the time ran out. A
// quit that PeekMessage has shown already doesn't end the sleep: loops that finish their work first don't
// spin.
bool WaitMessage(std::chrono::milliseconds limit);

// Readable for `poll` whenever the thread's queue has something to serve; an outer event loop may watch it.
// Each call also makes it readable for a waiting quit that PeekMessage has shown already.
int QueueDescriptor();

// What this thread does instead of sleeping, so that an outer event loop lives on in every wait: it returns
// when the queue's descriptor is readable or the limit (none: no limit) has passed. With a limit of 0 it only
// serves what is due. Empty: plain sleep.
using IdleWaiter = std::function<void(std::optional<std::chrono::milliseconds> limit)>;
void SetIdleWaiter(IdleWaiter waiter);

// A character key that stands for a command.
struct Accelerator {
  uint32_t character;
  uint32_t command;
};

// When the message is such a key, whatever its window, sends the command to `window` and answers true: the
// message is used up.
bool TranslateAccelerator(WindowHandle window, std::span<const Accelerator> table, const Message& message);

}  // namespace lark
