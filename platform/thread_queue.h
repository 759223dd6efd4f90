#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/message_queue.h"
#include "platform/owned_descriptor.h"

namespace lark {

// Takes the answer to a sent message. Called exactly once, from any thread, and never blocks.
using AnswerHandler = std::function<void(uint32_t value)>;

// A message whose sender waits.
struct SentMessage {
  Message message;
  AnswerHandler answer;
};

// What a sending thread waits for.
struct Answer {
  bool isThere = false;
  uint32_t value = 0;
};

// Everything that waits for one thread, behind one epoll descriptor: posted and sent messages raise an event
// descriptor, timers share a timer descriptor, sockets are watched themselves. While nobody sleeps on the
// descriptor, messages go without it: most are posted by the thread to itself.
class ThreadQueue {
 public:
  static std::shared_ptr<ThreadQueue> OfThisThread();

  ThreadQueue();

  // From any thread. False when the queue's thread has ended.
  bool Post(const Message& message);
  bool Send(SentMessage message);
  void PutAnswer(Answer& answer, uint32_t value);
  // Forgets what waits for a window; its senders get 0.
  void DropWindow(WindowHandle window);
  // `events` as in the low word of their messages.
  void DropSocketEvents(uint32_t socket, uint32_t events);
  // HandleSocketEvents hears of what holds now, and once of each change from here on.
  void WatchSocket(int descriptor, uint32_t socket);
  void ForgetSocket(int descriptor);

  // The rest is for the queue's own thread.
  std::optional<Message> Next(Peek peek);
  // False when the limit has passed.
  bool Wait(std::optional<std::chrono::milliseconds> limit);
  // 0 when the limit has passed; the answer may still come then.
  uint32_t AwaitAnswer(const Answer& answer, std::optional<std::chrono::milliseconds> limit);
  void PostQuit(uint32_t code);
  void SetTimer(WindowHandle window, uint32_t id, std::chrono::milliseconds period);
  bool KillTimer(WindowHandle window, uint32_t id);
  // Readable, from now on, whenever something is to be served, be it a quit that was seen before.
  int Descriptor();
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

  // Sees to the sockets and the outer event loop, and sleeps there until something comes.
  void LookAround(std::optional<std::chrono::milliseconds> limit);
  std::optional<SentMessage> TakeSent();
  void ServeSentMessages();
  std::optional<Message> NextWaiting(Peek peek);
  // All of these expect the lock.
  std::optional<Message> DueTimer(Peek peek);
  bool HasNews() const { return !sent_.empty() || !posted_.empty() || (quit_ && !quitWasSeen_); }
  void UpdateWakeUp();
  void UpdateTimerDescriptor();

  const OwnedDescriptor epoll_;
  const OwnedDescriptor wakeUp_;
  const OwnedDescriptor timerDescriptor_;
  IdleWaiter idleWaiter_;
  Clock::time_point lastLook_;

  std::mutex mutex_;
  std::condition_variable sentOrAnswered_;
  std::deque<SentMessage> sent_;
  std::deque<Message> posted_;
  std::optional<uint32_t> quit_;
  bool quitWasSeen_ = false;
  bool isWatched_ = false;  // an outer event loop may sleep on the descriptor
  bool isAsleep_ = false;   // the thread itself does
  bool isAwake_ = false;
  bool isClosed_ = false;
  std::vector<Timer> timers_;
};

}  // namespace lark
