/*
 * Turns window messages, tray clicks and menu commands into calls that open the client, switch
 * between online and offline, stop a transfer or end the program. Work that is to wait for the
 * message loop is posted to the window and comes back through MainWndProc, as a private message or
 * as a command for OnMenuCommand. MenuState condenses isStopping_, isOnline_ and whether a
 * transfer is busy into one value, which UpdateMenuItems passes to the menu and OnWorkOnline acts
 * on.
 */
#include "platform/desktop/about_library.h"
#include "platform/desktop/about_pictures.h"
#include "platform/message_queue.h"
#include "prefs/data_folders.h"
#include "relay/guards.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_texts.h"

namespace lark {
namespace {

constexpr uint32_t kAskToStop = kWmUser + 1;
// Any other wParam, such as the 0 that OnWorkOnline posts, makes the first argument of
// StopTransfer true.
constexpr uint32_t kStaysOnline = 1;  // its wParam when only the transfer is to end
constexpr uint32_t kDoWhatWasPutOff = kWmUser + 2;

// The high word of a command's wParam tells where it came from, so 0x000101F7 and 0x000001F7 are
// both command 0x01F7.
constexpr uint32_t LowWord(uint32_t value) { return value & 0xFFFF; }

void ShowAboutBox() {
  constexpr uint32_t kFramedPicture = 1002;
  constexpr uint32_t kPlainPicture = 1003;
  AddAboutPictures({.framedPicture = kFramedPicture,
                    .plainPicture = kPlainPicture,
                    .emblem = AboutEmblem::kMail,
                    .name = LoadString(RelayText::kProgramName),
                    .purpose = "Fetches and sends your mail while you work"});
  ShowAboutFromLibrary({.library = LoadString(RelayText::kAboutLibrary),
                        .exportName = LoadString(RelayText::kAboutExport),
                        .framedPicture = kFramedPicture,
                        .plainPicture = kPlainPicture,
                        .version = LoadString(RelayText::kVersion),
                        .entries = LoadString(RelayText::kCredits),
                        .installFolder = RecordedInstallPath()});
}

}  // namespace

uint32_t LkBackgrnd::MainWndProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
  switch (message) {
    case StatusDisplay::kTrayMessage:
      OnTrayNotify(lParam);
      return 0;
    case kAskToStop:
      StopTransfer(wParam != kStaysOnline, true);
      return 0;
    case kDoWhatWasPutOff:
      RunDeferredRequests();
      return 0;
    case kWmActivate:
      // 1 and 2 mean activation by other means and by a click; 0 is deactivation, which needs no
      // handling.
      if (wParam != 1 && wParam != 2) return 0;
      if (const WindowHandle login = FindWindow("", "Larkspire Login")) {
        BringWindowToTop(login);
        return 0;
      }
      break;
    case kWmQueryOpen:  // the window is never shown: the client is
      // Posted, so that the query is answered before the client starts. The 0 returned refuses to
      // open this window.
      PostMessage(window, kWmSysCommand, static_cast<uint32_t>(MenuCommand::kOpenClientByKey), 0);
      return 0;
    case kWmInitMenuPopup:
      UpdateMenuItems();
      break;
    case kWmQueryEndSession:
      // 1 agrees to the end of the desktop session. While a mail session runs the answer is 0, and
      // the posted request ends the transfer but not the online state.
      if (!actions_.IsSessionRunning()) return 1;
      PostMessage(window, kAskToStop, kStaysOnline, 0);
      return 0;
    case kWmEndSession:  // nobody can refuse that
      // Must be set before OnClose, which otherwise keeps the program running while a client
      // window exists.
      isQuitRequested_ = true;
      [[fallthrough]];
    case kWmClose:
      OnClose();
      return 0;
    case kWmCommand:
    case kWmSysCommand:
      // The system's own commands aren't in MenuCommand, so they fall through to DefWindowProc.
      if (OnMenuCommand(static_cast<MenuCommand>(LowWord(wParam)))) return 0;
      break;
    default:
      break;
  }
  return DefWindowProc(window, message, wParam, lParam);
}

void LkBackgrnd::OnTransferEnded() {
  if (!isLoggedIn_) HangUp();  // a check may have kept the line for the mail to be sent
  UpdateMenuItems();
  // Posted, so the requests put off start only after this call has returned to the message loop.
  if (deferred_ != 0) PostMessage(mainWindow_, kDoWhatWasPutOff, 0, 0);
}

// False for commands that aren't the program's own.
bool LkBackgrnd::OnMenuCommand(MenuCommand command) {
  switch (command) {
    case MenuCommand::kOpenClient:
    case MenuCommand::kOpenClientByKey:
      OpenClient();
      return true;
    case MenuCommand::kAcknowledge:
      AcknowledgeNotification();
      return true;
    case MenuCommand::kAbout:
      ShowAbout();
      return true;
    case MenuCommand::kUserInformation:
      ShowUserInformation();
      return true;
    case MenuCommand::kWorkOnline:
      OnWorkOnline();
      return true;
    case MenuCommand::kCheckMail:
      OnCommand503();
      return true;
    case MenuCommand::kSendMail:
      SendMailNow();
      return true;
    case MenuCommand::kOpenTicker:
      OpenTicker();
      return true;
    case MenuCommand::kClose:
      // Counts as handled even when nothing closes, so DefWindowProc never sees it.
      if (!isStopping_ && !client_.ClientWindowExists()) CloseProgram();
      return true;
  }
  return false;
}

void LkBackgrnd::OnTrayNotify(uint32_t mouseMessage) {
  if (mouseMessage == kWmLeftButtonDoubleClick) PostMenuCommand(MenuCommand::kOpenClient);
}

void LkBackgrnd::OnWorkOnline() {
  if (!isLoggedIn_) return;  // the menu was open when he left
  switch (MenuState()) {
    case OnlineMenuState::kOffline:
      SetOnline(true);
      PostIdleStatus();
      // Posted messages keep their order, so the check is handled before the sending, and both
      // after SetOnline.
      PostMenuCommand(MenuCommand::kCheckMail);
      PostMenuCommand(MenuCommand::kSendMail);
      // The argument is the reverse of SetOnline's: false after going online, true after going
      // offline.
      return ChangeOnlineSetting(false);
    case OnlineMenuState::kOnline:
      SetOnline(false);
      PostIdleStatus();
      return ChangeOnlineSetting(true);
    case OnlineMenuState::kOnlineTransfer:
    case OnlineMenuState::kStopping:
      // During a transfer the choice doesn't switch the state here; it asks for a stop through the
      // message loop.
      PostMessage(mainWindow_, kAskToStop, 0, 0);
      return;
    case OnlineMenuState::kOfflineTransfer:
      return;
  }
}

// The program lives as long as the client does, unless the client wants it to end.
void LkBackgrnd::OnClose() {
  if (isQuitRequested_) {
    // The result is ignored, since the program quits here whether or not the transfer could be
    // stopped.
    StopTransfer(false, false);
    PostQuitMessage(0);
  } else if (!isStopping_ && !client_.ClientWindowExists()) {
    CloseProgram();
  }
}

void LkBackgrnd::CloseProgram() {
  // When idle, StopTransfer isn't called at all. When busy, the program quits here only if
  // StopTransfer returns true.
  if (!actions_.IsBusy() || StopTransfer(false, true)) PostQuitMessage(0);
}

void LkBackgrnd::OpenClient() {
  if (BackgrndLkComm::StartClient()) {
    client_.RaiseClientWindow();
  } else {
    ReportInitError();
  }
}

void LkBackgrnd::OpenTicker() { StartCompanion(LoadString(RelayText::kTickerProgram)); }

void LkBackgrnd::ShowAbout() {
  const ScopedValue open(isAboutOpen_, true);
  ShowAboutBox();
}

void LkBackgrnd::ShowUserInformation() {
  MessageBox(kNoWindow, LoadString(RelayText::kServicing) + user_.Settings().popServer,
             LoadString(RelayText::kProgramName), kBoxTaskModal | kBoxIconInformation);
}

// Nothing works without the client: the program ends.
void LkBackgrnd::ReportInitError() {
  // Chosen before isReady_ is cleared below: a failure after a good start blames the client, an
  // earlier one the initialization.
  const RelayText text = isReady_ ? RelayText::kClientNotFound : RelayText::kCantInitialize;
  MessageBeep(kBoxIconError);
  MessageBox(kNoWindow, LoadString(text), LoadString(RelayText::kProgramName),
             kBoxTaskModal | kBoxIconExclamation);
  // Comes after the box, because a quit message already waiting would end the box's own message
  // loop.
  PostQuitMessage(0);
  isReady_ = false;
}

void LkBackgrnd::PostMenuCommand(MenuCommand command) {
  PostMessage(mainWindow_, kWmCommand, static_cast<uint32_t>(command), 0);
}

OnlineMenuState LkBackgrnd::MenuState() const {
  // Stopping outranks the rest, whatever isOnline_ says. Otherwise busy and online gives
  // kOnlineTransfer, idle and offline gives kOffline.
  if (isStopping_) return OnlineMenuState::kStopping;
  if (!actions_.IsBusy()) return isOnline_ ? OnlineMenuState::kOnline : OnlineMenuState::kOffline;
  return isOnline_ ? OnlineMenuState::kOnlineTransfer : OnlineMenuState::kOfflineTransfer;
}

void LkBackgrnd::UpdateMenuItems() {
  if (!menu_) return;
  menu_->UpdateMenuItems({.online = MenuState(),
                          .isLoggedIn = isLoggedIn_,
                          .isOnHold = isOnHold_,
                          .isBusy = actions_.IsBusy(),
                          .isClientThere = client_.ClientWindowExists(),
                          .isErrorBoxShown = boxes_.IsErrorBoxShown(),
                          .isAboutOpen = isAboutOpen_});
}

}  // namespace lark
