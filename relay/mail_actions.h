#pragma once

#include <deque>
#include <set>
#include <string>
#include <vector>

#include "foundation/program_messages.h"
#include "foundation/zn_log_file.h"
#include "mailproto/pop3_handler.h"
#include "mailproto/smtp_handler.h"
#include "net/cs_win_platform_data.h"
#include "relay/relay_user.h"
#include "store/lk_folder_manipulator.h"

namespace lark {

// What the program does about its transfers.
class TransferObserver {
 public:
  virtual ~TransferObserver() = default;

  // Something is asked for in the middle of a transfer: to be done when that has ended.
  virtual void DeferCheck() = 0;
  virtual void DeferSend() = 0;

  virtual void OnTransferStarted() = 0;
  virtual void OnTransferEnded() = 0;

  // After every session, whatever came of it.
  virtual void OnSessionEnded() = 0;
  virtual void NotifyAfterCheck(bool isUrgent) = 0;
  virtual void OnOutboxDone() = 0;

  // Returns when the user has read it, or the box has closed itself. Comes only when no transfer runs; the
  // next one may start meanwhile.
  virtual void ShowErrorBox(const std::string& text, const std::string& caption) = 0;
};

// Turns what the user or the desktop client asks for into POP3 and SMTP sessions: one after another for all
// accounts where a check or a send is pending. One transfer runs at a time. It serves the program's messages,
// so anything may happen in the middle of it. What went wrong is shown when nothing waits for it.
class MailActions {
 public:
  // All arguments must outlive the object.
  MailActions(RelayUser& user, CsWinPlatformData& platformData, BackgndStatusHandler& status,
              TransferObserver& observer);
  ~MailActions();
  MailActions(const MailActions&) = delete;
  MailActions& operator=(const MailActions&) = delete;

  // To be called after each login. Refusals that were shown before are shown again. A transfer that still
  // runs for the user before hangs up his line at its end.
  void OnLogIn();

  bool IsBusy() const { return isBusy_; }

  // In the middle of a transfer both are put off. False when somebody has stopped the check, or somebody else
  // has logged in: then nothing more is wanted.
  bool CheckAllMail(Pop3Mode mode);
  void SendAllMail();

  // Sees to the outbox messages that an earlier run was sending when it was killed. Each session does so too,
  // but there may be none for long.
  void FinishInterruptedSending();

  // Tries the account data of the current-user file; kVerifyFailed in the middle of a transfer.
  PopUserVerdict VerifyPopUser();

  // The session that is under way can be stopped: Abort returns when it has ended, EndAtOnce cuts an Abort
  // short.
  bool IsSessionRunning() const { return popSession_ || smtpSession_; }
  void Abort();
  void EndAtOnce();

  // For errors of other kinds: the box comes as soon as nothing waits for it.
  void ShowError(const std::string& text, const std::string& caption);

  // The account whose turn it is, or was last.
  const LkBackgndData& CurrentData() const { return data_; }

 private:
  void CheckAccountTree(const std::string& accountKey, Pop3Mode mode);
  void CheckMailboxes(const std::string& accountKey, Pop3Mode mode);
  bool CheckInbox(const AccountDesc& account, const MailboxDesc& mailbox, Pop3Mode mode);
  Pop3Outcome RunPop3Sessions(const AccountDesc& account, const MailboxDesc& mailbox, Pop3Mode mode);
  Pop3Outcome RunPop3Session(const ZNString& selector, Pop3Mode mode);
  bool TellOfRefusal();
  void ShowPop3Error(const Pop3Outcome& outcome);
  struct ErrorReport {
    std::string text;
    std::string caption;
  };
  void ShowLater(const ErrorReport& report);
  void StartTransfer();
  void EndTransfer();
  void ShowErrors();

  std::vector<std::string> AccountKeys() const;
  void SendPendingMail();
  bool SendOutbox(const AccountDesc& account);

  Pop3Outcome RunVerification();

  void LoadAccountData(const AccountDesc& account);
  void LoadMailboxData(const MailboxDesc& mailbox);

  RelayUser& user_;
  CsWinPlatformData& platformData_;
  CsWinPlatformData line_;  // of the sessions: the transfer hangs up, when the last of them has ended
  BackgndStatusHandler& status_;
  TransferObserver& observer_;
  ZnLogFile log_;
  LkFolderManipulator folders_;
  LkBackgndData data_;  // of the account whose turn it is; never changes while a session runs
  bool isBusy_ = false;
  bool wasAborted_ = false;
  bool isCheckOver_ = false;            // the user wants no more mail now
  std::set<std::string> refusalsTold_;  // inbox folders

  WindowHandle errorWindow_;  // gets a message when there is something to show
  std::deque<ErrorReport> errors_;
  bool isShowingErrors_ = false;
  Pop3Handler* popSession_ = nullptr;
  SmtpHandler* smtpSession_ = nullptr;
};

}  // namespace lark
