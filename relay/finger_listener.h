#pragma once

#include <chrono>
#include <set>

#include "platform/sockets.h"

namespace lark {

// Listens on the finger port while the relay works online, so that a mail server or a neighbour can tell of
// new mail: any line gets "OK" for an answer, and the relay checks its mail. A port that can't be had leaves
// everything else as it is.
class FingerListener {
 public:
  static constexpr uint16_t kFingerPort = 79;
  // Peers who connect and say nothing mustn't use up the sockets that mail sessions need. So no more than
  // these are served at a time, and none for longer than `patience`.
  static constexpr size_t kMostPeers = 16;

  // Port 0 takes a free one.
  explicit FingerListener(uint16_t port = kFingerPort,
                          std::chrono::milliseconds patience = std::chrono::seconds(10))
      : port_(port), patience_(patience) {}
  ~FingerListener() { Stop(); }
  FingerListener(const FingerListener&) = delete;
  FingerListener& operator=(const FingerListener&) = delete;

  void Start();
  void Stop();

  // 0 while nothing listens.
  uint16_t Port() const { return listener_ == kInvalidSocket ? 0 : LocalPort(listener_); }

 private:
  bool Listen();
  uint32_t FingerWndProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);
  void Accept();
  void Answer(SocketHandle peer);
  void ClosePeer(SocketHandle peer);

  const uint16_t port_;
  const std::chrono::milliseconds patience_;
  bool hasStartedSockets_ = false;
  WindowHandle window_ = kNoWindow;
  SocketHandle listener_ = kInvalidSocket;
  std::set<SocketHandle> peers_;
};

}  // namespace lark
