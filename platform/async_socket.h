#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "platform/owned_descriptor.h"
#include "platform/sockets.h"
#include "platform/thread_queue.h"

namespace lark {

// The socket error number that stands for an errno value.
int SocketErrorNumber(int hostError);

// What GetLastSocketError answers on this thread from now on.
void SetLastSocketError(int error);

// Hands to a socket what epoll saw of it.
void HandleSocketEvents(SocketHandle socket, uint32_t epollEvents);

// One socket of the host and what its window wants to hear. An event that was posted is asleep until the call
// that consumes it wakes it again. The host tells of each change once, so whoever wakes an event also looks
// whether it holds already, unless nothing can have come meanwhile.
class AsyncSocket {
 public:
  enum class Phase { kFresh, kConnecting, kConnected, kListening, kClosedByPeer };

  // Owns the descriptor.
  AsyncSocket(int descriptor, SocketHandle handle, Phase phase)
      : descriptor_(descriptor), handle_(handle), phase_(phase) {}

  int Descriptor() const { return descriptor_; }

  void Select(std::shared_ptr<ThreadQueue> queue, WindowHandle window, uint32_t message, uint32_t events);
  bool WantsEvents();
  // From here on the window hears nothing.
  void End();

  void Enter(Phase phase);
  // The connection failed at once; the window hears of it by a connect event all the same.
  void RefuseConnection(int error);

  // To be called after accept, recv, and a send that would have had to wait.
  void OnAccepted();
  // Answers the error number of a reset that was told as an event, and that the host's calls no longer show.
  // `isDrained` when the host had less than was asked for.
  int OnReceived(bool isDrained);
  void OnSendWouldBlock();

  // Something has changed, as epoll says.
  void OnReady(uint32_t epollEvents);

 private:
  // All of these expect the lock.
  void OnConnectOver();
  void OnConnectedReady(uint32_t epollEvents);
  void LookAtData();
  void TellOfData();
  void OnClosed(int error);
  int TakeHostError();
  void Post(uint32_t event, int error);
  void Watch();
  void Forget(uint32_t waitingEvents);

  const OwnedDescriptor descriptor_;
  const SocketHandle handle_;
  std::mutex mutex_;
  Phase phase_;
  std::shared_ptr<ThreadQueue> queue_;
  WindowHandle window_ = kNoWindow;
  uint32_t message_ = 0;
  uint32_t events_ = 0;
  bool isReadAwake_ = true;
  bool hasMissedData_ = false;  // some came while the read event was asleep
  bool hasEnded_ = false;       // the peer sends no more; what it has sent may still wait
  bool isWriteAwake_ = true;
  int resetError_ = 0;
};

}  // namespace lark
