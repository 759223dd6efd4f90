#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Windows are addresses for messages. They have a class, a title and a procedure, belong to the thread that
// made them, and can be found by every process of the same user. They vanish with their process, also after a
// crash.

// Unique among all processes of the user; 0 is no window.
using WindowHandle = uint32_t;
constexpr WindowHandle kNoWindow = 0;

using WindowProcedure =
    std::function<uint32_t(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam)>;

// False when the class exists in this process.
bool RegisterClass(std::string_view className, WindowProcedure procedure);
void UnregisterClass(std::string_view className);

// kNoWindow when the class is unknown. The title may change later.
WindowHandle CreateWindow(std::string_view className, std::string_view title);
// A window whose procedure is its own; its class needs no registration.
WindowHandle CreateMessageWindow(std::string_view className, std::string_view title,
                                 WindowProcedure procedure);
// Takes the messages and timers that wait for the window with it. Only the thread that made the window may
// call it.
bool DestroyWindow(WindowHandle window);
bool IsWindow(WindowHandle window);

// 0 for unknown messages; WM_CLOSE destroys the window, WM_QUERYENDSESSION gives 1.
uint32_t DefWindowProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);

// An empty class or title matches any. Looks afresh each time, at the windows of all processes of the user.
WindowHandle FindWindow(std::string_view className, std::string_view title);
std::vector<WindowHandle> EnumWindows();

// At most 371 characters of a title are kept.
std::string GetWindowText(WindowHandle window);
// Only for windows of this process.
bool SetWindowText(WindowHandle window, std::string_view title);

// Messages to one receiver keep their order. Never waits. True when the message is on its way.
bool PostMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);

// Waits for the answer of the window's procedure; serves messages sent to this thread meanwhile; 0 when the
// receiver is gone or dies, or hasn't answered within the limit (none: no limit). Runs the procedure directly
// when the window belongs to this thread.
uint32_t SendMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam,
                     std::optional<std::chrono::milliseconds> limit = std::nullopt);

// A timer has at most one message waiting. The message is WM_TIMER with the id as wParam. 0 when it can't be
// made. Only for windows of the calling thread.
uint32_t SetTimer(WindowHandle window, uint32_t id, uint32_t milliseconds);
bool KillTimer(WindowHandle window, uint32_t id);

// How a window stands on the screen, as every process sees it. A new window is hidden. ShowWindow asks any
// window to change that, by WM_SHOWWINDOW with the value as wParam; DefWindowProc does what is asked. A
// program with something to show follows, and tells by PublishShow how its window stands.
enum class Show : uint32_t { kHide = 0, kNormal = 1, kMinimize = 6, kRestore = 9 };
bool ShowWindow(WindowHandle window, Show show);
bool PublishShow(WindowHandle window, Show show);
bool IsWindowVisible(WindowHandle window);
bool IsIconic(WindowHandle window);
// The window gets WM_ACTIVATE with wParam 1.
bool BringWindowToTop(WindowHandle window);

constexpr uint32_t kWmDestroy = 2;
constexpr uint32_t kWmActivate = 6;
constexpr uint32_t kWmClose = 16;
constexpr uint32_t kWmQueryEndSession = 17;
constexpr uint32_t kWmQuit = 18;
constexpr uint32_t kWmQueryOpen = 19;
constexpr uint32_t kWmEndSession = 22;
constexpr uint32_t kWmShowWindow = 24;
constexpr uint32_t kWmChar = 258;
constexpr uint32_t kWmCommand = 273;
constexpr uint32_t kWmSysCommand = 274;
constexpr uint32_t kWmTimer = 275;
constexpr uint32_t kWmInitMenuPopup = 279;
constexpr uint32_t kWmRightButtonUp = 517;
constexpr uint32_t kWmLeftButtonDoubleClick = 515;
constexpr uint32_t kWmUser = 1024;

// Values of WM_SYSCOMMAND.
constexpr uint32_t kScMinimize = 0xF020;
constexpr uint32_t kScClose = 0xF060;
constexpr uint32_t kScRestore = 0xF120;

// Log-off, shutdown and Ctrl+C end a program wherever it is (SIGTERM, SIGHUP, SIGINT). From this call on they
// send the window WM_ENDSESSION instead, and the program is to end itself. Once the window is gone, they end
// the program as before. Nor does it end any more because nobody reads what it writes to standard error.
void SendSessionEndTo(WindowHandle window);

}  // namespace lark
