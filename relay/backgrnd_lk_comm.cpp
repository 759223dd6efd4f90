#include "relay/backgrnd_lk_comm.h"

#include "platform/processes.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

constexpr const char* kClientWindowName = "LkBckgndInterfaceWindow";
constexpr const char* kClientMainWindowClass = "LarkspireMainWindow";
constexpr uint32_t kStatusMessage = kWmUser + 51;

}  // namespace

BackgrndLkComm::BackgrndLkComm(CommandHandler onCommand) : onCommand_(std::move(onCommand)) {
  window_ =
      CreateMessageWindow(kWindowName, kWindowName, std::bind_front(&BackgrndLkComm::InterfaceWndProc, this));
}

BackgrndLkComm::~BackgrndLkComm() {
  if (IsReady()) DestroyWindow(window_);
}

uint32_t BackgrndLkComm::InterfaceWndProc(WindowHandle window, uint32_t message, uint32_t wParam,
                                          uint32_t lParam) {
  if (message == kInterfaceMessage) return onCommand_(wParam, lParam);
  return DefWindowProc(window, message, wParam, lParam);
}

bool BackgrndLkComm::FindClientWindow() {
  partner_ = FindWindow(kClientWindowName, kClientWindowName);
  return partner_ != kNoWindow;
}

bool BackgrndLkComm::ClientWindowExists() const {
  return FindWindow(kClientWindowName, kClientWindowName) != kNoWindow;
}

bool BackgrndLkComm::PostIfClientPresent(uint32_t code, uint32_t value) {
  return FindClientWindow() && LkCommunicator::Post(code, value);
}

bool BackgrndLkComm::AttachClient() {
  constexpr uint32_t kNobodyToLogIn = 301;
  return FindClientWindow() && Send(kAttach, 0) != kNobodyToLogIn;
}

void BackgrndLkComm::PostToClient(uint16_t code, uint16_t first, uint16_t second) {
  if (FindClientWindow()) PostMessage(partner_, kStatusMessage, code, uint32_t{second} << 16 | first);
}

bool BackgrndLkComm::RaiseClientWindow() {
  const WindowHandle mainWindow = FindWindow(kClientMainWindowClass, "");
  if (!FindClientWindow() || mainWindow == kNoWindow) return false;
  if (IsIconic(mainWindow)) PostMessage(mainWindow, kWmSysCommand, kScRestore, 0);
  if (IsWindowVisible(mainWindow)) BringWindowToTop(mainWindow);
  return true;
}

bool BackgrndLkComm::StartClient() {
  const std::string folder = GetInstallPath();
  return StartProcess(folder + "\\LARKDESK.EXE", {}, folder);
}

void BackgrndLkComm::NotifyTickerClosing() {
  constexpr uint32_t kRelayCloses = 1029;
  const WindowHandle ticker = FindWindow("LkTickerHiddenClass", "LkHiddenWindow");
  if (ticker != kNoWindow) PostMessage(ticker, kWmUser, kRelayCloses, 0);
}

}  // namespace lark
