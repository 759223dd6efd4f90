#pragma once

#include <chrono>

namespace lark {

// Serves the thread's waiting messages and returns at once when none is left. True when a quit is pending: it
// stays in the queue for the program's main loop.
bool PumpMessages();

// One round of a wait loop: sleeps until a message, socket event or timer comes, at most `limit`, and serves
// all that is there. True when a quit is pending; a loop that can end then should.
//
//   while (!done) {
//     if (WaitAndPump(50ms)) break;
//   }
bool WaitAndPump(std::chrono::milliseconds limit);

}  // namespace lark
