#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "foundation/zn_log_file.h"
#include "foundation/zn_string.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/incoming_mail.h"
#include "mailproto/lk_backgnd_data.h"
#include "mailproto/lk_internet_link.h"
#include "mailproto/pop3_commands.h"
#include "mailproto/pop3_mail_list_handler.h"
#include "net/cs_connection_entry.h"
#include "net/cs_notifier.h"
#include "net/cs_win_platform_data.h"

namespace lark {

enum class Pop3Mode : uint8_t {
  kCheck = 0,
  kVerify = 2,         // log in and quit
  kCheckInbox = 3,     // as kCheck, but the list step reports nothing
  kRequestedOnly = 4,  // no new mail: only what the user has asked for
};

// How a session went.
struct Pop3Outcome {
  Pop3Result errorCode = Pop3Result::kNone;
  ZNString errorText;          // the server's or the connection's words, "-ERR" included
  bool connectFailed = false;  // no server was there
  bool loggedIn = false;
  bool retrieved = false;  // at least one message has come
  bool hasUrgentMail = false;
  // Mail is left that failed to come before. It needs a session of its own, which may break: a server deletes
  // nothing in a session that breaks.
  bool isUnfinished = false;
};

// One POP3 session for a mailbox of an account: logs in, fetches what is new or asked for, hands each message
// to the mail store, and deletes on the server what shall not stay there. Make one for each session:
//
//   Pop3Handler session(data, inbox, platformData, status, selector, &log);
//   if (!session.RunSession(Pop3Mode::kCheck)) ... session.Outcome() ...
//
// RunSession serves the program's messages while it waits: anything may happen within it, also a call of
// Abort. A message is deleted on the server only when it is safe here.
class Pop3Handler : public CxStateHandler {
 public:
  // All arguments must outlive the session. An empty selector takes the server's inbox. The log may be null.
  Pop3Handler(const LkBackgndData& data, IncomingMail& inbox, const CsWinPlatformData& platformData,
              BackgndStatusHandler& status, const ZNString& mailboxSelector, ZnLogFile* logFile);
  // Only for kVerify; never logged.
  Pop3Handler(const LkBackgndData& data, const CsWinPlatformData& platformData, BackgndStatusHandler& status);
  // Deletes the work file of a download that was not finished.
  ~Pop3Handler() override;

  bool RunSession(Pop3Mode mode);

  // Stops the session and returns when its connection has ended.
  void Abort();
  // Ends the wait of an Abort that takes too long.
  void EndAtOnce() { isFinished_ = true; }

  const Pop3Outcome& Outcome() const { return outcome_; }

  void OnLinkState(StreamState state, const ZNString& text) override;

 private:
  // What was done last; its outcome decides what comes next.
  enum class Step {
    kStart,
    kUserName,
    kPassword,  // or APOP
    kMailbox,
    kList,
    kRetrieve,
    kDeleteRetrieved,
    kDeleteListed,
    kQuit,
  };

  void MakeLink(const CsWinPlatformData& platformData, ZnLogFile* logFile);
  void IssueCommand(std::unique_ptr<Pop3Command> command, Step step);
  Pop3Command& CurrentCommand();

  void NextStep();
  void OnFailure();
  void OnRetrieveRefused();
  void Start();
  void LogIn();
  void OnLoggedIn();
  void List();
  void OnListed();
  void DeleteListed(const Pop3MailListEntry* entry);
  void Delete(int32_t number, const ZNString& id, Step step);
  void Retrieve(const Pop3MailListEntry* entry);
  // False when there is no work file for it.
  bool Prepare(const Pop3MailListEntry& entry);
  void OnMessageRetrieved();
  void OnDelivered();
  void OnNotDelivered(DeliveryResult result);
  bool StaysOnServer() const;
  bool IsToGo() const;
  // False when the user wants no more mail now.
  bool AskToViewAsText();
  void Quit();
  void QuitWithFileError();
  void Close();
  void BreakOff();

  void KeepFirstError(Pop3Result code, const ZNString& text);

  const LkBackgndData& data_;
  BackgndStatusHandler& status_;
  IncomingMail* inbox_ = nullptr;
  ZNString userName_;
  ZNString mailboxSelector_;

  std::unique_ptr<MailConnectionChooser> chooser_;
  CsConnectionEntry entry_;
  std::unique_ptr<LkInternetLink> link_;
  std::unique_ptr<Pop3MailListHandler> listHandler_;
  std::unique_ptr<Pop3Command> command_;  // the last one that isn't the list handler

  Pop3Mode mode_ = Pop3Mode::kCheck;
  Step step_ = Step::kStart;
  bool isFinished_ = false;
  bool hasOpened_ = false;
  bool hasListedAgain_ = false;
  bool hasDeleted_ = false;
  bool isQuitAnswered_ = false;
  struct LinkFailure {
    Pop3Result code;
    ZNString text;
  };
  std::optional<LinkFailure> linkFailure_;

  Pop3Message message_;
  bool isDownloading_ = false;  // the work file is ours, and not whole
  int32_t messageNumber_ = 0;
  ZNString deletedId_;                 // of the last DELE
  std::optional<ZNString> refusedId_;  // of the last message that was asked for, when the server refused it
  uint16_t messageCount_ = 0;
  Pop3Outcome outcome_;
};

}  // namespace lark
