/*
 * Turns signals into a window message. The handler adds to an eventfd counter, and a detached
 * thread waits on it and posts to the current receiver. When posting fails, the thread restores
 * SIGTERM's default action and raises it.
 */
#include "platform/session_end.h"

#include <signal.h>
#include <sys/eventfd.h>

#include <atomic>
#include <cerrno>
#include <thread>

namespace lark {
namespace {

std::atomic<WindowHandle> receiver = kNoWindow;
int arrivals = -1;

// A signal handler may not post messages: a thread does.
void OnSignal(int) {
  // The interrupted code may be about to look at errno.
  const int errorBefore = errno;
  eventfd_write(arrivals, 1);
  errno = errorBefore;
}

void ForwardSignals() {
  eventfd_t count;
  while (eventfd_read(arrivals, &count) == 0 || errno == EINTR) {
    if (PostMessage(receiver, kWmEndSession, 1, 0)) continue;
    signal(SIGTERM, SIG_DFL);
    raise(SIGTERM);
  }
}

}  // namespace

void SendSessionEndTo(WindowHandle window) {
  // With a receiver already set, a call just exchanges it.
  if (receiver.exchange(window) != kNoWindow) return;
  // Must come before the handlers, which write to it.
  arrivals = eventfd(0, EFD_CLOEXEC);
  std::thread(ForwardSignals).detach();
  for (const int number : {SIGTERM, SIGHUP, SIGINT}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // whoever started the program wants that
    action = {};
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
}

}  // namespace lark
