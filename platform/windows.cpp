#include "platform/windows.h"

#include <algorithm>
#include <chrono>

#include "platform/paths.h"
#include "platform/process_link.h"
#include "platform/thread_queue.h"
#include "platform/window_directory.h"
#include "platform/window_table.h"

namespace lark {
namespace {

std::string SocketOf(WindowHandle window) {
  return RuntimeFolder() + "/" + WindowDirectory::SocketName(WindowDirectory::PlaceOf(window));
}

WindowHandle Create(std::string_view className, std::string_view title,
                    std::shared_ptr<const WindowProcedure> procedure) {
  ProcessLink::Get().Listen(WindowDirectory::Get().TakePlace());
  return WindowTable::Get().Add(className, title, {ThreadQueue::OfThisThread(), std::move(procedure)});
}

bool IsOfThisThread(const std::optional<WindowTable::Window>& window) {
  return window && window->queue == ThreadQueue::OfThisThread();
}

Show ShowOf(WindowHandle window) {
  const std::optional<WindowRecord> record = WindowDirectory::Get().Read(window);
  return record ? static_cast<Show>(record->show) : Show::kHide;
}

}  // namespace

bool RegisterClass(std::string_view className, WindowProcedure procedure) {
  return WindowTable::Get().AddClass(className, std::move(procedure));
}

bool ClassExists(std::string_view className) {
  return WindowTable::Get().ClassProcedure(className) != nullptr;
}

void UnregisterClass(std::string_view className) { WindowTable::Get().RemoveClass(className); }

WindowHandle CreateWindow(std::string_view className, std::string_view title) {
  std::shared_ptr<const WindowProcedure> procedure = WindowTable::Get().ClassProcedure(className);
  return procedure ? Create(className, title, std::move(procedure)) : kNoWindow;
}

WindowHandle CreateWindowWithProcedure(std::string_view className, std::string_view title,
                                       WindowProcedure procedure) {
  return Create(className, title, std::make_shared<const WindowProcedure>(std::move(procedure)));
}

bool DestroyWindow(WindowHandle handle) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  if (!IsOfThisThread(window) || !WindowTable::Get().BeginDestroy(handle)) return false;
  CallWindow({.window = handle, .message = kWmDestroy});
  WindowTable::Get().Remove(handle);
  window->queue->DropWindow(handle);
  return true;
}

bool IsWindow(WindowHandle window) {
  return WindowTable::Get().Find(window) || WindowDirectory::Get().Read(window);
}

uint32_t DefWindowProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t) {
  switch (message) {
    case kWmClose:
      DestroyWindow(window);
      return 0;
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
  WindowHandle found = kNoWindow;
  WindowDirectory::Get().ForEach([&](const WindowRecord& record) {
    const bool matches = (className.empty() || className == record.className.data()) &&
                         (title.empty() || title == record.title.data());
    if (matches) found = record.window;
    return !matches;
  });
  return found;
}

std::vector<WindowHandle> EnumWindows() {
  std::vector<WindowHandle> windows;
  WindowDirectory::Get().ForEach([&](const WindowRecord& record) {
    windows.push_back(record.window);
    return true;
  });
  return windows;
}

std::string GetWindowText(WindowHandle window) {
  const std::optional<WindowRecord> record = WindowDirectory::Get().Read(window);
  return record ? record->title.data() : "";
}

bool SetWindowText(WindowHandle window, std::string_view title) {
  return WindowDirectory::Get().SetTitle(window, title);
}

bool PostMessage(WindowHandle handle, uint32_t message, uint32_t wParam, uint32_t lParam) {
  const Message posted{handle, message, wParam, lParam};
  if (std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle)) {
    return window->queue->Post(posted);
  }
  return WindowDirectory::Get().Read(handle) && ProcessLink::Get().Post(SocketOf(handle), posted);
}

uint32_t SendMessage(WindowHandle handle, uint32_t message, uint32_t wParam, uint32_t lParam,
                     std::optional<std::chrono::milliseconds> limit) {
  const Message sent{handle, message, wParam, lParam};
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  if (IsOfThisThread(window)) return CallWindow(sent);

  const std::shared_ptr<ThreadQueue> queue = ThreadQueue::OfThisThread();
  const auto answer = std::make_shared<Answer>();
  auto onAnswer = [queue, answer](uint32_t value) { queue->PutAnswer(*answer, value); };
  const bool isOnItsWay = window ? window->queue->Send({sent, onAnswer})
                                 : WindowDirectory::Get().Read(handle) &&
                                       ProcessLink::Get().Send(SocketOf(handle), sent, onAnswer);
  return isOnItsWay ? queue->AwaitAnswer(*answer, limit) : 0;
}

uint32_t SetTimer(WindowHandle handle, uint32_t id, uint32_t milliseconds) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  if (!IsOfThisThread(window) || id == 0) return 0;
  constexpr uint32_t kShortest = 10;
  window->queue->SetTimer(handle, id, std::chrono::milliseconds(std::max(milliseconds, kShortest)));
  return id;
}

bool KillTimer(WindowHandle handle, uint32_t id) {
  const std::optional<WindowTable::Window> window = WindowTable::Get().Find(handle);
  return IsOfThisThread(window) && window->queue->KillTimer(handle, id);
}

bool ShowWindow(WindowHandle window, Show show) {
  return PublishShow(window, show) && PostMessage(window, kWmShowWindow, static_cast<uint32_t>(show), 0);
}

bool PublishShow(WindowHandle window, Show show) {
  return WindowDirectory::Get().SetShow(window, show == Show::kRestore ? Show::kNormal : show);
}

bool IsWindowVisible(WindowHandle window) { return ShowOf(window) != Show::kHide; }

bool IsIconic(WindowHandle window) { return ShowOf(window) == Show::kMinimize; }

bool BringWindowToTop(WindowHandle window) { return PostMessage(window, kWmActivate, 1, 0); }

}  // namespace lark
