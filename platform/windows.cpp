/*
 * Lets a thread create windows, pass messages to them and read how they stand, whichever process
 * they live in. Creating a window ties it to the calling thread's queue, and the functions for its
 * timers and its end refuse other threads. Sending waits on the caller's own queue for an answer.
 * Title and show state are read from the shared directory, without a message. Signals that end the
 * session go through an eventfd to a helper thread, which posts to one chosen window.
 */
#include "platform/windows.h"

#include <signal.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <thread>

#include "platform/process_link.h"
#include "platform/thread_queue.h"
#include "platform/window_directory.h"

// How a message finds its way: WindowTable knows the windows of this process and the ThreadQueue that each of
// them is served from. For the others, WindowDirectory tells where their process listens, and ProcessLink
// carries the message there, into the queue of the window's thread.

namespace lark {
namespace {

WindowHandle Create(std::string_view className, std::string_view title,
                    std::shared_ptr<const WindowProcedure> procedure) {
  // The process takes its place and listens before the window is added, because others can find
  // and address it from that moment.
  ProcessLink::Get().Listen(WindowDirectory::Get().TakePlace());
  return WindowTable::Get().Add(className, title, {ThreadQueue::OfThisThread(), std::move(procedure)});
}

bool IsOfThisThread(const std::optional<WindowTable::Window>& window) {
  return window && window->queue == ThreadQueue::OfThisThread();
}

// Hands a message to the thread of its window, wherever that runs. With `answer` it is sent, else posted.
bool Pass(const Message& message, const AnswerHandler& answer = {}) {
  if (const std::optional<WindowTable::Window> window = WindowTable::Get().Find(message.window)) {
    return answer ? window->queue->Send({message, answer}) : window->queue->Post(message);
  }
  const std::string socket = WindowDirectory::Get().SocketOf(message.window);
  return !socket.empty() && ProcessLink::Get().Pass(socket, message, answer);
}

Show ShowOf(WindowHandle window) {
  const std::optional<WindowRecord> record = WindowDirectory::Get().Read(window);
  return record ? record->show : Show::kHide;
}

std::atomic<WindowHandle> sessionEndReceiver = kNoWindow;
int sessionEndSignals = -1;

// A signal handler may not post messages: a thread does.
void OnSessionEndSignal(int) {
  // The handler can interrupt code that is about to look at errno, and a failing write would
  // change it.
  const int errorBefore = errno;
  eventfd_write(sessionEndSignals, 1);
  errno = errorBefore;
}

void ForwardSessionEnds() {
  eventfd_t count;
  // A read takes the whole count and sets it to zero, so three signals before it make one message,
  // not three.
  while (eventfd_read(sessionEndSignals, &count) == 0 || errno == EINTR) {
    if (PostMessage(sessionEndReceiver, kWmEndSession, 1, 0)) continue;
    // The window can't be reached. With the default action back, raise ends the whole process, by
    // SIGTERM also when it was Ctrl+C that came.
    signal(SIGTERM, SIG_DFL);
    raise(SIGTERM);
  }
}

}  // namespace

bool RegisterClass(std::string_view className, WindowProcedure procedure) {
  return WindowTable::Get().AddClass(className, std::move(procedure));
}

void UnregisterClass(std::string_view className) { WindowTable::Get().RemoveClass(className); }

WindowHandle CreateWindow(std::string_view className, std::string_view title) {
  std::shared_ptr<const WindowProcedure> procedure = WindowTable::Get().ClassProcedure(className);
  return procedure ? Create(className, title, std::move(procedure)) : kNoWindow;
}

WindowHandle CreateMessageWindow(std::string_view className, std::string_view title,
                                 WindowProcedure procedure) {
  return Create(className, title, std::make_shared<const WindowProcedure>(std::move(procedure)));
}

bool DestroyWindow(WindowHandle handle) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  if (!IsOfThisThread(window)) return false;
  // The window leaves the table first, so that later lookups fail; then its waiting messages are
  // dropped, and kWmDestroy comes last. The copy taken above keeps queue and procedure alive for
  // that. Calling DestroyWindow again from there gives false.
  WindowTable::Get().Remove(handle);
  window->queue->DropWindow(handle);
  (*window->procedure)(handle, kWmDestroy, 0, 0);
  return true;
}

bool IsWindow(WindowHandle window) {
  return WindowTable::Get().Find(window) || WindowDirectory::Get().Read(window);
}

uint32_t DefWindowProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t) {
  switch (message) {
    case kWmShowWindow:
      PublishShow(window, static_cast<Show>(wParam));
      return 0;
    case kWmClose:
      DestroyWindow(window);
      return 0;
    // 1 is consent; a procedure that answers 0 to kWmQueryOpen keeps the window from being
    // restored below.
    case kWmQueryEndSession:
    case kWmQueryOpen:
      return 1;
    case kWmSysCommand:
      if (wParam == kScClose) SendMessage(window, kWmClose, 0, 0);
      if (wParam == kScMinimize) ShowWindow(window, Show::kMinimize);
      if (wParam == kScRestore && SendMessage(window, kWmQueryOpen, 0, 0)) ShowWindow(window, Show::kRestore);
      return 0;
    default:
      return 0;
  }
}

WindowHandle FindWindow(std::string_view className, std::string_view title) {
  for (const WindowRecord& record : WindowDirectory::Get().ReadAll()) {
    // The first match in the directory's order wins. A title longer than 371 characters matches
    // nothing, since records keep no more.
    const bool matches = (className.empty() || className == record.className.data()) &&
                         (title.empty() || title == record.title.data());
    if (matches) return record.window;
  }
  return kNoWindow;
}

std::vector<WindowHandle> EnumWindows() {
  std::vector<WindowHandle> windows;
  for (const WindowRecord& record : WindowDirectory::Get().ReadAll()) windows.push_back(record.window);
  return windows;
}

std::string GetWindowText(WindowHandle window) {
  const std::optional<WindowRecord> record = WindowDirectory::Get().Read(window);
  return record ? record->title.data() : "";
}

bool SetWindowText(WindowHandle window, std::string_view title) {
  return WindowDirectory::Get().SetTitle(window, title);
}

bool PostMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
  return Pass({window, message, wParam, lParam});
}

uint32_t SendMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam,
                     std::optional<std::chrono::milliseconds> limit) {
  const Message sent{window, message, wParam, lParam};
  // Waiting here would block the very thread that has to answer. The limit plays no part in a
  // direct call.
  if (IsOfThisThread(WindowTable::Get().Find(window))) return CallWindow(sent);

  const std::shared_ptr<ThreadQueue> queue = ThreadQueue::OfThisThread();
  const auto answer = std::make_shared<Answer>();
  // The handler shares queue and answer: a value that comes after the limit still has a place to
  // go, though this call has returned.
  const auto onAnswer = [queue, answer](uint32_t value) { queue->PutAnswer(*answer, value); };
  return Pass(sent, onAnswer) ? queue->AwaitAnswer(*answer, limit) : 0;
}

uint32_t SetTimer(WindowHandle handle, uint32_t id, uint32_t milliseconds) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  // An id of 0 is refused because 0 is the answer for failure.
  if (!IsOfThisThread(window) || id == 0) return 0;
  constexpr uint32_t kShortest = 10;
  // 0 or 3 milliseconds become 10, 250 stay 250.
  window->queue->SetTimer(handle, id, std::chrono::milliseconds(std::max(milliseconds, kShortest)));
  return id;
}

bool KillTimer(WindowHandle handle, uint32_t id) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  return IsOfThisThread(window) && window->queue->KillTimer(handle, id);
}

bool ShowWindow(WindowHandle window, Show show) {
  const uint32_t value = static_cast<uint32_t>(show);
  // Another thread's window is only asked: true then means that the message is on its way, not
  // that the window has changed.
  if (!IsOfThisThread(WindowTable::Get().Find(window))) return PostMessage(window, kWmShowWindow, value, 0);
  SendMessage(window, kWmShowWindow, value, 0);
  return true;
}

bool PublishShow(WindowHandle window, Show show) {
  // kRestore asks for a change and isn't a state, so 9 is recorded as 1, kNormal.
  return WindowDirectory::Get().SetShow(window, show == Show::kRestore ? Show::kNormal : show);
}

// A minimized window counts as visible, a missing one as hidden.
bool IsWindowVisible(WindowHandle window) { return ShowOf(window) != Show::kHide; }

bool IsIconic(WindowHandle window) { return ShowOf(window) == Show::kMinimize; }

bool BringWindowToTop(WindowHandle window) { return PostMessage(window, kWmActivate, 1, 0); }

void SendSessionEndTo(WindowHandle window) {
  // The setup below runs when there was no receiver; a call that replaces one window by another
  // just swaps it.
  if (sessionEndReceiver.exchange(window) != kNoWindow) return;
  // Comes before the thread and the handlers, which use it from their start.
  sessionEndSignals = eventfd(0, EFD_CLOEXEC);
  std::thread(ForwardSessionEnds).detach();
  signal(SIGPIPE, SIG_IGN);
  for (const int number : {SIGTERM, SIGHUP, SIGINT}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // whoever started the program wants that
    action = {};
    action.sa_handler = OnSessionEndSignal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
}

}  // namespace lark
