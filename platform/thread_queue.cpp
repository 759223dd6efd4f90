#include "platform/thread_queue.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <span>
#include <system_error>
#include <utility>

#include "platform/async_socket.h"
#include "platform/window_directory.h"

namespace lark {
namespace {

// What epoll answers for the queue's own descriptors; sockets answer their handles, which are above.
constexpr uint64_t kWakeUp = 0;
constexpr uint64_t kTimers = 1;

// However many messages wait, sockets and the outer event loop get their turn this often.
constexpr std::chrono::milliseconds kLongestWithoutLook{10};

int Checked(int descriptor, const char* what) {
  if (descriptor < 0) throw std::system_error(errno, std::generic_category(), what);
  return descriptor;
}

void Watch(int epoll, int descriptor, uint64_t what) {
  epoll_event event{};
  event.events = EPOLLIN;
  event.data.u64 = what;
  Checked(epoll_ctl(epoll, EPOLL_CTL_ADD, descriptor, &event), "message queue");
}

// How many events there are. A signal doesn't end the wait, nor does a process that was stopped and goes on.
int AwaitEvents(int epoll, std::span<epoll_event> events, std::optional<std::chrono::milliseconds> limit) {
  const auto start = std::chrono::steady_clock::now();
  int timeout = limit ? static_cast<int>(std::clamp<int64_t>(limit->count(), 0, INT32_MAX)) : -1;
  while (true) {
    const int count = epoll_wait(epoll, events.data(), static_cast<int>(events.size()), timeout);
    if (count >= 0 || errno != EINTR) return count;
    const auto waited =
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start);
    if (limit) timeout = static_cast<int>(std::clamp<int64_t>((*limit - waited).count(), 0, INT32_MAX));
  }
}

}  // namespace

std::shared_ptr<ThreadQueue> ThreadQueue::OfThisThread() {
  struct Closer {
    std::shared_ptr<ThreadQueue>* queue;
    ~Closer() {
      (*queue)->Close();
      delete std::exchange(queue, nullptr);
    }
  };
  // The main thread's queue lives until the process is gone: objects that die last may still use it.
  thread_local std::shared_ptr<ThreadQueue>* queue = nullptr;
  if (!queue) {
    queue = new std::shared_ptr<ThreadQueue>(std::make_shared<ThreadQueue>());
    if (gettid() != getpid()) thread_local Closer closer{queue};
  }
  return *queue;
}

ThreadQueue::ThreadQueue()
    : epoll_(Checked(epoll_create1(EPOLL_CLOEXEC), "message queue")),
      wakeUp_(Checked(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK), "message queue")),
      timerDescriptor_(
          Checked(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK), "message queue")) {
  Watch(epoll_, wakeUp_, kWakeUp);
  Watch(epoll_, timerDescriptor_, kTimers);
}

bool ThreadQueue::Post(const Message& message) {
  std::lock_guard lock(mutex_);
  if (isClosed_) return false;
  posted_.push_back(message);
  UpdateWakeUp();
  return true;
}

bool ThreadQueue::Send(SentMessage message) {
  std::lock_guard lock(mutex_);
  if (isClosed_) return false;
  sent_.push_back(std::move(message));
  UpdateWakeUp();
  sentOrAnswered_.notify_all();
  return true;
}

void ThreadQueue::PutAnswer(Answer& answer, uint32_t value) {
  std::lock_guard lock(mutex_);
  answer = {true, value};
  sentOrAnswered_.notify_all();
}

void ThreadQueue::DropWindow(WindowHandle window) {
  std::deque<SentMessage> unanswered;
  {
    std::lock_guard lock(mutex_);
    std::erase_if(posted_, [window](const Message& message) { return message.window == window; });
    std::erase_if(timers_, [window](const Timer& timer) { return timer.window == window; });
    auto isOthers = [window](const SentMessage& sent) { return sent.message.window != window; };
    auto first = std::stable_partition(sent_.begin(), sent_.end(), isOthers);
    unanswered.assign(std::make_move_iterator(first), std::make_move_iterator(sent_.end()));
    sent_.erase(first, sent_.end());
    UpdateWakeUp();
    UpdateTimerDescriptor();
  }
  for (SentMessage& sent : unanswered) sent.answer(0);
}

void ThreadQueue::DropSocketEvents(uint32_t socket, uint32_t events) {
  std::lock_guard lock(mutex_);
  std::erase_if(posted_, [=](const Message& message) {
    return message.isSocketEvent && message.wParam == socket && (message.lParam & events) != 0;
  });
  UpdateWakeUp();
}

void ThreadQueue::WatchSocket(int descriptor, uint32_t socket) {
  epoll_event event{};
  event.events = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET;
  event.data.u64 = socket;
  if (epoll_ctl(epoll_, EPOLL_CTL_MOD, descriptor, &event) != 0) {
    epoll_ctl(epoll_, EPOLL_CTL_ADD, descriptor, &event);
  }
}

void ThreadQueue::ForgetSocket(int descriptor) { epoll_ctl(epoll_, EPOLL_CTL_DEL, descriptor, nullptr); }

int ThreadQueue::Descriptor() {
  std::lock_guard lock(mutex_);
  isWatched_ = true;
  quitWasSeen_ = false;
  UpdateWakeUp();
  return epoll_;
}

std::optional<Message> ThreadQueue::Next(Peek peek) {
  if (Clock::now() - lastLook_ > kLongestWithoutLook) LookAround(std::chrono::milliseconds(0));
  if (std::optional<Message> message = NextWaiting(peek)) return message;
  LookAround(std::chrono::milliseconds(0));
  return NextWaiting(peek);
}

std::optional<Message> ThreadQueue::NextWaiting(Peek peek) {
  ServeSentMessages();
  std::lock_guard lock(mutex_);
  if (!posted_.empty()) {
    Message message = posted_.front();
    if (peek == Peek::kRemove) posted_.pop_front();
    UpdateWakeUp();
    return message;
  }
  if (quit_) {
    Message message{.message = kWmQuit, .wParam = *quit_};
    quitWasSeen_ = true;
    if (peek == Peek::kRemove) quit_.reset();
    UpdateWakeUp();
    UpdateTimerDescriptor();
    return message;
  }
  return DueTimer(peek);
}

void ThreadQueue::LookAround(std::optional<std::chrono::milliseconds> limit) {
  if (idleWaiter_) {
    idleWaiter_(limit);
    limit = std::chrono::milliseconds(0);
  }
  std::array<epoll_event, 64> events;
  const int count = AwaitEvents(epoll_, events, limit);
  if (isAsleep_) {
    std::lock_guard lock(mutex_);
    isAsleep_ = false;
    UpdateWakeUp();
  }
  for (int i = 0; i < count; ++i) {
    if (events[i].data.u64 > kTimers) {
      HandleSocketEvents(static_cast<uint32_t>(events[i].data.u64), events[i].events);
    }
  }
  lastLook_ = Clock::now();
}

std::optional<Message> ThreadQueue::DueTimer(Peek peek) {
  auto next = std::min_element(timers_.begin(), timers_.end(),
                               [](const Timer& a, const Timer& b) { return a.due < b.due; });
  const Clock::time_point now = Clock::now();
  if (next == timers_.end() || next->due > now) return std::nullopt;
  Message message{.window = next->window, .message = kWmTimer, .wParam = next->id};
  if (peek == Peek::kRemove) {
    next->due += next->period;
    if (next->due <= now) next->due = now + next->period;
    UpdateTimerDescriptor();
  }
  return message;
}

std::optional<SentMessage> ThreadQueue::TakeSent() {
  std::lock_guard lock(mutex_);
  if (sent_.empty()) return std::nullopt;
  SentMessage sent = std::move(sent_.front());
  sent_.pop_front();
  UpdateWakeUp();
  return sent;
}

void ThreadQueue::ServeSentMessages() {
  // The sender gets its answer on every way out of the procedure, also by an exception.
  struct Answering {
    const SentMessage& sent;
    uint32_t value = 0;
    ~Answering() { sent.answer(value); }
  };
  while (std::optional<SentMessage> sent = TakeSent()) {
    Answering answering{*sent};
    answering.value = CallWindow(sent->message);
  }
}

bool ThreadQueue::Wait(std::optional<std::chrono::milliseconds> limit) {
  const Clock::time_point start = Clock::now();
  std::unique_lock lock(mutex_);
  if (HasNews()) return true;
  isAsleep_ = true;
  lock.unlock();
  LookAround(limit);
  return !limit || Clock::now() - start < *limit;
}

uint32_t ThreadQueue::AwaitAnswer(const Answer& answer, std::optional<std::chrono::milliseconds> limit) {
  const Clock::time_point end = limit ? Clock::now() + *limit : Clock::time_point::max();
  std::unique_lock lock(mutex_);
  while (!answer.isThere) {
    if (Clock::now() >= end) return 0;
    if (sent_.empty()) {
      sentOrAnswered_.wait_until(lock, end);
      continue;
    }
    lock.unlock();
    ServeSentMessages();
    lock.lock();
  }
  return answer.value;
}

void ThreadQueue::PostQuit(uint32_t code) {
  std::lock_guard lock(mutex_);
  quit_ = code;
  quitWasSeen_ = false;
  UpdateWakeUp();
  UpdateTimerDescriptor();
}

void ThreadQueue::SetTimer(WindowHandle window, uint32_t id, std::chrono::milliseconds period) {
  std::lock_guard lock(mutex_);
  std::erase_if(timers_, [=](const Timer& timer) { return timer.window == window && timer.id == id; });
  timers_.push_back({window, id, period, Clock::now() + period});
  UpdateTimerDescriptor();
}

bool ThreadQueue::KillTimer(WindowHandle window, uint32_t id) {
  std::lock_guard lock(mutex_);
  const size_t killed =
      std::erase_if(timers_, [=](const Timer& timer) { return timer.window == window && timer.id == id; });
  UpdateTimerDescriptor();
  return killed != 0;
}

void ThreadQueue::Close() {
  for (WindowHandle window : WindowTable::Get().WindowsOf(*this)) WindowTable::Get().Remove(window);
  std::deque<SentMessage> unanswered;
  {
    std::lock_guard lock(mutex_);
    isClosed_ = true;
    unanswered.swap(sent_);
  }
  for (SentMessage& sent : unanswered) sent.answer(0);
}

void ThreadQueue::UpdateWakeUp() {
  const bool shouldWake = (isWatched_ || isAsleep_) && HasNews();
  if (shouldWake == isAwake_) return;
  if (shouldWake) {
    eventfd_write(wakeUp_, 1);
  } else {
    eventfd_t ignored;
    eventfd_read(wakeUp_, &ignored);
  }
  isAwake_ = shouldWake;
}

// Expires with the first timer, and stays readable until its message is taken. Zero switches it off.
void ThreadQueue::UpdateTimerDescriptor() {
  itimerspec when{};
  if (!timers_.empty() && !quit_) {
    auto next = std::min_element(timers_.begin(), timers_.end(),
                                 [](const Timer& a, const Timer& b) { return a.due < b.due; });
    const int64_t nanoseconds =
        std::chrono::duration_cast<std::chrono::nanoseconds>(next->due.time_since_epoch()).count();
    when.it_value.tv_sec = nanoseconds / 1'000'000'000;
    when.it_value.tv_nsec = nanoseconds % 1'000'000'000;
  }
  timerfd_settime(timerDescriptor_, TFD_TIMER_ABSTIME, &when, nullptr);
}

}  // namespace lark
