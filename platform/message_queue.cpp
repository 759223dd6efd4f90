/*
 * Gives each thread the calls on its own ThreadQueue, which does the ordering and waiting. A
 * message goes from PeekMessage or GetMessage to the caller's loop, and from there through
 * DispatchMessage to the window.
 */
#include "platform/message_queue.h"

#include <algorithm>

#include "platform/async_socket.h"
#include "platform/thread_queue.h"
#include "platform/window_directory.h"

namespace lark {

std::optional<Message> PeekMessage(Peek peek) { return ThreadQueue::OfThisThread()->Next(peek); }

bool GetMessage(Message& message) {
  const std::shared_ptr<ThreadQueue> queue = ThreadQueue::OfThisThread();
  while (true) {
    if (std::optional<Message> next = queue->Next(Peek::kRemove)) {
      message = *next;
      // Only a kWmQuit without a window ends the loop; one that bears a window is passed on like
      // other messages.
      return message.message != kWmQuit || message.window != kNoWindow;
    }
    // Waking doesn't promise a message, so the loop looks again.
    queue->Wait(std::nullopt);
  }
}

uint32_t DispatchMessage(const Message& message) {
  // The error is in the upper 16 bits of lParam and must be set before the procedure runs, which
  // may ask for it.
  if (message.isSocketEvent) SetLastSocketError(static_cast<int>(message.lParam >> 16));
  return CallWindow(message);
}

void PostQuitMessage(uint32_t code) { ThreadQueue::OfThisThread()->PostQuit(code); }

bool WaitMessage(std::chrono::milliseconds limit) { return ThreadQueue::OfThisThread()->Wait(limit); }

int QueueDescriptor() { return ThreadQueue::OfThisThread()->Descriptor(); }

void SetIdleWaiter(IdleWaiter waiter) { ThreadQueue::OfThisThread()->SetIdleWaiter(std::move(waiter)); }

bool TranslateAccelerator(WindowHandle window, std::span<const Accelerator> table, const Message& message) {
  if (message.message != kWmChar) return false;
  auto entry = std::find_if(table.begin(), table.end(), [&message](const Accelerator& accelerator) {
    return accelerator.character == message.wParam;
  });
  if (entry == table.end()) return false;
  // Bit 16 marks the source: command 102 arrives as 65638, so receivers mask with 0xFFFF.
  constexpr uint32_t kFromAccelerator = 1u << 16;
  SendMessage(window, kWmCommand, entry->command | kFromAccelerator, 0);
  return true;
}

}  // namespace lark
