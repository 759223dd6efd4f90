/*
 * Passes window messages between processes over Unix sockets, as frames of one fixed size. Pass
 * runs on the sender's thread, finds or opens a connection by the receiver's path and writes to it
 * without blocking. One detached thread waits on epoll, accepts peers, sends what had to wait, and
 * hands incoming messages to the windows' queues and answers to their handlers. The link's mutex_
 * guards the maps of connections, a mutex in the connection guards its frames and handlers, and a
 * handler is called with neither held.
 */
#include "platform/process_link.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <deque>
#include <filesystem>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/window_directory.h"

namespace lark {
namespace {

enum class FrameKind : uint32_t { kPost = 1, kSend = 2, kAnswer = 3 };

// One packet. Both ends run on one machine, so the bytes go as they lie.
struct Frame {
  FrameKind kind;
  uint32_t id;  // ties an answer to what was sent
  WindowHandle window;
  uint32_t message;
  uint32_t wParam;
  uint32_t lParam;  // of an answer: its value
};

// A socket address holds little more than 100 characters; a path through the folder's descriptor always fits.
class SocketAddress {
 public:
  explicit SocketAddress(const std::filesystem::path& path)
      : folder_(open(path.parent_path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    // The kernel follows /proc/self/fd/N to the folder, so the length of the folder's own path
    // doesn't count. The descriptor must stay open as long as the address is in use, hence the
    // member folder_.
    const std::string name = "/proc/self/fd/" + std::to_string(folder_) + "/" + path.filename().string();
    address_.sun_family = AF_UNIX;
    // One byte less than the array: the address starts as zeros, so the name keeps its terminator.
    name.copy(address_.sun_path, sizeof address_.sun_path - 1);
  }

  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&address_); }
  socklen_t Size() const { return sizeof address_; }

 private:
  const OwnedDescriptor folder_;
  sockaddr_un address_{};
};

bool IsSameUser(int descriptor) {
  ucred peer{};
  socklen_t size = sizeof peer;
  return getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

// Tells a socket from those that were at its path before: the folder may be made anew while their processes
// live on.
std::string PathAndAge(const std::string& path) {
  // If nothing lies at the path, stat leaves the zeros in place and the result ends in " 0.0".
  struct stat info {};
  stat(path.c_str(), &info);
  return path + " " + std::to_string(info.st_ctim.tv_sec) + "." + std::to_string(info.st_ctim.tv_nsec);
}

// SOCK_SEQPACKET keeps the borders between packets, so a frame arrives whole and needs no length
// before it.
OwnedDescriptor NewSocket() {
  return OwnedDescriptor(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

}  // namespace

// One socket to a peer, whichever side opened it. Senders on different threads may call Write;
// reading is left to the link's thread.
class ProcessLink::Connection {
 public:
  Connection(OwnedDescriptor descriptor, int epoll) : descriptor_(std::move(descriptor)), epoll_(epoll) {
    epoll_event event{};
    event.events = EPOLLIN;
    event.data.fd = descriptor_;
    epoll_ctl(epoll_, EPOLL_CTL_ADD, descriptor_, &event);
  }

  int Descriptor() const { return descriptor_; }

  // False when the peer is gone. A peer that stands still gets the frame when it takes something again.
  bool Write(Frame frame, const AnswerHandler& answer = {}) {
    // Held until the handler is in awaited_: the answer may come in before Write returns, and
    // OnAnswer then waits for this lock instead of finding no handler.
    std::lock_guard lock(mutex_);
    // Only a frame with a handler gets a new number, from 1 up. An answer frame must keep the
    // number that the peer gave it, and a post keeps 0.
    if (answer) frame.id = ++lastId_;
    // Once a frame is waiting, later ones queue up behind it even if the socket has room again;
    // otherwise they would overtake it.
    const bool isThrough = waiting_.empty() && Transmit(frame);
    // The handler isn't stored in this case, so the caller may try the same message on another
    // connection without getting two answers.
    if (isOver_) return false;
    if (!isThrough) {
      waiting_.push_back(frame);
      WatchFor(EPOLLIN | EPOLLOUT);
    }
    if (answer) awaited_.emplace(frame.id, answer);
    return true;
  }

  // A frame leaves the queue only after it was sent. With the queue empty, EPOLLOUT must go, since
  // a socket with room would wake the thread again and again.
  void OnWritable() {
    std::lock_guard lock(mutex_);
    while (!waiting_.empty() && Transmit(waiting_.front())) waiting_.pop_front();
    if (waiting_.empty()) WatchFor(EPOLLIN);
  }

  // None when nothing is there now.
  std::optional<Frame> Read(bool& isOver) {
    Frame frame;
    const ssize_t size = recv(descriptor_, &frame, sizeof frame, 0);
    if (size == sizeof frame) return frame;
    // Size 0 is the peer's end, and a packet of another size ends the connection too. With EAGAIN
    // or EINTR it goes on: epoll reports the socket again as long as something is there.
    isOver = size >= 0 || (errno != EAGAIN && errno != EINTR);
    return std::nullopt;
  }

  void OnAnswer(uint32_t id, uint32_t value) {
    AnswerHandler answer;
    {
      std::lock_guard lock(mutex_);
      auto place = awaited_.find(id);
      if (place == awaited_.end()) return;
      // Taken out under the lock but called after it, so that the handler may itself write to this
      // connection. An unknown number is ignored.
      answer = std::move(place->second);
      awaited_.erase(place);
    }
    answer(value);
  }

  void OnOver() {
    // Others may still hold this connection and keep its descriptor open. Without the removal
    // epoll would go on reporting it, and Run would no longer find it in its map.
    epoll_ctl(epoll_, EPOLL_CTL_DEL, descriptor_, nullptr);
    std::map<uint32_t, AnswerHandler> unanswered;
    {
      std::lock_guard lock(mutex_);
      isOver_ = true;
      // After the swap Write refuses new frames, so no handler is added that nobody would call. A
      // handler is taken out either here or in OnAnswer, never in both, and a second OnOver finds
      // none.
      unanswered.swap(awaited_);
    }
    for (auto& [id, answer] : unanswered) answer(0);
  }

 private:
  bool Transmit(const Frame& frame) {
    const ssize_t size = send(descriptor_, &frame, sizeof frame, MSG_NOSIGNAL);
    // A full socket is no end: the frame just has to wait. MSG_NOSIGNAL turns a write to a dead
    // peer into an error instead of SIGPIPE.
    if (size < 0 && errno != EAGAIN && errno != ENOBUFS) isOver_ = true;
    return size == sizeof frame;
  }

  void WatchFor(uint32_t events) {
    epoll_event event{};
    event.events = events;
    // EPOLL_CTL_MOD replaces the whole entry, so the descriptor by which Run finds the connection
    // has to be given again.
    event.data.fd = descriptor_;
    epoll_ctl(epoll_, EPOLL_CTL_MOD, descriptor_, &event);
  }

  const OwnedDescriptor descriptor_;
  const int epoll_;
  std::mutex mutex_;
  bool isOver_ = false;
  uint32_t lastId_ = 0;
  std::deque<Frame> waiting_;
  std::map<uint32_t, AnswerHandler> awaited_;
};

// Never destroyed: its thread runs until the process is gone.
ProcessLink& ProcessLink::Get() {
  static ProcessLink& link = *new ProcessLink;
  return link;
}

ProcessLink::ProcessLink() : epoll_(epoll_create1(EPOLL_CLOEXEC)) {
  if (epoll_ < 0) throw std::system_error(errno, std::generic_category(), "messages between programs");
  // Signals are the business of the program's own threads.
  sigset_t all;
  sigset_t before;
  sigfillset(&all);
  // A new thread inherits the mask of the one that starts it, so signals are blocked before the
  // start and the old mask comes back after it.
  pthread_sigmask(SIG_SETMASK, &all, &before);
  std::thread([this] { Run(); }).detach();
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

void ProcessLink::Listen(const std::string& path) {
  std::lock_guard lock(mutex_);
  if (listeningAt_ == path) return;
  // Set again only at the end: when a step below throws, a later call with the same path tries
  // anew instead of returning early.
  listeningAt_.clear();
  listener_ = path.empty() ? OwnedDescriptor() : NewSocket();
  if (path.empty()) return;
  // What lies there belongs to a process that is gone: this one holds its place now.
  unlink(path.c_str());
  SocketAddress address(path);
  // Others can connect before this process accepts them, even while it stands still, until the
  // backlog is full; hence its length, which the system may cut.
  if (listener_ < 0 || bind(listener_, address.Get(), address.Size()) != 0 || listen(listener_, 4096) != 0) {
    throw std::system_error(errno, std::generic_category(), path);
  }
  epoll_event event{};
  event.events = EPOLLIN;
  event.data.fd = listener_;
  // The listener is never entered in connections_; by that Run tells it from a peer.
  epoll_ctl(epoll_, EPOLL_CTL_ADD, listener_, &event);
  listeningAt_ = path;
}

// The caller holds mutex_. The constructor already registers with epoll, and the lock keeps Run
// from looking the descriptor up before it is in the map.
std::shared_ptr<ProcessLink::Connection> ProcessLink::Add(OwnedDescriptor descriptor) {
  const int number = descriptor;
  return connections_[number] = std::make_shared<Connection>(std::move(descriptor), epoll_);
}

std::shared_ptr<ProcessLink::Connection> ProcessLink::ConnectionTo(const std::string& path) {
  // The key changes with the socket's age: "/r/a 100.7" becomes "/r/a 250.0" when another process
  // binds there later, so the old connection isn't taken for the new process.
  const std::string socket = PathAndAge(path);
  std::lock_guard lock(mutex_);
  auto place = connectedTo_.find(socket);
  if (place != connectedTo_.end()) return place->second;
  OwnedDescriptor descriptor = NewSocket();
  const SocketAddress address(path);
  if (connect(descriptor, address.Get(), address.Size()) != 0 || !IsSameUser(descriptor)) return nullptr;
  return connectedTo_[socket] = Add(std::move(descriptor));
}

bool ProcessLink::Pass(const std::string& path, const Message& message, const AnswerHandler& answer) {
  const Frame frame{answer ? FrameKind::kSend : FrameKind::kPost,
                    0,
                    message.window,
                    message.message,
                    message.wParam,
                    message.lParam};
  // The process that had the place may have made room for another: then the second connection reaches it.
  for (int attempt = 0; attempt < 2; ++attempt) {
    const std::shared_ptr<Connection> connection = ConnectionTo(path);
    if (!connection) return false;
    if (connection->Write(frame, answer)) return true;
    // Forgets the dead connection, so that the next attempt opens a new one. Handlers of earlier
    // sends get their 0 here, on the thread of this caller.
    Drop(connection);
  }
  return false;
}

void ProcessLink::Run() {
  std::array<epoll_event, 16> events;
  while (true) {
    const int count = epoll_wait(epoll_, events.data(), static_cast<int>(events.size()), -1);
    for (int i = 0; i < count; ++i) {
      // The copy keeps the connection alive while it is served, even if a sender drops it
      // meanwhile.
      std::shared_ptr<Connection> connection;
      {
        std::lock_guard lock(mutex_);
        auto place = connections_.find(events[i].data.fd);
        if (place != connections_.end()) connection = place->second;
      }
      if (connection) {
        Serve(connection, events[i].events);
      } else {
        // It may also be a connection dropped since epoll_wait returned. That does no harm, as
        // accept4 doesn't block on this listener.
        AcceptAll();
      }
    }
  }
}

void ProcessLink::AcceptAll() {
  std::unique_lock lock(mutex_);
  while (true) {
    OwnedDescriptor descriptor(accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (descriptor < 0) {
      // Read before anything else can change errno. The pause comes after the unlock, so senders
      // aren't held up by it; without it epoll would report the waiting caller again at once.
      const bool hasNoneLeft = errno == EMFILE || errno == ENFILE;
      lock.unlock();
      // Without a free descriptor, callers wait until this program has closed something.
      if (hasNoneLeft) std::this_thread::sleep_for(std::chrono::milliseconds(100));
      return;
    }
    if (IsSameUser(descriptor)) Add(std::move(descriptor));
  }
}

void ProcessLink::Serve(const std::shared_ptr<Connection>& connection, uint32_t epollEvents) {
  if (epollEvents & EPOLLOUT) connection->OnWritable();
  bool isOver = false;
  while (std::optional<Frame> frame = connection->Read(isOver)) {
    if (frame->kind == FrameKind::kAnswer) {
      connection->OnAnswer(frame->id, frame->lParam);
      continue;
    }
    const Message message{frame->window, frame->message, frame->wParam, frame->lParam};
    const std::optional<WindowTable::Window> window = WindowTable::Get().Find(message.window);
    if (frame->kind == FrameKind::kPost) {
      // A post to a window that is gone just vanishes; its sender learns nothing of it.
      if (window) window->queue->Post(message);
      continue;
    }
    // May be called much later and on another thread, so it holds the connection itself and a copy
    // of the number.
    auto answer = [connection, id = frame->id](uint32_t value) {
      connection->Write({FrameKind::kAnswer, id, kNoWindow, 0, 0, value});
    };
    if (!window || !window->queue->Send({message, answer})) answer(0);
  }
  // Comes after the reading: answers that the peer gave before its end still reach their handlers,
  // and only the rest get 0.
  if (isOver) Drop(connection);
}

// May run twice for one connection, from a sender and from the link's thread; the second time
// nothing is left to do. OnOver waits until mutex_ is free, since a handler may call Pass, which
// locks it.
void ProcessLink::Drop(const std::shared_ptr<Connection>& connection) {
  {
    std::lock_guard lock(mutex_);
    auto place = connections_.find(connection->Descriptor());
    if (place != connections_.end() && place->second == connection) connections_.erase(place);
    std::erase_if(connectedTo_, [&](const auto& entry) { return entry.second == connection; });
  }
  connection->OnOver();
}

}  // namespace lark
