#include "foundation/message_pump.h"

#include "platform/message_queue.h"

namespace lark {
namespace {

// A window may get a message with the same number.
bool IsQuit(const Message& message) { return message.message == kWmQuit && message.window == kNoWindow; }

}  // namespace

bool PumpMessages() {
  while (auto next = PeekMessage(Peek::kKeep)) {
    if (IsQuit(*next)) return true;
    // Taking a message first serves what other threads sent, and that may have changed the queue.
    next = PeekMessage(Peek::kRemove);
    if (!next) break;
    if (IsQuit(*next)) {
      PostQuitMessage(next->wParam);
      return true;
    }
    DispatchMessage(*next);
  }
  return false;
}

bool WaitAndPump(std::chrono::milliseconds limit) {
  WaitMessage(limit);
  return PumpMessages();
}

}  // namespace lark
