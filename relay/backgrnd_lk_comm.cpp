#include "relay/backgrnd_lk_comm.h"

#include "platform/processes.h"
#include "prefs/data_folders.h"

namespace lark {

BackgrndLkComm::BackgrndLkComm(CommandHandler onCommand) : onCommand_(std::move(onCommand)) {
  window_ = CreateMessageWindow(kRelayWindow, kRelayWindow,
                                std::bind_front(&BackgrndLkComm::InterfaceWndProc, this));
}

BackgrndLkComm::~BackgrndLkComm() {
  if (IsReady()) DestroyWindow(window_);
}

uint32_t BackgrndLkComm::InterfaceWndProc(WindowHandle window, uint32_t message, uint32_t wParam,
                                          uint32_t lParam) {
  if (message == kCommandMessage) return onCommand_(static_cast<RelayCommand>(wParam), lParam);
  return DefWindowProc(window, message, wParam, lParam);
}

bool BackgrndLkComm::FindClientWindow() {
  partner_ = FindWindow(kClientWindow, kClientWindow);
  return partner_ != kNoWindow;
}

bool BackgrndLkComm::ClientWindowExists() const {
  return FindWindow(kClientWindow, kClientWindow) != kNoWindow;
}

bool BackgrndLkComm::PostIfClientPresent(ClientCommand command) {
  return FindClientWindow() && Post(static_cast<uint32_t>(command), 0);
}

bool BackgrndLkComm::AttachClient() {
  return FindClientWindow() && Send(static_cast<uint32_t>(ClientCommand::kAttach), 0) != kNobodyLoggedIn;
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
  const WindowHandle ticker = FindWindow(kTickerWindowClass, kTickerWindowTitle);
  if (ticker != kNoWindow) PostMessage(ticker, kNoticeMessage, kRelayCloses, 0);
}

}  // namespace lark
