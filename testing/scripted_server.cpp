/*
 * Plays a scripted dialogue as a server on loopback. Run accepts one connection after another on
 * the server's thread and hands each to the dialogue as a ServerTalk, which keeps received bytes
 * in waiting_ until an operation takes them. A dialogue ends by returning or by a DialogueOver
 * that Run catches. Waits on that thread go through WaitFor, which also watches the stop_ event,
 * so the destructor can cut them short. The texts that the test's thread reads are guarded by
 * mutex_, and the counters are atomic.
 */
#include "testing/scripted_server.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <stdexcept>

namespace lark {
namespace {

constexpr std::chrono::seconds kPatience{30};
constexpr std::chrono::milliseconds kBetweenPieces{2};

// Thrown through a dialogue to end it.
struct DialogueOver {};

// Lingering for zero seconds makes close drop unsent data and send a reset instead of the usual
// end.
void ResetAtClose(int socket) {
  const linger option{1, 0};
  setsockopt(socket, SOL_SOCKET, SO_LINGER, &option, sizeof option);
}

}  // namespace

void ServerTalk::ReceiveMore() {
  std::array<char, 65536> buffer;
  // WaitFor also fails when the server is stopping, and that is no trouble to report.
  if (!server_.WaitFor(socket_, POLLIN, kPatience)) {
    if (!server_.IsStopping()) server_.Complain("the client said nothing more");
    throw DialogueOver();
  }
  const ssize_t size = recv(socket_, buffer.data(), buffer.size(), 0);
  if (size <= 0) throw DialogueOver();
  waiting_.append(buffer.data(), static_cast<size_t>(size));
}

// Bytes count as heard when they are taken, not when they arrive.
std::string ServerTalk::Take(size_t count) {
  std::string taken = waiting_.substr(0, count);
  waiting_.erase(0, count);
  server_.Hear(taken);
  return taken;
}

std::string ServerTalk::Until(std::string_view end) {
  size_t searched = 0;
  size_t found;
  while ((found = waiting_.find(end, searched)) == std::string::npos) {
    // The end may be split between two receives, so the last bytes are searched again: for the
    // five bytes of "\r\n.\r\n" and ten waiting ones, the search goes on at 6.
    searched = waiting_.size() - std::min(waiting_.size(), end.size() - 1);
    ReceiveMore();
  }
  return Take(found + end.size());
}

std::string ServerTalk::Line() {
  std::string line = Until("\n");
  line.pop_back();
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

void ServerTalk::Expect(std::string_view beginning) {
  const std::string line = Line();
  if (line.starts_with(beginning)) return;
  server_.Complain("expected \"" + std::string(beginning) + "\", got \"" + line + "\"");
  throw DialogueOver();
}

std::string ServerTalk::Bytes(size_t count) {
  while (waiting_.size() < count) ReceiveMore();
  return Take(count);
}

void ServerTalk::Say(std::string_view bytes) {
  while (!bytes.empty()) {
    // Without MSG_NOSIGNAL a client that is gone would kill the test's process by SIGPIPE.
    // MSG_DONTWAIT moves the waiting for a full buffer into WaitFor, where stopping can end it.
    const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (sent > 0) {
      bytes.remove_prefix(static_cast<size_t>(sent));
    } else if (errno != EAGAIN || !server_.WaitFor(socket_, POLLOUT, kPatience)) {
      throw DialogueOver();
    }
  }
}

void ServerTalk::SayInPieces(std::string_view bytes, size_t size) {
  // Ten bytes in pieces of 4 go out as 4, 4 and 2. The size must be above 0, or the loop would
  // make no progress.
  for (; !bytes.empty(); bytes.remove_prefix(std::min(size, bytes.size()))) {
    Say(bytes.substr(0, size));
    Pause(kBetweenPieces);
  }
}

void ServerTalk::Answer(std::string_view beginning, std::string_view reply) {
  Expect(beginning);
  Say(reply);
}

void ServerTalk::Pause(std::chrono::milliseconds time) {
  constexpr int kNoSocket = -1;
  // poll skips a negative descriptor, so this waits for the time to pass or the server to stop.
  server_.WaitFor(kNoSocket, 0, time);
  if (server_.IsStopping()) throw DialogueOver();
}

void ServerTalk::StaySilent() {
  while (true) {
    // Taking before receiving gets the last words into Heard: a final "QUIT" is taken on the pass
    // whose ReceiveMore then meets the close and throws.
    Take(waiting_.size());
    ReceiveMore();
  }
}

void ServerTalk::Close() { throw DialogueOver(); }

void ServerTalk::Reset() {
  // Only sets the option; the reset goes out when Run closes the socket.
  ResetAtClose(socket_);
  throw DialogueOver();
}

ScriptedServer::ScriptedServer(Dialogue dialogue) : dialogue_(std::move(dialogue)) {
  listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  stop_ = eventfd(0, EFD_CLOEXEC);
  sockaddr_in own{};
  own.sin_family = AF_INET;
  own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof own;
  auto* address = reinterpret_cast<sockaddr*>(&own);
  // Port 0 lets the system choose a free one, which getsockname writes back. The socket listens
  // before the constructor returns, so clients can connect at once.
  if (stop_ < 0 || bind(listener_, address, size) != 0 || listen(listener_, 16) != 0 ||
      getsockname(listener_, address, &size) != 0) {
    throw std::runtime_error("no server can be made on loopback");
  }
  port_ = ntohs(own.sin_port);
  thread_ = std::thread([this] { Run(); });
}

ScriptedServer::~ScriptedServer() {
  // The event is never read back, so it stays set and every later poll sees it. The descriptors
  // close after the join because the thread still polls them.
  eventfd_write(stop_, 1);
  thread_.join();
  close(listener_);
  close(stop_);
}

void ScriptedServer::Run() {
  while (WaitFor(listener_, POLLIN, std::chrono::milliseconds(-1))) {
    const int connection = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) continue;
    ++connections_;
    const int atOnce = 1;
    // Otherwise small pieces might be held back and sent together, which would undo SayInPieces.
    setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
    ServerTalk talk(*this, connection);
    try {
      dialogue_(talk);
    } catch (const DialogueOver&) {
      // The usual way out; what went wrong is in the trouble text.
    }
    close(connection);
    // Counted after the close, so whoever waits for the end finds the dialogue's texts complete.
    ++ended_;
  }
}

bool ScriptedServer::WaitFor(int socket, short events, std::chrono::milliseconds limit) const {
  std::array<pollfd, 2> sources{{{socket, events, 0}, {stop_, POLLIN, 0}}};
  while (poll(sources.data(), sources.size(), static_cast<int>(limit.count())) < 0) continue;
  // Stopping wins even when the socket is ready. An error or hang-up also counts as ready, and the
  // following recv or send then reports it.
  return sources[0].revents != 0 && sources[1].revents == 0;
}

bool ScriptedServer::IsStopping() const {
  pollfd stop{stop_, POLLIN, 0};
  return poll(&stop, 1, 0) > 0;
}

void ScriptedServer::Hear(std::string_view bytes) {
  std::lock_guard lock(mutex_);
  heard_ += bytes;
}

void ScriptedServer::Complain(const std::string& trouble) {
  std::lock_guard lock(mutex_);
  trouble_ += trouble + "\n";
  // Printed at once too, so it shows even if the test never asks for Trouble.
  std::fprintf(stderr, "scripted server: %s\n", trouble.c_str());
}

std::string ScriptedServer::Heard() const {
  std::lock_guard lock(mutex_);
  return heard_;
}

std::string ScriptedServer::Trouble() const {
  std::lock_guard lock(mutex_);
  return trouble_;
}

bool ScriptedServer::WaitForEnd(int dialogues) const {
  const auto end = std::chrono::steady_clock::now() + kPatience;
  // The number counts from the server's start, not from this call.
  while (ended_ < dialogues && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return ended_ >= dialogues;
}

}  // namespace lark
