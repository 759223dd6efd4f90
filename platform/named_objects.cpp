/*
 * Builds mutexes, events and memory blocks that processes share by name, each on a SharedFile
 * whose memory holds the whole state. Create opens the file and passes an initialiser where the
 * state needs one, then wraps the file in an object that keeps it by shared pointer. Mutexes rely
 * on the robust kind of pthread, events on a futex word, and blocks give out the bare bytes. The
 * count from LocksHeldHere belongs to the file, not to one object, and must follow each successful
 * lock and unlock.
 */
#include "platform/named_objects.h"

#include <linux/futex.h>
#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <mutex>
#include <vector>

#include "platform/shared_file.h"

namespace lark {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// Splits into whole seconds and the rest: 1.5 s becomes {1, 500000000}. Used for points in time as
// well as for spans.
timespec ToTimespec(steady_clock::duration time) {
  const int64_t nanoseconds = std::chrono::duration_cast<std::chrono::nanoseconds>(time).count();
  return {nanoseconds / 1'000'000'000, nanoseconds % 1'000'000'000};
}

// A year stands for ever: the clock can't count much further.
steady_clock::time_point EndOf(milliseconds limit) {
  return steady_clock::now() + std::min<milliseconds>(limit, std::chrono::hours(24 * 365));
}

void InitialiseMutex(void* memory) {
  pthread_mutexattr_t kind;
  pthread_mutexattr_init(&kind);
  pthread_mutexattr_setpshared(&kind, PTHREAD_PROCESS_SHARED);
  // Makes the next lock return EOWNERDEAD after an owner's death, instead of waiting for ever.
  pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
  // The owner may lock again without blocking, and then owes one Release for each lock.
  pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutex_init(static_cast<pthread_mutex_t*>(memory), &kind);
  pthread_mutexattr_destroy(&kind);
}

// The memory of a mutex that another thread of this process still owns must stay: the kernel keeps a list of
// what each thread holds.
void KeepForever(std::shared_ptr<SharedFile> file) {
  static std::mutex mutex;
  // Never deleted, so that the end of the program doesn't free the memory while threads may still
  // hold locks in it.
  static auto& kept = *new std::vector<std::shared_ptr<SharedFile>>;
  std::lock_guard lock(mutex);
  kept.push_back(std::move(file));
}

// A robust mutex in shared memory: the kernel frees it when its owner dies.
class SharedMutex final : public NamedMutex {
 public:
  SharedMutex(std::shared_ptr<SharedFile> file, bool existed) : file_(std::move(file)), existed_(existed) {}

  ~SharedMutex() override {
    // While something else still uses the same file, the locks may be needed there and stay as
    // they are.
    if (file_.use_count() > 1 || file_->LocksHeldHere() == 0) return;
    while (Release()) continue;
    // Release fails on a thread that isn't the owner. A count still above zero thus means that
    // another thread holds the mutex.
    if (file_->LocksHeldHere() > 0) KeepForever(std::move(file_));
  }

  bool Existed() const override { return existed_; }

  WaitResult Wait(milliseconds limit) override {
    const steady_clock::time_point end = EndOf(limit);
    int result;
    do {
      // An owner's death wakes one waiter. When that one is killed too, the others look by themselves.
      constexpr milliseconds kLookAgain{500};
      // The call takes a point in time, not a span. A limit of 1200 ms looks again after about 500
      // and 1000 ms and gives up at 1200. With a limit of 0, a free mutex is still taken, as the
      // lock is tried before the time is checked.
      const timespec next = ToTimespec(std::min(end, steady_clock::now() + kLookAgain).time_since_epoch());
      result = pthread_mutex_clocklock(Mutex(), CLOCK_MONOTONIC, &next);
    } while (result == ETIMEDOUT && steady_clock::now() < end);
    if (result == ETIMEDOUT) return WaitResult::kTimeOut;
    // EOWNERDEAD is a success: this thread has the mutex now, and it is counted like any other
    // lock.
    if (result != 0 && result != EOWNERDEAD) return WaitResult::kFailed;
    ++file_->LocksHeldHere();
    if (result == 0) return WaitResult::kSignalled;
    // Without this, the next unlock would make the mutex unusable for everybody.
    pthread_mutex_consistent(Mutex());
    return WaitResult::kAbandoned;
  }

  bool Release() override {
    // Fails when the calling thread isn't the owner; the count then stays as it is.
    if (pthread_mutex_unlock(Mutex()) != 0) return false;
    --file_->LocksHeldHere();
    return true;
  }

 private:
  pthread_mutex_t* Mutex() const { return static_cast<pthread_mutex_t*>(file_->Memory()); }

  std::shared_ptr<SharedFile> file_;
  const bool existed_;
};

struct EventState {
  // Must stay the first member: Futex passes the start of the memory as the address of this word.
  std::atomic<uint32_t> isSet;
  uint32_t isManual;
};
// The kernel compares the bare word, and a lock hidden inside the atomic wouldn't work between
// processes.
static_assert(std::atomic<uint32_t>::is_always_lock_free);

// One word that waiters sleep on. Nobody holds anything while waiting, so a killed waiter leaves no trace.
class SharedEvent final : public NamedEvent {
 public:
  SharedEvent(std::shared_ptr<SharedFile> file, bool existed) : file_(std::move(file)), existed_(existed) {}

  bool Existed() const override { return existed_; }

  WaitResult Wait(milliseconds limit) override {
    const steady_clock::time_point end = EndOf(limit);
    while (!Pass()) {
      // Worked out anew on each turn, since FUTEX_WAIT takes a span and may return early, for a
      // signal or for an event that another waiter took.
      const steady_clock::duration left = end - steady_clock::now();
      if (left <= steady_clock::duration::zero()) return WaitResult::kTimeOut;
      const timespec time = ToTimespec(left);
      // Sleeps only if the word is still 0, so a Set between Pass and this call isn't missed.
      Futex(FUTEX_WAIT, 0, &time);
    }
    return WaitResult::kSignalled;
  }

  bool Set() override {
    // Must come before the wake: a waiter that looked too early would find 0 and sleep again.
    State().isSet = 1;
    // All look, one passes: a single one that was woken might be killed before it looks.
    Futex(FUTEX_WAKE, INT_MAX, nullptr);
    return true;
  }

  bool Reset() override {
    State().isSet = 0;
    return true;
  }

 private:
  EventState& State() const { return *static_cast<EventState*>(file_->Memory()); }

  bool Pass() {
    // A manual event lets everybody pass until Reset.
    if (State().isManual) return State().isSet != 0;
    uint32_t set = 1;
    // Turns 1 into 0 in one step, so of several waiters that see the event set, just one passes.
    return State().isSet.compare_exchange_strong(set, 0);
  }

  void Futex(int operation, int value, const timespec* time) {
    // Without FUTEX_PRIVATE_FLAG, because the waiters may be in other processes.
    syscall(SYS_futex, file_->Memory(), operation, value, time, nullptr, 0);
  }

  std::shared_ptr<SharedFile> file_;
  const bool existed_;
};

class SharedFileBlock final : public SharedBlock {
 public:
  SharedFileBlock(std::shared_ptr<SharedFile> file, size_t size, bool existed)
      : file_(std::move(file)), size_(size), existed_(existed) {}

  bool Existed() const override { return existed_; }
  // The span doesn't own the memory, which this object keeps through `file_`.
  std::span<uint8_t> Bytes() override { return {static_cast<uint8_t*>(file_->Memory()), size_}; }

 private:
  std::shared_ptr<SharedFile> file_;
  const size_t size_;
  const bool existed_;
};

}  // namespace

std::unique_ptr<NamedMutex> NamedMutex::Create(std::string_view name, bool owned) {
  bool existed = false;
  bool isOwned = false;
  auto initialise = [&](void* memory) {
    InitialiseMutex(memory);
    // Locks as part of the initialisation, so a creator that wants the mutex has it when Open
    // returns. If this doesn't run, `isOwned` stays false and the caller has to Wait.
    isOwned = owned && pthread_mutex_lock(static_cast<pthread_mutex_t*>(memory)) == 0;
  };
  std::shared_ptr<SharedFile> file =
      SharedFile::Open("mutex", name, sizeof(pthread_mutex_t), existed, initialise);
  if (!file) return nullptr;
  // This lock didn't go through Wait, so it is counted here. Otherwise the destructor would find
  // zero and leave the mutex locked.
  if (isOwned) ++file->LocksHeldHere();
  return std::make_unique<SharedMutex>(std::move(file), existed);
}

std::unique_ptr<NamedEvent> NamedEvent::Create(std::string_view name, bool manualReset) {
  bool existed = false;
  // The kind is kept in the shared memory, where Pass reads it: what is stored there counts, not
  // this caller's argument.
  std::shared_ptr<SharedFile> file =
      SharedFile::Open("event", name, sizeof(EventState), existed,
                       [=](void* memory) { static_cast<EventState*>(memory)->isManual = manualReset; });
  return file ? std::make_unique<SharedEvent>(std::move(file), existed) : nullptr;
}

std::unique_ptr<SharedBlock> SharedBlock::Create(std::string_view name, size_t size) {
  bool existed = false;
  std::shared_ptr<SharedFile> file = SharedFile::Open("block", name, size, existed);
  return file ? std::make_unique<SharedFileBlock>(std::move(file), size, existed) : nullptr;
}

}  // namespace lark
