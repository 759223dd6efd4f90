#pragma once

#include <chrono>
#include <cstdint>
#include <memory>

#include "foundation/lk_timer.h"
#include "foundation/zn_string.h"
#include "net/cs_connection.h"
#include "net/cs_win_platform_data.h"
#include "net/net_texts.h"
#include "net/ras_handler.h"
#include "platform/sockets.h"

namespace lark {

// The stream of a TCP connection. Its socket reports to a hidden window, and its own follow-ups come through
// another, so that everything happens in the thread's message loop. When its patience ends, that is an error;
// it needs the process's LkTimer.
//
// An error leaves the socket open: whoever hears of it disconnects or closes.
class CsWinSockStream : public CsConnectionStream, private DialWaiter {
 public:
  // Takes host and port from the entry.
  CsWinSockStream(CsIoMediator& owner, const CsConnectionEntry& entry, const CsWinPlatformData& platformData);
  // Closes what is open, without a report.
  ~CsWinSockStream() override;

  bool Open(OpenMode mode) override;
  bool Close() override;
  // Serves messages while the host's name is looked up: the stream may be closed meanwhile.
  bool Connect() override;
  bool Disconnect() override;
  // Takes connections at the entry's port. Each is reported as Connected, during which Accept takes it, and
  // then Listening.
  bool Listen() override;
  StreamState State() const override { return state_; }

  // The system's sizes, once connected.
  int32_t ReceiveBufferSize() const override { return receiveBufferSize_; }
  int32_t SendBufferSize() const override { return sendBufferSize_; }

  void Receive(char* buffer, int32_t size) override;
  void Send(const char* data, int32_t size) override;
  void SendNow() override { Write(); }
  void CancelRequests() override;
  int32_t ReceiveRest(char* buffer, int32_t size) override;

  std::unique_ptr<CsConnectionEntry> LocalHostEntry() override;
  std::unique_ptr<CsConnectionStream> Accept(CsIoMediator& owner) override;

  // Where a listening stream was bound.
  uint16_t LocalPort() const { return lark::LocalPort(socket_); }

 private:
  enum class FollowUp : uint32_t { kRead = 1, kWrite = 2, kOpened = 3, kListening = 4, kClosed = 5 };
  template <typename Byte>
  struct Request {
    Byte* data = nullptr;  // null when there is none
    int32_t size = 0;
  };

  CsWinSockStream(CsIoMediator& owner, const CsWinPlatformData& platformData);

  void PostFollowUp(FollowUp what);
  void OnFollowUp(FollowUp what, SocketHandle socket);
  void OnSocketEvent(uint32_t event, uint32_t error);

  bool StartWinSock();
  void OnLineUp() override { StartWinSock(); }
  void OnDialError(NetText error) override { SetError(error); }

  bool ConnectToHost();
  // None after an error; also for port 0, without one.
  uint32_t ResolveHost();
  // Likewise, and without an error when the stream was closed or the program is to end.
  uint32_t AskForHost();
  void ReadBufferSizes();
  void OnConnected(uint32_t error);
  void OnPeerClosed();
  void TakeConnection();
  void DropAcceptedSocket();
  bool StartListening();

  void Read();
  void Write();
  // Takes a report about data to the owner, which may pump messages: the end of the connection waits until
  // the owner has seen the data before it.
  void Report(void (CsIoMediator::*report)(int32_t), int32_t size);

  bool CloseSocket();
  // These three report no state. The first two answer false when the system failed.
  bool ReleaseSocket();
  bool StopWinSock();
  void HangUp();

  void ArmTimeout();
  void StopTimeout();

  void SetState(StreamState state);
  // A code of 0 adds nothing to the text.
  void SetError(NetText text, int code = 0);
  void SetSocketError(NetText text) { SetError(text, GetLastSocketError()); }

  const CsWinPlatformData& platformData_;
  ZNString hostName_;
  uint16_t port_ = 0;
  ZNString errorText_;
  StreamState state_ = StreamState::kClosed;
  OpenMode mode_ = OpenMode::kDirect;
  bool isStarted_ = false;
  bool isDialPending_ = false;
  bool usesLine_ = false;

  SocketHandle socket_ = kInvalidSocket;
  SocketHandle acceptedSocket_ = kInvalidSocket;
  uint16_t peerPort_ = 0;
  int32_t receiveBufferSize_;
  int32_t sendBufferSize_;

  Request<char> receive_;
  Request<const char> send_;
  bool isDataWaiting_ = false;
  int reports_ = 0;
  bool isCloseHeld_ = false;

  WindowHandle socketWindow_ = kNoWindow;
  WindowHandle userWindow_ = kNoWindow;
  const LkTimerItem* timeout_ = nullptr;
};

}  // namespace lark
