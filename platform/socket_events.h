#pragma once

#include <cstdint>

namespace lark {

// Turns what epoll saw of a socket into messages to the window that asked for them.
void HandleSocketEvents(uint32_t socket, uint32_t epollEvents);

// What GetLastSocketError answers on this thread from now on.
void SetLastSocketError(int error);

}  // namespace lark
