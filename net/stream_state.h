#pragma once

#include <cstdint>

namespace lark {

// What a stream reports to its connection, and the connection to its link.
enum class StreamState : uint8_t {
  kClosed = 0,
  kOpen = 1,          // ready to connect
  kDisconnected = 2,  // the peer or we have ended the connection
  kError = 3,         // the text that comes with it says why; the socket stays open until somebody closes it
  kListening = 4,
  kConnected = 5,
};

// Whether to dial before the first connection.
enum class OpenMode : uint8_t {
  kDirect = 1,
  kDialFirst = 2,  // when the dial-up settings ask for it
  kAccepted = 3,   // the line must be there already
};

}  // namespace lark
