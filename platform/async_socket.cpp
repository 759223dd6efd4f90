/*
 * Turns what epoll reports about a socket into the event messages that a window has asked for, and
 * errno values into socket error numbers. Select says who hears what and Enter moves the phase;
 * OnReady then picks by phase which event to post. The calls made after accept, recv and a blocked
 * send wake an event again. The public methods that touch changing state take the mutex, which
 * isn't recursive, so the private ones run under it and must not call back into them.
 */
#include "platform/async_socket.h"

#include <sys/epoll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <iterator>
#include <utility>

namespace lark {
namespace {

// Must equal the table's number for ECONNRESET, because OnConnectOver compares it with a
// translated error.
constexpr int kConnectionReset = 10054;
constexpr int kUnknownError = 11003;

struct ErrorPair {
  int host;
  int number;
};

// Several host errors may share a number, as EPIPE and ECONNRESET do, so the table can't be read
// backwards.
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

}  // namespace

// ECONNREFUSED gives 10061, 0 stays 0, and an errno that isn't in the table gives 11003.
int SocketErrorNumber(int hostError) {
  if (hostError == 0) return 0;
  const auto* pair =
      std::find_if(std::begin(kErrors), std::end(kErrors),
                   [hostError](const ErrorPair& candidate) { return candidate.host == hostError; });
  return pair == std::end(kErrors) ? kUnknownError : pair->number;
}

void AsyncSocket::Select(std::shared_ptr<ThreadQueue> queue, WindowHandle window, uint32_t message,
                         uint32_t events) {
  std::lock_guard lock(mutex_);
  // Runs before queue_ is replaced, since the old queue holds the waiting events. Only reads and
  // writes are dropped; both are marked awake below so that they can be told to the new window.
  // The queue may be null only if no events are wanted.
  Forget(kSocketRead | kSocketWrite);
  queue_ = std::move(queue);
  window_ = window;
  message_ = message;
  events_ = events;
  isReadAwake_ = isWriteAwake_ = true;
  Watch();
}

bool AsyncSocket::WantsEvents() {
  std::lock_guard lock(mutex_);
  return events_ != 0;
}

void AsyncSocket::End() {
  std::lock_guard lock(mutex_);
  // Unlike Select, this drops waiting events of every kind.
  Forget(~0u);
  events_ = 0;
}

void AsyncSocket::Enter(Phase phase) {
  std::lock_guard lock(mutex_);
  // The phase comes first, because Watch passes over a fresh socket.
  phase_ = phase;
  Watch();
}

void AsyncSocket::RefuseConnection(int error) {
  std::lock_guard lock(mutex_);
  Post(kSocketConnect, error);
}

void AsyncSocket::OnAccepted() {
  std::lock_guard lock(mutex_);
  // A listening socket uses the read flag for its accept event.
  isReadAwake_ = true;
  Watch();
}

int AsyncSocket::OnReceived(bool isDrained) {
  std::lock_guard lock(mutex_);
  isReadAwake_ = true;
  // The exchange stands first so that the missed mark is cleared whatever the other two say. If
  // recv asked for 100 bytes and got 40, with nothing missed and no end seen, the host is empty
  // and the next arrival brings its own report, so no look is needed.
  const bool mayHaveMore = std::exchange(hasMissedData_, false) || hasEnded_ || !isDrained;
  if (mayHaveMore && events_ != 0 && phase_ == Phase::kConnected) LookAtData();
  return resetError_;
}

void AsyncSocket::OnSendWouldBlock() {
  std::lock_guard lock(mutex_);
  isWriteAwake_ = true;
  Watch();
}

void AsyncSocket::OnReady(uint32_t epollEvents) {
  std::lock_guard lock(mutex_);
  if (events_ == 0) return;
  if (phase_ == Phase::kConnecting) {
    OnConnectOver();
  } else if (phase_ == Phase::kListening && isReadAwake_) {
    isReadAwake_ = false;
    Post(kSocketAccept, TakeHostError());
  } else if (phase_ == Phase::kConnected) {
    OnConnectedReady(epollEvents);
  }
}

void AsyncSocket::OnConnectOver() {
  const int error = TakeHostError();
  // Only a connection that stood can be reset: it came and went before anybody looked.
  if (error == kConnectionReset) resetError_ = error;
  const bool hasStood = error == 0 || error == kConnectionReset;
  // A failed attempt goes back to fresh. After a reset the window first hears of a successful
  // connect; the kept error then becomes its close event in OnConnectedReady.
  phase_ = hasStood ? Phase::kConnected : Phase::kFresh;
  Post(kSocketConnect, hasStood ? 0 : error);
  Watch();
}

void AsyncSocket::OnConnectedReady(uint32_t epollEvents) {
  if (epollEvents & (EPOLLERR | EPOLLHUP)) {
    // Reading the host's error clears it, so a later 0 must not wipe out a reset that is already
    // known.
    if (const int error = TakeHostError(); error != 0) resetError_ = error;
    if (resetError_ != 0) return OnClosed(resetError_);
  }
  if ((epollEvents & EPOLLOUT) && isWriteAwake_) {
    isWriteAwake_ = false;
    Post(kSocketWrite, 0);
  }
  if (epollEvents & (EPOLLRDHUP | EPOLLHUP | EPOLLERR)) hasEnded_ = true;
  if (!isReadAwake_) {
    // Even a report of room to write sets this; it costs OnReceived one peek at most.
    hasMissedData_ = true;
  } else if (hasEnded_) {
    // The end may be reported while data still waits, so the close must not be told before a look.
    LookAtData();
  } else if (epollEvents & EPOLLIN) {
    TellOfData();
  }
}

// Tells waiting data from the end of the connection.
void AsyncSocket::LookAtData() {
  char byte;
  // Peeking leaves the byte for the window's own recv. A size of 0 is the orderly end of the
  // connection.
  const ssize_t size = recv(descriptor_, &byte, 1, MSG_PEEK | MSG_DONTWAIT);
  if (size == 0) return OnClosed(0);
  if (size < 0) {
    if (errno == EAGAIN || errno == EINTR) return;
    resetError_ = SocketErrorNumber(errno);
    return OnClosed(resetError_);
  }
  TellOfData();
}

void AsyncSocket::TellOfData() {
  isReadAwake_ = false;
  Post(kSocketRead, 0);
}

// While nobody wants to hear of a close, the phase stays: a later Select still tells of it.
void AsyncSocket::OnClosed(int error) {
  if (!(events_ & kSocketClose)) return;
  // OnReady and OnReceived only look at a connected socket, so the close is told once.
  phase_ = Phase::kClosedByPeer;
  Post(kSocketClose, error);
}

int AsyncSocket::TakeHostError() {
  int error = 0;
  socklen_t size = sizeof error;
  getsockopt(descriptor_, SOL_SOCKET, SO_ERROR, &error, &size);
  return SocketErrorNumber(error);
}

void AsyncSocket::Post(uint32_t event, int error) {
  if (!(events_ & event)) return;
  // The event sits in the low 16 bits and the error above it: 10061 is 0x274D, so a refused
  // connect carries 0x274D0000 plus the event bit.
  queue_->Post({window_, message_, handle_, event | static_cast<uint32_t>(error) << 16, true});
}

void AsyncSocket::Watch() {
  if (events_ != 0 && phase_ != Phase::kFresh) queue_->WatchSocket(descriptor_, handle_);
}

void AsyncSocket::Forget(uint32_t waitingEvents) {
  if (!queue_) return;
  queue_->ForgetSocket(descriptor_);
  queue_->DropSocketEvents(handle_, waitingEvents);
}

}  // namespace lark
