#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "foundation/lk_timer.h"
#include "net/cs_win_platform_data.h"
#include "prefs/account_desc.h"
#include "relay/backgrnd_lk_comm.h"
#include "relay/finger_listener.h"
#include "relay/mail_actions.h"
#include "relay/new_mail_notice.h"
#include "relay/relay_user.h"
#include "relay/status_display.h"
#include "relay/tray_menu.h"

namespace lark {

// The running program. It works for the user of the desktop client: checks and sends mail when it is time or
// when somebody asks, and tells of what has come. Requests reach it as commands of the desktop client, as
// menu commands and as ticks, all of them messages of the one thread; they also come in the middle of a
// transfer. What can't be done then is done when the transfer has ended.
class LkBackgrnd : private TransferObserver {
 public:
  LkBackgrnd();
  ~LkBackgrnd() override;
  LkBackgrnd(const LkBackgrnd&) = delete;
  LkBackgrnd& operator=(const LkBackgrnd&) = delete;

  // False when the system gave no windows or no timer.
  bool IsReady() const { return isReady_; }

  // Joins the desktop client, starting it if need be, and serves messages until the program is to end.
  // Answers the exit code.
  int Run();

  // What the desktop client can ask for, by the codes of the interface window. An unknown code answers 0.
  uint32_t OnCommand(RelayCommand code, uint32_t argument);

 private:
  struct Command;
  static const Command kCommands[];

  // Requests that wait for the end of a transfer.
  enum Deferred : uint32_t {
    kDeferredStop = 0x01,
    kDeferredLogOut = 0x02,
    kDeferredSend = 0x04,
    kDeferredCheck = 0x08,
    kDeferredAcknowledge = 0x10,
    kDeferredReload = 0x20,
  };
  bool TakeDeferred(Deferred request);
  void RunDeferredRequests();

  // Commands of the desktop client.
  bool IsLoggedIn() const { return isLoggedIn_; }
  // What was put off still counts as work.
  bool IsIdle() const { return !actions_.IsBusy() && deferred_ == 0; }
  void OnStopRequest(uint32_t flags);
  void OnCommand503();
  void SendIfAllowed();
  void AcknowledgeNotification();
  void ReloadPrefs();
  void SetHold() { isOnHold_ = true; }
  void ClearHold() { isOnHold_ = false; }
  void CheckMailNow() { CheckAllAccounts(Pop3Mode::kRequestedOnly); }  // only mail that the user asked for
  void CheckMailMode3() { CheckAllAccounts(Pop3Mode::kCheckInbox); }
  void CheckAllAccounts(Pop3Mode mode);
  bool CheckMailAlt();
  void SendMailNow();
  void SendPendingMail();  // of the accounts that are marked for it already
  void CheckSelected();
  void SendSelected();
  void CheckAndSendSelected();
  void QuitBackground();
  void WriteCurrentCheckData();
  void WriteLoggedUserData();
  void WriteDozoUserData();

  bool TakeSelection();
  void RunOnline(const std::function<void()>& transfer);
  void PostIdleStatus();
  bool StopTransfer(bool goOffline, bool ask);
  void HangUp();

  // The user.
  std::string AskClientForLoggedUser();
  void LoginUser();
  void LogOut();
  void LogOutAfterStop();
  bool LoadUser();
  void ReloadUserData();
  void FollowOnlineSetting();
  void ChangeOnlineSetting(bool offline);
  void SetOnline(bool on);
  // False for a user who works offline, also while a transfer that he has asked for takes the relay online.
  bool WorksOnline() const { return isOnline_ && !isOnlineForTransfer_; }

  // Has OnTick called every half second. That is needed while the relay works online, announces new mail or
  // shows an error.
  void StartCheckTimer();
  // Does nothing while one of these still holds.
  void StopCheckTimer();
  void OnTick();
  void CheckIfDue();

  // The main window, where the menu and the notification area report.
  uint32_t MainWndProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);
  bool OnMenuCommand(MenuCommand command);
  void OnTrayNotify(uint32_t mouseMessage);
  void OnWorkOnline();
  void OnClose();
  void CloseProgram();
  void OpenClient();
  void OpenTicker();
  void ShowAbout();
  void ShowUserInformation();
  void ReportInitError();
  void PostMenuCommand(MenuCommand command);
  OnlineMenuState MenuState() const;
  void UpdateMenuItems();

  uint16_t IdleIcon() const;

  // TransferObserver
  void DeferCheck() override { deferred_ |= kDeferredCheck; }
  void DeferSend() override { deferred_ |= kDeferredSend; }
  void OnTransferStarted() override { UpdateMenuItems(); }
  void OnTransferEnded() override;
  void OnSessionEnded() override { PostIdleStatus(); }
  void NotifyAfterCheck(bool isUrgent) override;
  void OnOutboxDone() override { client_.PostIfClientPresent(ClientCommand::kOutboxSent); }
  void ShowErrorBox(const std::string& text, const std::string& caption) override;

  RelayUser user_;
  SelectionList selectedEntries_;  // what the client's user picked for the next transfer
  bool isReady_ = false;
  bool isLoggedIn_ = false;
  bool isAskingForUser_ = false;
  bool isOnline_ = false;
  bool isOnlineForTransfer_ = false;  // the user works offline
  bool isOnHold_ = false;             // no automatic checks
  bool isStopping_ = false;
  bool isQuitRequested_ = false;
  bool isAboutOpen_ = false;
  uint32_t deferred_ = 0;

  SharedBlocks blocks_;
  CsWinPlatformData platformData_;
  LkTimer timer_{TimerKind::kBackground};
  LkTimerItem* checkItem_ = nullptr;
  BackgrndLkComm client_;
  WindowHandle mainWindow_;
  StatusDisplay display_;
  NewMailNotice notice_{user_.Settings(), display_};
  RelayBoxes boxes_{timer_, display_};
  MailActions actions_{user_, platformData_, display_, *this};
  std::unique_ptr<TrayMenu> menu_;  // none without a screen
  FingerListener finger_;
};

// Runs the relay, once for each user at a time. Answers the exit code.
int AppMain();

}  // namespace lark
