#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/message_queue.h"

namespace lark {

// A message whose sender waits. `answer` is called exactly once, from any thread, and never blocks.
struct SentMessage {
  Message message;
  std::function<void(uint32_t)> answer;
};

// What a sending thread waits for.
struct Answer {
  bool isThere = false;
  uint32_t value = 0;
};

// Everything that waits for one thread, behind one epoll descriptor: posted and sent messages raise an event
// descriptor, timers share a timer descriptor, sockets are watched themselves.
class ThreadQueue {
 public:
  static std::shared_ptr<ThreadQueue> OfThisThread();

  ThreadQueue();
  ~ThreadQueue();
  ThreadQueue(const ThreadQueue&) = delete;
  ThreadQueue& operator=(const ThreadQueue&) = delete;

  // From any thread. False when the queue's thread has ended.
  bool Post(const Message& message);
  bool Send(SentMessage message);
  void PutAnswer(Answer& answer, uint32_t value);
  // Forgets what waits for a window; its senders get 0.
  void DropWindow(WindowHandle window);
  // `events` as in the low word of their messages.
  void DropSocketEvents(uint32_t socket, uint32_t events);
  // Changes what is watched of a socket: epoll events, or none with 0. `isWatched` is the caller's memory of
  // whether the queue knows the descriptor.
  void WatchSocket(int descriptor, uint32_t socket, uint32_t epollEvents, bool& isWatched);

  // The rest is for the queue's own thread.
  std::optional<Message> Next(Peek peek);
  // False when the limit has passed.
  bool Wait(std::optional<std::chrono::milliseconds> limit);
  // 0 when the limit has passed; the answer may still come then.
  uint32_t AwaitAnswer(const Answer& answer, std::optional<std::chrono::milliseconds> limit);
  void PostQuit(uint32_t code);
  void SetTimer(WindowHandle window, uint32_t id, std::chrono::milliseconds period);
  bool KillTimer(WindowHandle window, uint32_t id);
  int Descriptor() const { return epoll_; }
  void SetIdleWaiter(IdleWaiter waiter) { idleWaiter_ = std::move(waiter); }
  // The thread ends: whoever waits for it gets 0.
  void Close();

 private:
  using Clock = std::chrono::steady_clock;
  struct Timer {
    WindowHandle window;
    uint32_t id;
    std::chrono::milliseconds period;
    Clock::time_point due;
  };

  void Idle(std::optional<std::chrono::milliseconds> limit);
  std::optional<SentMessage> TakeSent();
  void ServeSentMessages();
  void CollectSocketEvents();
  std::optional<Message> NextWaiting(Peek peek);
  std::optional<Message> DueTimer(Peek peek);
  // Both expect the lock.
  void UpdateWakeUp();
  void UpdateTimerDescriptor();

  int epoll_;
  int wakeUp_;
  int timerDescriptor_;
  IdleWaiter idleWaiter_;
  Clock::time_point lastIdle_;

  std::mutex mutex_;
  std::condition_variable sentOrAnswered_;
  std::deque<SentMessage> sent_;
  std::deque<Message> posted_;
  std::optional<uint32_t> quit_;
  bool quitWasSeen_ = false;
  bool isAwake_ = false;
  bool isClosed_ = false;
  std::vector<Timer> timers_;
};

}  // namespace lark
