#include "platform/sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <map>
#include <memory>
#include <mutex>

#include "platform/socket_events.h"
#include "platform/text_tables.h"
#include "platform/window_table.h"

namespace lark {
namespace {

constexpr int kNotASocket = 10038;
constexpr int kInvalidArgument = 10022;
constexpr int kConnectionReset = 10054;
constexpr int kNotStarted = 10093;

struct ErrorPair {
  int host;
  int number;
};

constexpr ErrorPair kErrors[] = {
    {EINTR, 10004},           {EBADF, 10009},           {EACCES, 10013},        {EPERM, 10013},
    {EFAULT, 10014},          {EINVAL, 10022},          {EMFILE, 10024},        {ENFILE, 10024},
    {EAGAIN, 10035},          {EINPROGRESS, 10036},     {EALREADY, 10037},      {ENOTSOCK, 10038},
    {EDESTADDRREQ, 10039},    {EMSGSIZE, 10040},        {EPROTOTYPE, 10041},    {ENOPROTOOPT, 10042},
    {EPROTONOSUPPORT, 10043}, {ESOCKTNOSUPPORT, 10044}, {EOPNOTSUPP, 10045},    {EPFNOSUPPORT, 10046},
    {EAFNOSUPPORT, 10047},    {EADDRINUSE, 10048},      {EADDRNOTAVAIL, 10049}, {ENETDOWN, 10050},
    {ENETUNREACH, 10051},     {ENETRESET, 10052},       {ECONNABORTED, 10053},  {ECONNRESET, 10054},
    {EPIPE, 10054},           {ENOBUFS, 10055},         {ENOMEM, 10055},        {EISCONN, 10056},
    {ENOTCONN, 10057},        {ESHUTDOWN, 10058},       {ETIMEDOUT, 10060},     {ECONNREFUSED, 10061},
    {EHOSTDOWN, 10064},       {EHOSTUNREACH, 10065},
};

constexpr int kUnknownError = 11003;

int ErrorNumber(int hostError) {
  if (hostError == 0) return 0;
  auto pair = std::find_if(std::begin(kErrors), std::end(kErrors),
                           [hostError](const ErrorPair& candidate) { return candidate.host == hostError; });
  return pair == std::end(kErrors) ? kUnknownError : pair->number;
}

thread_local int lastError = 0;

// Keeps the error of the host's last call; answers false, so that callers can return it.
bool Failed() {
  lastError = ErrorNumber(errno);
  return false;
}

bool FailedWith(int number) {
  lastError = number;
  return false;
}

// One socket and what its window wants to hear. An event that was posted is asleep until the call that
// consumes it wakes it again; epoll watches for those that are awake.
class AsyncSocket {
 public:
  enum class Phase { kFresh, kConnecting, kConnected, kListening, kClosedByPeer };

  AsyncSocket(int descriptor, SocketHandle handle, Phase phase)
      : descriptor_(descriptor), handle_(handle), phase_(phase) {}
  ~AsyncSocket() { close(descriptor_); }
  AsyncSocket(const AsyncSocket&) = delete;
  AsyncSocket& operator=(const AsyncSocket&) = delete;

  int Descriptor() const { return descriptor_; }

  void Select(std::shared_ptr<ThreadQueue> queue, WindowHandle window, uint32_t message, uint32_t events) {
    std::lock_guard lock(mutex_);
    StopWatching(kSocketRead | kSocketWrite);
    queue_ = std::move(queue);
    window_ = window;
    message_ = message;
    events_ = events;
    isReadAwake_ = isWriteAwake_ = true;
    Watch();
  }

  void Enter(Phase phase) {
    std::lock_guard lock(mutex_);
    phase_ = phase;
    Watch();
  }

  // The host knew the outcome at once; the window hears it as any other.
  void RefuseConnection(int error) {
    std::lock_guard lock(mutex_);
    Post(kSocketConnect, error);
  }

  bool WantsEvents() {
    std::lock_guard lock(mutex_);
    return events_ != 0;
  }

  // After a call that takes data or a connection.
  void WakeRead() {
    std::lock_guard lock(mutex_);
    isReadAwake_ = true;
    Watch();
  }

  void WakeWrite() {
    std::lock_guard lock(mutex_);
    isWriteAwake_ = true;
    Watch();
  }

  // A reset that was told as an event no longer shows in the host's calls.
  int ResetError() {
    std::lock_guard lock(mutex_);
    return resetError_;
  }

  void Forget() {
    std::lock_guard lock(mutex_);
    StopWatching(~0u);
    events_ = 0;
  }

  void OnReady(uint32_t epollEvents) {
    std::lock_guard lock(mutex_);
    if (!isWatched_) return;
    if (phase_ == Phase::kConnecting) {
      OnConnectOver();
    } else if (phase_ == Phase::kListening) {
      isReadAwake_ = false;
      Post(kSocketAccept, TakeHostError());
    } else if (phase_ == Phase::kConnected) {
      OnConnectedReady(epollEvents);
    }
    Watch();
  }

 private:
  void OnConnectOver() {
    const int error = TakeHostError();
    // Only a connection that stood can be reset: it came and went before anybody looked.
    const bool wasReset = error == kConnectionReset;
    phase_ = error == 0 || wasReset ? Phase::kConnected : Phase::kFresh;
    Post(kSocketConnect, wasReset ? 0 : error);
    if (!wasReset) return;
    resetError_ = error;
    OnClosed(error);
  }

  void OnConnectedReady(uint32_t epollEvents) {
    if (epollEvents & (EPOLLERR | EPOLLHUP)) {
      resetError_ = TakeHostError();
      if (resetError_ != 0) return OnClosed(resetError_);
    }
    if ((epollEvents & EPOLLOUT) && isWriteAwake_) {
      isWriteAwake_ = false;
      Post(kSocketWrite, 0);
    }
    if (epollEvents & (EPOLLIN | EPOLLRDHUP | EPOLLHUP)) LookAtData();
  }

  // Tells waiting data from the end of the connection.
  void LookAtData() {
    char byte;
    const ssize_t size = recv(descriptor_, &byte, 1, MSG_PEEK | MSG_DONTWAIT);
    if (size == 0) return OnClosed(0);
    if (size < 0) {
      if (errno == EAGAIN || errno == EINTR) return;
      resetError_ = ErrorNumber(errno);
      return OnClosed(resetError_);
    }
    if (isReadAwake_) Post(kSocketRead, 0);
    isReadAwake_ = false;
  }

  void OnClosed(int error) {
    // A later choice of events may still ask for the close.
    isCloseHeld_ = !(events_ & kSocketClose);
    if (!isCloseHeld_) phase_ = Phase::kClosedByPeer;
    Post(kSocketClose, error);
  }

  int TakeHostError() {
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(descriptor_, SOL_SOCKET, SO_ERROR, &error, &size);
    return ErrorNumber(error);
  }

  void Post(uint32_t event, int error) {
    if (!(events_ & event)) return;
    queue_->Post({window_, message_, handle_, event | static_cast<uint32_t>(error) << 16, true});
  }

  uint32_t Interest() const {
    constexpr uint32_t kNothing = 0;
    // Errors always come through.
    const uint32_t reading = isReadAwake_ ? EPOLLIN | EPOLLRDHUP | EPOLLERR : EPOLLERR;
    const uint32_t writing = isWriteAwake_ && (events_ & kSocketWrite) ? uint32_t{EPOLLOUT} : kNothing;
    switch (phase_) {
      case Phase::kConnecting:
        return EPOLLOUT;
      case Phase::kListening:
        return isReadAwake_ ? uint32_t{EPOLLIN} : kNothing;
      case Phase::kConnected:
        return isCloseHeld_ ? kNothing : reading | writing;
      default:
        return 0;
    }
  }

  void Watch() {
    if (queue_) queue_->WatchSocket(descriptor_, handle_, events_ == 0 ? 0 : Interest(), isWatched_);
  }

  void StopWatching(uint32_t droppedEvents) {
    if (!queue_) return;
    queue_->WatchSocket(descriptor_, handle_, 0, isWatched_);
    queue_->DropSocketEvents(handle_, droppedEvents);
    isCloseHeld_ = false;
  }

  const int descriptor_;
  const SocketHandle handle_;
  std::mutex mutex_;
  Phase phase_;
  std::shared_ptr<ThreadQueue> queue_;
  WindowHandle window_ = kNoWindow;
  uint32_t message_ = 0;
  uint32_t events_ = 0;
  bool isWatched_ = false;
  bool isReadAwake_ = true;
  bool isWriteAwake_ = true;
  bool isCloseHeld_ = false;
  int resetError_ = 0;
};

class SocketTable {
 public:
  // Never destroyed: other threads may still use sockets while the process leaves.
  static SocketTable& Get() {
    static SocketTable& table = *new SocketTable;
    return table;
  }

  SocketHandle Add(int descriptor, AsyncSocket::Phase phase) {
    std::lock_guard lock(mutex_);
    const SocketHandle handle = next_++;
    sockets_.emplace(handle, std::make_shared<AsyncSocket>(descriptor, handle, phase));
    return handle;
  }

  // Null, with the last error set, when there is none.
  std::shared_ptr<AsyncSocket> Find(SocketHandle handle) {
    std::lock_guard lock(mutex_);
    auto place = sockets_.find(handle);
    if (place != sockets_.end()) return place->second;
    FailedWith(kNotASocket);
    return nullptr;
  }

  std::shared_ptr<AsyncSocket> Take(SocketHandle handle) {
    std::shared_ptr<AsyncSocket> socket = Find(handle);
    std::lock_guard lock(mutex_);
    sockets_.erase(handle);
    return socket;
  }

 private:
  std::mutex mutex_;
  std::map<SocketHandle, std::shared_ptr<AsyncSocket>> sockets_;
  SocketHandle next_ = 100;  // small numbers mean other things in a queue
};

std::shared_ptr<AsyncSocket> Find(SocketHandle socket) { return SocketTable::Get().Find(socket); }

sockaddr_in Address(uint32_t address, uint16_t port) {
  sockaddr_in result{};
  result.sin_family = AF_INET;
  result.sin_addr.s_addr = htonl(address);
  result.sin_port = htons(port);
  return result;
}

int BufferSize(SocketHandle handle, int option) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  int size = 0;
  socklen_t length = sizeof size;
  if (!socket) return -1;
  if (getsockopt(socket->Descriptor(), SOL_SOCKET, option, &size, &length) != 0) {
    Failed();
    return -1;
  }
  return size;
}

std::mutex startMutex;
int startCount = 0;
int startError = 0;

// A dialogue sends many short lines: none may wait until the peer has confirmed the one before.
void SendAtOnce(int descriptor) {
  const int on = 1;
  setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

}  // namespace

void HandleSocketEvents(uint32_t handle, uint32_t epollEvents) {
  const int errorBefore = lastError;
  if (const std::shared_ptr<AsyncSocket> socket = Find(handle)) socket->OnReady(epollEvents);
  lastError = errorBefore;
}

void SetLastSocketError(int error) { lastError = error; }

int GetLastSocketError() { return lastError; }

int StartSockets() {
  std::lock_guard lock(startMutex);
  if (startError == 0) ++startCount;
  return startError;
}

bool CleanUpSockets() {
  std::lock_guard lock(startMutex);
  if (startCount == 0) return FailedWith(kNotStarted);
  --startCount;
  return true;
}

void FailSocketStart(int error) {
  std::lock_guard lock(startMutex);
  startError = error;
}

SocketHandle OpenSocket() {
  const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (descriptor < 0) {
    Failed();
    return kInvalidSocket;
  }
  SendAtOnce(descriptor);
  return SocketTable::Get().Add(descriptor, AsyncSocket::Phase::kFresh);
}

bool CloseSocket(SocketHandle handle) {
  const std::shared_ptr<AsyncSocket> socket = SocketTable::Get().Take(handle);
  if (!socket) return false;
  socket->Forget();
  // Another thread is in a call on it: that call ends now, and the socket with it.
  if (socket.use_count() > 1) shutdown(socket->Descriptor(), SHUT_RDWR);
  return true;
}

bool SelectSocketEvents(SocketHandle handle, WindowHandle window, uint32_t message, uint32_t events) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return false;
  const std::optional<WindowTable::Window> receiver = WindowTable::Get().Find(window);
  if (!receiver) return FailedWith(kInvalidArgument);
  const int flags = fcntl(socket->Descriptor(), F_GETFL);
  if (flags < 0 || fcntl(socket->Descriptor(), F_SETFL, flags | O_NONBLOCK) != 0) return Failed();
  socket->Select(receiver->queue, window, message, events);
  return true;
}

bool ConnectSocket(SocketHandle handle, uint32_t address, uint16_t port) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return false;
  const sockaddr_in peer = Address(address, port);
  const int result = connect(socket->Descriptor(), reinterpret_cast<const sockaddr*>(&peer), sizeof peer);
  if (result == 0 && !socket->WantsEvents()) {
    socket->Enter(AsyncSocket::Phase::kConnected);
    return true;
  }
  if (result == 0 || errno == EINPROGRESS) {
    socket->Enter(AsyncSocket::Phase::kConnecting);
    return FailedWith(kWouldBlock);
  }
  const bool isAnswer =
      errno == ECONNREFUSED || errno == ETIMEDOUT || errno == ENETUNREACH || errno == EHOSTUNREACH;
  if (!isAnswer || !socket->WantsEvents()) return Failed();
  socket->RefuseConnection(ErrorNumber(errno));
  return FailedWith(kWouldBlock);
}

bool BindSocket(SocketHandle handle, uint16_t port) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return false;
  // A port that a connection of an earlier run still lingers on is free for listening.
  const int reuse = 1;
  setsockopt(socket->Descriptor(), SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
  const sockaddr_in own = Address(INADDR_ANY, port);
  return bind(socket->Descriptor(), reinterpret_cast<const sockaddr*>(&own), sizeof own) == 0 || Failed();
}

bool ListenSocket(SocketHandle handle, int backlog) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return false;
  if (listen(socket->Descriptor(), backlog) != 0) return Failed();
  socket->Enter(AsyncSocket::Phase::kListening);
  return true;
}

SocketHandle AcceptSocket(SocketHandle handle, uint32_t* peerAddress, uint16_t* peerPort) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return kInvalidSocket;
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  const int descriptor =
      accept4(socket->Descriptor(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC);
  if (descriptor < 0) Failed();
  socket->WakeRead();
  if (descriptor < 0) return kInvalidSocket;
  SendAtOnce(descriptor);
  if (peerAddress) *peerAddress = ntohl(peer.sin_addr.s_addr);
  if (peerPort) *peerPort = ntohs(peer.sin_port);
  return SocketTable::Get().Add(descriptor, AsyncSocket::Phase::kConnected);
}

uint16_t LocalPort(SocketHandle handle) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  sockaddr_in own{};
  socklen_t size = sizeof own;
  if (!socket) return 0;
  if (getsockname(socket->Descriptor(), reinterpret_cast<sockaddr*>(&own), &size) != 0) Failed();
  return ntohs(own.sin_port);
}

int ReceiveSocket(SocketHandle handle, void* buffer, int size) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return -1;
  if (size < 0) return FailedWith(kInvalidArgument), -1;
  ssize_t received;
  do {
    received = recv(socket->Descriptor(), buffer, static_cast<size_t>(size), 0);
  } while (received < 0 && errno == EINTR);
  if (received < 0) Failed();
  socket->WakeRead();
  if (received == 0 && size > 0 && socket->ResetError() != 0) return FailedWith(socket->ResetError()), -1;
  return static_cast<int>(received);
}

int SendSocket(SocketHandle handle, const void* data, int size) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return -1;
  if (size < 0) return FailedWith(kInvalidArgument), -1;
  ssize_t sent;
  do {
    sent = send(socket->Descriptor(), data, static_cast<size_t>(size), MSG_NOSIGNAL);
  } while (sent < 0 && errno == EINTR);
  if (sent >= 0) return static_cast<int>(sent);
  Failed();
  if (lastError == kWouldBlock) socket->WakeWrite();
  return -1;
}

bool SetLingerZero(SocketHandle handle) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  const linger option{1, 0};
  if (!socket) return false;
  return setsockopt(socket->Descriptor(), SOL_SOCKET, SO_LINGER, &option, sizeof option) == 0 || Failed();
}

int ReceiveBufferSize(SocketHandle socket) { return BufferSize(socket, SO_RCVBUF); }

int SendBufferSize(SocketHandle socket) { return BufferSize(socket, SO_SNDBUF); }

uint32_t ParseAddress(std::string_view text) {
  in_addr address{};
  if (text.find_first_of(std::string_view(" \t\r\n\v\f\0", 7)) != std::string_view::npos) return kNoAddress;
  return inet_aton(std::string(text).c_str(), &address) != 0 ? ntohl(address.s_addr) : kNoAddress;
}

uint32_t LookUpHost(std::string_view name) {
  constexpr int kHostNotFound = 11001;
  constexpr int kTryAgain = 11002;
  addrinfo wanted{};
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  const bool isPossible = !name.empty() && name.find('\0') == std::string_view::npos;
  const int result =
      isPossible ? getaddrinfo(std::string(name).c_str(), nullptr, &wanted, &found) : EAI_NONAME;
  if (result != 0) {
    FailedWith(result == EAI_AGAIN ? kTryAgain : kHostNotFound);
    return kNoAddress;
  }
  const uint32_t address = ntohl(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
  freeaddrinfo(found);
  return address;
}

std::string GetHostName() {
  std::array<char, 255> name{};
  if (gethostname(name.data(), name.size() - 1) != 0) Failed();
  return Utf8ToWindows(name.data());
}

}  // namespace lark
