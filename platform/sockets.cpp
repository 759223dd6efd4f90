/*
 * Gives out numbered TCP sockets that answer with Windows error numbers, on top of the host's
 * socket calls. A call looks its handle up in one table for the whole process, runs the host's
 * call on the descriptor and, where events depend on it, tells the AsyncSocket how it went. What
 * epoll saw comes in the other way, through HandleSocketEvents. The last error is kept per thread.
 * A socket's calls may wait until SelectSocketEvents has been called on it. The socket calls don't
 * look at the start count.
 */
#include "platform/sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <map>
#include <memory>
#include <mutex>

#include "platform/async_socket.h"
#include "platform/text_tables.h"
#include "platform/window_directory.h"

namespace lark {
namespace {

constexpr int kNotASocket = 10038;
constexpr int kInvalidArgument = 10022;
constexpr int kNotStarted = 10093;

thread_local int lastError = 0;

// Keeps the error of the host's last call; answers false, so that callers can return it.
bool Failed() {
  // Reads errno, so it must come before anything else that could set it.
  lastError = SocketErrorNumber(errno);
  return false;
}

bool FailedWith(int number) {
  lastError = number;
  return false;
}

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
    // The caller gets a share of its own, so the socket outlives a CloseSocket on another thread
    // for as long as a call uses it.
    if (place != sockets_.end()) return place->second;
    FailedWith(kNotASocket);
    return nullptr;
  }

  std::shared_ptr<AsyncSocket> Take(SocketHandle handle) {
    // Find locks the same mutex, which one thread can't lock twice, so it comes before the lock
    // below. For an unknown handle it sets the error, and erase then removes nothing.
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

// Guards both numbers below. While startError isn't 0, starts fail and aren't counted, so they
// need no CleanUpSockets.
std::mutex startMutex;
int startCount = 0;
int startError = 0;

// A dialogue sends many short lines: none may wait until the peer has confirmed the one before. Of a long text
// the system takes only as much ahead that each further piece shows that data flow.
void SendAtOnce(int descriptor) {
  const int on = 1;
  setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  const int mostAhead = 128 << 10;
  setsockopt(descriptor, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &mostAhead, sizeof mostAhead);
}

}  // namespace

void HandleSocketEvents(uint32_t handle, uint32_t epollEvents) {
  // The socket may be closed already, and Find then sets kNotASocket; handling the event may
  // change the number too. Neither may show in this thread's own last error.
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
  socket->End();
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
  // Set before Select, which may post events that hold already: whoever answers them must find a
  // socket that doesn't wait.
  if (flags < 0 || fcntl(socket->Descriptor(), F_SETFL, flags | O_NONBLOCK) != 0) return Failed();
  socket->Select(receiver->queue, window, message, events);
  return true;
}

bool ConnectSocket(SocketHandle handle, uint32_t address, uint16_t port) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return false;
  const sockaddr_in peer = Address(address, port);
  const int result = connect(socket->Descriptor(), reinterpret_cast<const sockaddr*>(&peer), sizeof peer);
  // With events chosen, even an immediate success is answered with kWouldBlock, so that the caller
  // learns the result in one way, from the event.
  if (result == 0 && !socket->WantsEvents()) {
    socket->Enter(AsyncSocket::Phase::kConnected);
    return true;
  }
  if (result == 0 || errno == EINPROGRESS) {
    socket->Enter(AsyncSocket::Phase::kConnecting);
    return FailedWith(kWouldBlock);
  }
  // These tell of the peer or the network, so a socket with events reports them as a refused
  // connection, as if they had come later. Other errors, and a socket without events, fail right
  // here.
  const bool isAnswer =
      errno == ECONNREFUSED || errno == ETIMEDOUT || errno == ENETUNREACH || errno == EHOSTUNREACH;
  if (!isAnswer || !socket->WantsEvents()) return Failed();
  socket->RefuseConnection(SocketErrorNumber(errno));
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
  // The error is kept before OnAccepted can change errno. OnAccepted hears of a failed accept too,
  // as the try has used up the event either way.
  if (descriptor < 0) Failed();
  socket->OnAccepted();
  if (descriptor < 0) return kInvalidSocket;
  SendAtOnce(descriptor);
  if (peerAddress) *peerAddress = ntohl(peer.sin_addr.s_addr);
  if (peerPort) *peerPort = ntohs(peer.sin_port);
  // On Linux, O_NONBLOCK isn't inherited from the listening socket, so calls on the new one wait
  // until events are chosen for it.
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
  // The cast below would turn a negative size into a huge one. The comma makes the answer -1:
  // plain false would be 0, which means a closed peer.
  if (size < 0) return FailedWith(kInvalidArgument), -1;
  ssize_t received;
  do {
    received = recv(socket->Descriptor(), buffer, static_cast<size_t>(size), 0);
  } while (received < 0 && errno == EINTR);
  if (received < 0) Failed();
  // A short read or a failure tells that nothing more waits for now: 500 of 1000 gives true, a
  // full 1000 gives false, as more may be there.
  const int resetError = socket->OnReceived(received < size);
  // The end of the data after a reset is an error, not an orderly close. A read of size 0 answers
  // 0 at other times too, so it proves nothing.
  if (received == 0 && size > 0 && resetError != 0) return FailedWith(resetError), -1;
  return static_cast<int>(received);
}

int SendSocket(SocketHandle handle, const void* data, int size) {
  const std::shared_ptr<AsyncSocket> socket = Find(handle);
  if (!socket) return -1;
  if (size < 0) return FailedWith(kInvalidArgument), -1;
  ssize_t sent;
  do {
    // Without MSG_NOSIGNAL, a send on a broken connection would raise SIGPIPE, which ends the
    // process by default. Fewer bytes than `size` may be taken; the rest is left to the caller.
    sent = send(socket->Descriptor(), data, static_cast<size_t>(size), MSG_NOSIGNAL);
  } while (sent < 0 && errno == EINTR);
  if (sent >= 0) return static_cast<int>(sent);
  Failed();
  if (lastError == kWouldBlock) socket->OnSendWouldBlock();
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
  // inet_aton stops at white space and ignores what follows, so "10.1 x" would pass as 10.1. The
  // length 7 is given because the list ends with a zero byte, at which a plain literal would be
  // cut.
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
  // c_str() would end at a zero byte inside the name, and another host would be looked up.
  const bool isPossible = !name.empty() && name.find('\0') == std::string_view::npos;
  const int result =
      isPossible ? getaddrinfo(std::string(name).c_str(), nullptr, &wanted, &found) : EAI_NONAME;
  if (result != 0) {
    FailedWith(result == EAI_AGAIN ? kTryAgain : kHostNotFound);
    return kNoAddress;
  }
  // Success gives at least one entry, and AF_INET above makes the cast right. The address is
  // copied out before the list is freed.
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
