#include "net/cs_win_sock_stream.h"

#include <algorithm>
#include <future>
#include <thread>
#include <utility>

#include "foundation/message_pump.h"
#include "net/cs_connection.h"
#include "net/cs_connection_entry.h"

namespace lark {
namespace {

constexpr char kSocketWindowClass[] = "ZNWinsockHook";
constexpr char kUserWindowClass[] = "ZNWinsockUserHook";
constexpr char kWindowTitle[] = "ZNWinsockTitle";
constexpr uint32_t kSocketMessage = kWmUser;
constexpr uint32_t kFollowUpMessage = kWmUser + 1;

constexpr int32_t kUnknownBufferSize = 1024;
constexpr int kBacklog = 4;

struct ConnectError {
  uint32_t code;
  NetText text;
};
constexpr ConnectError kConnectErrors[] = {
    {10048, NetText::kAddressInUse},    {10049, NetText::kAddressNotAvailable},
    {10047, NetText::kWrongFamily},     {10061, NetText::kRejected},
    {10039, NetText::kAddressRequired}, {10014, NetText::kIncorrectArgument},
    {10022, NetText::kAlreadyBound},    {10056, NetText::kAlreadyConnected},
    {10024, NetText::kNoDescriptors},   {10051, NetText::kNetworkUnreachable},
    {10055, NetText::kNoBufferSpace},   {10057, NetText::kNotConnected},
    {10038, NetText::kNotASocket},      {10060, NetText::kConnectTimedOut},
};

NetText TextOfConnectError(uint32_t code) {
  const auto* error = std::find_if(std::begin(kConnectErrors), std::end(kConnectErrors),
                                   [code](const ConnectError& candidate) { return candidate.code == code; });
  return error == std::end(kConnectErrors) ? NetText::kUnknownError : error->text;
}

// Whether the host is an address rather than a name: no ASCII character in it comes after the digits.
bool IsNumeric(const std::string& host) {
  return std::none_of(host.begin(), host.end(), [](unsigned char c) { return c > '9' && c < 0x80; });
}

}  // namespace

CsWinSockStream::CsWinSockStream(CsIoMediator& owner, const CsWinPlatformData& platformData)
    : CsConnectionStream(owner),
      platformData_(platformData),
      receiveBufferSize_(kUnknownBufferSize),
      sendBufferSize_(kUnknownBufferSize) {
  const auto onSocketMessage = [this](WindowHandle window, uint32_t message, uint32_t wParam,
                                      uint32_t lParam) {
    if (message != kSocketMessage) return DefWindowProc(window, message, wParam, lParam);
    if (wParam == socket_) OnSocketEvent(lParam & 0xFFFF, lParam >> 16);
    return 0u;
  };
  const auto onUserMessage = [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
    if (message != kFollowUpMessage) return DefWindowProc(window, message, wParam, lParam);
    OnFollowUp(static_cast<FollowUp>(lParam), wParam);
    return 0u;
  };
  socketWindow_ = CreateMessageWindow(kSocketWindowClass, kWindowTitle, onSocketMessage);
  userWindow_ = CreateMessageWindow(kUserWindowClass, kWindowTitle, onUserMessage);
}

CsWinSockStream::CsWinSockStream(CsIoMediator& owner, const CsConnectionEntry& entry,
                                 const CsWinPlatformData& platformData)
    : CsWinSockStream(owner, platformData) {
  CsConnectionData data = entry.Data();
  CsWinSockDataParser parser(data);
  hostName_ = parser.HostName();
  port_ = parser.Port();
}

CsWinSockStream::~CsWinSockStream() {
  StopTimeout();
  ReleaseSocket();
  StopWinSock();
  HangUp();
  DestroyWindow(socketWindow_);
  DestroyWindow(userWindow_);
}

void CsWinSockStream::PostFollowUp(FollowUp what) {
  PostMessage(userWindow_, kFollowUpMessage, socket_, static_cast<uint32_t>(what));
}

void CsWinSockStream::OnFollowUp(FollowUp what, SocketHandle socket) {
  switch (what) {
    case FollowUp::kRead:
      // A socket event may have taken the data meanwhile.
      if (socket == socket_ && isDataWaiting_) Read();
      return;
    case FollowUp::kWrite:
      if (socket == socket_) Write();
      return;
    case FollowUp::kOpened:
      if (isStarted_) SetState(StreamState::kOpen);
      return;
    case FollowUp::kListening:
      if (socket == socket_) SetState(StreamState::kListening);
      return;
    case FollowUp::kClosed:
      return SetState(StreamState::kClosed);
  }
}

void CsWinSockStream::OnSocketEvent(uint32_t event, uint32_t error) {
  switch (event) {
    case kSocketRead:
      return Read();
    case kSocketWrite:
      return Write();
    case kSocketClose:
      return OnPeerClosed();
    case kSocketConnect:
      return OnConnected(error);
    case kSocketAccept:
      if (error == 0) return TakeConnection();
      CloseSocket();
      return SetError(NetText::kAcceptFailed, static_cast<int>(error));
    default:
      SetSocketError(NetText::kUnknownError);
  }
}

bool CsWinSockStream::Open(OpenMode mode) {
  mode_ = mode;
  isDialPending_ = true;
  if (mode != OpenMode::kDialFirst) return StartWinSock();
  usesLine_ = true;
  const RasHandler::Outcome outcome = RasHandler::Instance().EnsureConnected(platformData_, *this);
  if (!isDialPending_) return false;  // closed while the user was asked
  switch (outcome) {
    case RasHandler::Outcome::kDialling:
      return true;
    case RasHandler::Outcome::kConnected:
      return StartWinSock();
    default:
      SetError(NetText::kDialFailed);
      return false;
  }
}

bool CsWinSockStream::StartWinSock() {
  isDialPending_ = false;
  if (mode_ != OpenMode::kDirect) ArmTimeout();
  if (!isStarted_) {
    if (const int error = StartSockets(); error != 0) {
      SetError(NetText::kStartFailed, error);
      return false;
    }
    isStarted_ = true;
  }
  PostFollowUp(FollowUp::kOpened);
  return true;
}

bool CsWinSockStream::Connect() {
  RasHandler::Instance().HideDialWindow();
  ArmTimeout();
  ReleaseSocket();
  socket_ = OpenSocket();
  if (socket_ == kInvalidSocket) {
    SetSocketError(NetText::kNoSocket);
    return false;
  }
  SetLingerZero(socket_);
  ReadBufferSizes();
  const SocketHandle socket = socket_;
  if (ConnectToHost()) return true;
  if (socket_ == socket) CloseSocket();  // nobody has closed it during the look-up
  return false;
}

bool CsWinSockStream::ConnectToHost() {
  const uint32_t address = ResolveHost();
  if (address == kNoAddress) return false;
  if (!SelectSocketEvents(socket_, socketWindow_, kSocketMessage,
                          kSocketRead | kSocketWrite | kSocketConnect | kSocketClose)) {
    SetSocketError(NetText::kSelectFailed);
    return false;
  }
  if (ConnectSocket(socket_, address, port_)) {
    SetState(StreamState::kConnected);
    return true;
  }
  if (GetLastSocketError() == kWouldBlock) return true;
  SetSocketError(NetText::kConnectFailed);
  return false;
}

uint32_t CsWinSockStream::ResolveHost() {
  const bool isNumeric = IsNumeric(hostName_);
  const uint32_t address = isNumeric ? ParseAddress(hostName_) : AskForHost();
  if (address == kNoAddress && isNumeric) SetError(NetText::kInvalidAddress);
  return port_ == 0 ? kNoAddress : address;
}

// A thread of its own asks, and may outlive the stream: some name servers never answer.
uint32_t CsWinSockStream::AskForHost() {
  constexpr std::chrono::milliseconds kPause(10);
  std::packaged_task<std::pair<uint32_t, int>()> question([host = hostName_] {
    const uint32_t address = LookUpHost(host);
    return std::pair(address, GetLastSocketError());
  });
  std::future<std::pair<uint32_t, int>> answer = question.get_future();
  std::thread(std::move(question)).detach();
  const SocketHandle socket = socket_;
  while (answer.wait_for(kPause) != std::future_status::ready) {
    if (PumpMessages() || socket_ != socket) return kNoAddress;
  }
  const auto [address, error] = answer.get();
  if (address == kNoAddress) SetError(NetText::kHostNotFound, error);
  return address;
}

void CsWinSockStream::ReadBufferSizes() {
  const int receiveSize = lark::ReceiveBufferSize(socket_);
  const int sendSize = lark::SendBufferSize(socket_);
  receiveBufferSize_ = receiveSize > 0 ? receiveSize : kUnknownBufferSize;
  sendBufferSize_ = sendSize > 0 ? sendSize : kUnknownBufferSize;
}

void CsWinSockStream::OnConnected(uint32_t error) {
  if (error == 0) return SetState(StreamState::kConnected);
  SetError(TextOfConnectError(error), static_cast<int>(error));
}

void CsWinSockStream::OnPeerClosed() {
  isCloseHeld_ = reports_ > 0;
  if (!isCloseHeld_) SetState(StreamState::kDisconnected);
}

void CsWinSockStream::Receive(char* buffer, int32_t size) {
  if (socket_ == kInvalidSocket) return;
  ArmTimeout();
  receive_ = {buffer, size};
  if (isDataWaiting_) PostFollowUp(FollowUp::kRead);
}

void CsWinSockStream::Read() {
  if (state_ != StreamState::kConnected) return;
  if (!receive_.data) {
    isDataWaiting_ = true;
    return Owner().OnDataWaiting();
  }
  isDataWaiting_ = false;
  const int size = ReceiveSocket(socket_, receive_.data, receive_.size);
  if (size < 0 && GetLastSocketError() == kWouldBlock) return;
  if (size < 0) return SetSocketError(NetText::kReadFailed);
  if (size == 0) return SetError(NetText::kConnectionBroken);
  StopTimeout();
  std::exchange(receive_, {}).data[size] = 0;
  Report(&CsIoMediator::OnDataReceived, size);
}

void CsWinSockStream::Send(const char* data, int32_t size) {
  ArmTimeout();
  send_ = {data, size};
  PostFollowUp(FollowUp::kWrite);
}

void CsWinSockStream::Write() {
  if (!send_.data) return;
  const int size = SendSocket(socket_, send_.data, std::min(send_.size, sendBufferSize_));
  if (size < 0 && GetLastSocketError() == kWouldBlock) return;
  send_ = {};
  if (size < 0) return SetSocketError(NetText::kWriteFailed);
  if (size == 0) return SetError(NetText::kWriteFailed);
  StopTimeout();
  Report(&CsIoMediator::OnDataSent, size);
}

void CsWinSockStream::Report(void (CsIoMediator::*report)(int32_t), int32_t size) {
  ++reports_;
  (Owner().*report)(size);
  --reports_;
  if (reports_ == 0 && std::exchange(isCloseHeld_, false)) SetState(StreamState::kDisconnected);
}

void CsWinSockStream::CancelRequests() {
  receive_ = {};
  send_ = {};
  StopTimeout();
}

int32_t CsWinSockStream::ReceiveRest(char* buffer, int32_t size) {
  const int received = ReceiveSocket(socket_, buffer, size);
  buffer[std::max(received, 0)] = 0;
  return received;
}

bool CsWinSockStream::Disconnect() { return CloseSocket(); }

bool CsWinSockStream::CloseSocket() {
  StopTimeout();
  const bool hadSocket = socket_ != kInvalidSocket;
  const bool isClosed = ReleaseSocket();
  if (!isClosed) SetSocketError(NetText::kCloseFailed);
  SetState(hadSocket || isStarted_ ? StreamState::kDisconnected : StreamState::kClosed);
  return isClosed;
}

bool CsWinSockStream::Close() {
  StopTimeout();
  if (!ReleaseSocket()) SetSocketError(NetText::kCloseFailed);
  if (!StopWinSock()) SetSocketError(NetText::kCleanUpFailed);
  PostFollowUp(FollowUp::kClosed);
  HangUp();
  return true;
}

bool CsWinSockStream::ReleaseSocket() {
  receive_ = {};
  send_ = {};
  isDataWaiting_ = false;
  isCloseHeld_ = false;
  DropAcceptedSocket();
  return socket_ == kInvalidSocket || lark::CloseSocket(std::exchange(socket_, kInvalidSocket));
}

void CsWinSockStream::DropAcceptedSocket() {
  if (acceptedSocket_ != kInvalidSocket) lark::CloseSocket(std::exchange(acceptedSocket_, kInvalidSocket));
}

bool CsWinSockStream::StopWinSock() { return !std::exchange(isStarted_, false) || CleanUpSockets(); }

void CsWinSockStream::HangUp() {
  const bool wasDialling = std::exchange(isDialPending_, false);
  if (!std::exchange(usesLine_, false)) return;
  RasHandler& handler = RasHandler::Instance();
  handler.Forget(*this);
  if (wasDialling) {
    handler.HangUpNow();
  } else {
    handler.HangUpIfWanted(platformData_);
  }
}

bool CsWinSockStream::Listen() {
  state_ = StreamState::kListening;
  ReleaseSocket();
  socket_ = OpenSocket();
  if (socket_ == kInvalidSocket) {
    SetSocketError(NetText::kNoSocket);
    return false;
  }
  if (StartListening()) {
    PostFollowUp(FollowUp::kListening);
    return true;
  }
  if (!ReleaseSocket()) SetSocketError(NetText::kCloseListenerFailed);
  return false;
}

bool CsWinSockStream::StartListening() {
  if (!BindSocket(socket_, port_)) {
    SetSocketError(NetText::kBindFailed);
  } else if (!ListenSocket(socket_, kBacklog)) {
    SetSocketError(NetText::kListenFailed);
  } else if (!SelectSocketEvents(socket_, socketWindow_, kSocketMessage, kSocketAccept | kSocketClose)) {
    SetSocketError(NetText::kSelectFailed);
  } else {
    return true;
  }
  return false;
}

void CsWinSockStream::TakeConnection() {
  acceptedSocket_ = AcceptSocket(socket_, nullptr, &peerPort_);
  if (acceptedSocket_ == kInvalidSocket) return SetSocketError(NetText::kAcceptFailed);
  SetState(StreamState::kConnected);
  DropAcceptedSocket();
  if (socket_ != kInvalidSocket) SetState(StreamState::kListening);
}

std::unique_ptr<CsConnectionStream> CsWinSockStream::Accept(CsIoMediator& owner) {
  if (acceptedSocket_ == kInvalidSocket) return nullptr;
  std::unique_ptr<CsWinSockStream> stream(new CsWinSockStream(owner, platformData_));
  stream->hostName_ = hostName_;
  stream->port_ = peerPort_;
  stream->mode_ = OpenMode::kAccepted;
  stream->socket_ = std::exchange(acceptedSocket_, kInvalidSocket);
  stream->isStarted_ = StartSockets() == 0;
  SetLingerZero(stream->socket_);
  stream->ReadBufferSizes();
  stream->SetState(StreamState::kConnected);
  if (!SelectSocketEvents(stream->socket_, stream->socketWindow_, kSocketMessage,
                          kSocketRead | kSocketWrite | kSocketClose)) {
    stream->ReleaseSocket();
    SetSocketError(NetText::kSelectFailed);
  }
  return stream;
}

std::unique_ptr<CsConnectionEntry> CsWinSockStream::LocalHostEntry() {
  auto entry = std::make_unique<CsConnectionEntry>();
  CsWinSockDataParser parser(entry->Data());
  parser.HostName() = GetHostName();
  if (parser.HostName().IsEmpty() || !parser.WriteData()) return nullptr;
  return entry;
}

void CsWinSockStream::ArmTimeout() {
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (!timer || timer->RestartItem(timeout_, Patience())) return;
  timeout_ = timer->AddItem([this] { SetError(NetText::kNoResponse); }, Patience());
}

void CsWinSockStream::StopTimeout() {
  const LkTimerItem* item = std::exchange(timeout_, nullptr);
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (item && timer) timer->RemoveItem(item);
}

void CsWinSockStream::SetState(StreamState state) {
  state_ = state;
  Owner().OnStreamState(state, errorText_);
}

void CsWinSockStream::SetError(NetText text, int code) {
  StopTimeout();
  errorText_ = LoadString(text);
  if (code != 0) {
    ZNString number;
    number.FormatResource(static_cast<uint32_t>(NetText::kErrorNumber), code, code);
    errorText_ += number;
  }
  SetState(StreamState::kError);
}

}  // namespace lark
