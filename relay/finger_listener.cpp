/*
 * Takes connections on a port, answers a line with OK and posts the relay a command to check and
 * send. The work is driven by socket events and timer messages of one hidden window. Start sets up
 * the sockets, the window and the listener, and Stop takes down whatever of them exists. Open
 * connections are kept in peers_ until ClosePeer ends them.
 */
#include "relay/finger_listener.h"

#include <functional>
#include <limits>
#include <string_view>

#include "foundation/program_messages.h"

namespace lark {
namespace {

constexpr const char* kWindowName = "LkFingerInterfaceWindow";
constexpr uint32_t kSocketMessage = kWmUser + 5;
constexpr int kBacklog = std::numeric_limits<int>::max();  // the system takes what it can

}  // namespace

void FingerListener::Start() {
  Stop();
  if (StartSockets() != 0) return;
  // Noted before Listen, so that the Stop after a failure also undoes StartSockets.
  hasStartedSockets_ = true;
  if (!Listen()) Stop();
}

bool FingerListener::Listen() {
  // Both handles go into members before they are checked, so Stop can release the one that was
  // made when the other failed.
  window_ =
      CreateMessageWindow(kWindowName, kWindowName, std::bind_front(&FingerListener::FingerWndProc, this));
  listener_ = OpenSocket();
  return window_ != kNoWindow && listener_ != kInvalidSocket && BindSocket(listener_, port_) &&
         ListenSocket(listener_, kBacklog) &&
         SelectSocketEvents(listener_, window_, kSocketMessage, kSocketAccept | kSocketClose);
}

// Each handle is reset once it is released, so this may be called twice or after half a start. The
// socket library is cleaned up last, when the sockets are closed.
void FingerListener::Stop() {
  for (const SocketHandle peer : peers_) CloseSocket(peer);
  peers_.clear();
  if (listener_ != kInvalidSocket) CloseSocket(listener_);
  listener_ = kInvalidSocket;
  if (window_ != kNoWindow) DestroyWindow(window_);
  window_ = kNoWindow;
  if (hasStartedSockets_) CleanUpSockets();
  hasStartedSockets_ = false;
}

uint32_t FingerListener::FingerWndProc(WindowHandle window, uint32_t message, uint32_t wParam,
                                       uint32_t lParam) {
  // Peers' timers bear the socket's number, so wParam names the socket for a timer as well as for
  // a socket event.
  const SocketHandle socket = wParam;
  if (message == kWmTimer && peers_.contains(socket)) ClosePeer(socket);
  if (message != kSocketMessage) return DefWindowProc(window, message, wParam, lParam);
  const uint32_t event = lParam & 0xFFFF;
  if (event == kSocketAccept) {
    Accept();
  } else if (peers_.contains(socket)) {
    if (event == kSocketRead) Answer(socket);
    ClosePeer(socket);
  }
  return 0;
}

void FingerListener::Accept() {
  const SocketHandle peer = AcceptSocket(listener_, nullptr);
  if (peer == kInvalidSocket) return;
  // Inserted before the checks, so that ClosePeer can undo every failure alike. The newcomer
  // counts too: with 16 peers held, the seventeenth is closed at once.
  peers_.insert(peer);
  const bool isHeard = peers_.size() <= kMostPeers &&
                       SetTimer(window_, peer, static_cast<uint32_t>(patience_.count())) != 0 &&
                       SelectSocketEvents(peer, window_, kSocketMessage, kSocketRead | kSocketClose);
  if (!isHeard) ClosePeer(peer);
}

// One read decides: whoever sends no whole line in it gets no answer.
void FingerListener::Answer(SocketHandle peer) {
  constexpr std::string_view kAnswer = "OK\r\n";
  char request[100];
  const int length = ReceiveSocket(peer, request, sizeof request);
  if (length <= 0) return;
  // So "bob" with a line end is answered, but "bob" alone isn't, nor is a line that ends beyond
  // the first 100 bytes.
  if (std::string_view(request, static_cast<size_t>(length)).find("\r\n") == std::string_view::npos) return;
  SendSocket(peer, kAnswer.data(), static_cast<int>(kAnswer.size()));
  const WindowHandle relay = FindWindow(kRelayWindow, kRelayWindow);
  if (relay != kNoWindow) {
    // Posted and not sent, so the peer is closed without waiting for the mail check.
    PostMessage(relay, kCommandMessage, static_cast<uint32_t>(RelayCommand::kCheckAndSend), 0);
  }
}

void FingerListener::ClosePeer(SocketHandle peer) {
  peers_.erase(peer);
  KillTimer(window_, peer);
  CloseSocket(peer);
}

}  // namespace lark
