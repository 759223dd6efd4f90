#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/windows.h"

namespace lark {

// Asynchronous TCP sockets (IPv4). SelectSocketEvents makes a socket report to a window: the message's wParam
// is the socket, the low word of lParam the event, the high word an error number. Each event comes once, and
// again after the call that consumes it (Receive for read, a Send that would have blocked for write, Accept
// for accept). Close comes once, after the last byte was read; a reset at once. No event comes after
// CloseSocket.

using SocketHandle = uint32_t;
constexpr SocketHandle kInvalidSocket = 0xFFFFFFFF;

constexpr uint32_t kSocketRead = 1;
constexpr uint32_t kSocketWrite = 2;
constexpr uint32_t kSocketAccept = 8;
constexpr uint32_t kSocketConnect = 16;
constexpr uint32_t kSocketClose = 32;

constexpr int kWouldBlock = 10035;

// Counted per process. Answers 0, or an error number.
int StartSockets();
// False when there was no start left to undo.
bool CleanUpSockets();
// The next StartSockets calls answer this number; 0 ends it. For tests.
void FailSocketStart(int error);

// Error number of the last failed call of this thread, or of the event that is being handled.
int GetLastSocketError();

// Handles are never used again, so a late message can't reach a later socket.
SocketHandle OpenSocket();
bool CloseSocket(SocketHandle socket);
// Takes the place of the socket's earlier choice; events that hold already are posted. From here on no call
// on the socket waits. The window must belong to this process.
bool SelectSocketEvents(SocketHandle socket, WindowHandle window, uint32_t message, uint32_t events);

// Address as a host-order number. A socket with chosen events answers false with kWouldBlock; the connect
// event tells how it went.
bool ConnectSocket(SocketHandle socket, uint32_t address, uint16_t port);
// All addresses of the machine; port 0 takes a free one.
bool BindSocket(SocketHandle socket, uint16_t port);
bool ListenSocket(SocketHandle socket, int backlog);
// The new socket has no events chosen. `peerAddress` may be null.
SocketHandle AcceptSocket(SocketHandle socket, uint32_t* peerAddress, uint16_t* peerPort = nullptr);
uint16_t LocalPort(SocketHandle socket);

// Bytes moved, or -1. 0 from ReceiveSocket means that the peer has closed.
int ReceiveSocket(SocketHandle socket, void* buffer, int size);
int SendSocket(SocketHandle socket, const void* data, int size);

// Closing resets the connection instead of waiting for the peer.
bool SetLingerZero(SocketHandle socket);
int ReceiveBufferSize(SocketHandle socket);
int SendBufferSize(SocketHandle socket);

constexpr uint32_t kNoAddress = 0xFFFFFFFF;
// "10.1.2.3" and the short forms; kNoAddress when it is none. Host order.
uint32_t ParseAddress(std::string_view text);
// First IPv4 address of a host name; kNoAddress when it has none. Waits for the answer.
uint32_t LookUpHost(std::string_view name);
std::string GetHostName();

}  // namespace lark
