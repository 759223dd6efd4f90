#include "relay/mail_actions.h"

#include <algorithm>
#include <limits>

#include "foundation/disk_helpers.h"
#include "mailproto/mail_texts.h"
#include "net/ras_handler.h"
#include "platform/desktop/display_text.h"
#include "platform/files.h"
#include "prefs/pref_store.h"
#include "relay/guards.h"
#include "relay/relay_texts.h"
#include "relay/relay_user.h"

namespace lark {
namespace {

constexpr uint32_t kShowErrors = kWmUser;

// The words of the server without its sign of refusal.
std::string WithoutRefusalSign(std::string_view text) {
  if (text.starts_with('-')) text.remove_prefix(1);
  if (text.starts_with("ERR")) text.remove_prefix(std::min<size_t>(4, text.size()));
  return std::string(text);
}

// The server knows why, but a box shows no password that it repeats.
std::string DescribeRefusedLogin(const std::string& said, const ZNString& password) {
  const std::string text = LoadString(RelayText::kLoginRefused);
  const bool isSecret = !password.empty() && said.find(password) != said.npos;
  return said.empty() || isSecret ? text : text + "\n\n" + said;
}

// None for what the user needs no box about.
std::optional<std::string> DescribePop3Error(const Pop3Outcome& outcome, const ZNString& password) {
  switch (outcome.errorCode) {
    case Pop3Result::kNone:
    case Pop3Result::kCancelled:
      return std::nullopt;
    case Pop3Result::kLoginRefused:
      return DescribeRefusedLogin(WithoutRefusalSign(outcome.errorText), password);
    case Pop3Result::kNotSupported:
      return LoadString(RelayText::kServerTooSimple);
    case Pop3Result::kLinkFailed:
      if (outcome.connectFailed) return LoadString(RelayText::kServerNotFound);
      if (!outcome.loggedIn) return LoadString(RelayText::kCouldNotConnect);
      break;
    default:
      break;
  }
  return WithoutRefusalSign(outcome.errorText);
}

// Names a session in what GuardedCall writes to standard error.
constexpr char kSession[] = "mail session";

// The outcome of a session that an exception has ended. The user only reads that a file is at fault.
Pop3Outcome FailedSession() {
  Pop3Outcome outcome;
  outcome.errorCode = Pop3Result::kFileFailed;
  outcome.errorText = LoadString(MailText::kFileError);
  return outcome;
}

// Styled text gets the faces that this screen can show.
ConversionEngine EngineWithFonts() {
  ConversionEngine engine;
  engine.convertInbound = [](ConversionParams params) {
    params.fontAvailable = IsFontInstalled;
    return ConvertInbound(params);
  };
  return engine;
}

}  // namespace

MailActions::MailActions(RelayUser& user, CsWinPlatformData& platformData, BackgndStatusHandler& status,
                         TransferObserver& observer)
    : user_(user),
      platformData_(platformData),
      status_(status),
      observer_(observer),
      folders_(status, EngineWithFonts()),
      errorWindow_(CreateMessageWindow(
          "LkMailActions", "",
          [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
            if (message != kShowErrors) return DefWindowProc(window, message, wParam, lParam);
            ShowErrors();
            return 0u;
          })) {}

MailActions::~MailActions() { DestroyWindow(errorWindow_); }

void MailActions::OnLogIn() {
  refusalsTold_.clear();
  line_.SetHangUp(true);
}

bool MailActions::CheckAllMail(Pop3Mode mode) {
  platformData_.SetDialUp(true);
  if (isBusy_) {
    platformData_.SetHangUp(false);
    observer_.DeferCheck();
    return true;
  }
  const PString user = CopyLoggedUserName();
  {
    const ScopedValue busy(isBusy_, true);
    wasAborted_ = false;
    isCheckOver_ = false;
    StartTransfer();
    CheckAccountTree(RelayUser::kMainAccount, mode);
    RasHandler::Instance().HangUpIfWanted(platformData_);
  }
  EndTransfer();
  return !wasAborted_ && CopyLoggedUserName() == user;
}

// Each account has a server of its own, so the failure of one doesn't end the checks of the others. What is
// asked for after an account's turn counts for the next check.
void MailActions::CheckAccountTree(const std::string& accountKey, Pop3Mode mode) {
  const AccountDesc* top = user_.FindAccount(accountKey);
  const bool isInboxPending = top && top->checkPending;
  CheckMailboxes(accountKey, mode);
  std::vector<std::string> keys;
  if (AccountDesc* account = user_.FindAccount(accountKey)) {
    for (int i = 0; i < account->SubMailboxCount(); ++i) account->SubMailbox(i)->MarkChecked(false);
    // A check of the folders alone doesn't put off that of the inbox.
    if (isInboxPending) account->MarkChecked(false);
    for (int i = 0; i < account->SubAccountCount(); ++i) keys.push_back(account->SubAccount(i)->key);
  }
  for (const std::string& key : keys) {
    AccountDesc* subAccount = user_.FindAccount(key);
    if (!subAccount || !subAccount->IsCheckPending()) continue;
    if (isCheckOver_) {
      subAccount->MarkChecked(true);  // it waits for its next time
    } else {
      CheckAccountTree(key, mode);
    }
  }
}

// The account's own inbox, then its server folders, until one fails.
void MailActions::CheckMailboxes(const std::string& accountKey, Pop3Mode mode) {
  const AccountDesc* account = user_.FindAccount(accountKey);
  if (!account || account->popHost.empty()) return;
  if (account->checkPending && !CheckInbox(*account, *account, mode)) return;
  for (int i = 0; (account = user_.FindAccount(accountKey)) && i < account->SubMailboxCount(); ++i) {
    const MailboxDesc& mailbox = *account->SubMailbox(i);
    if (mailbox.checkPending && !CheckInbox(*account, mailbox, mode)) return;
  }
}

bool MailActions::CheckInbox(const AccountDesc& account, const MailboxDesc& mailbox, Pop3Mode mode) {
  Pop3Outcome outcome = FailedSession();
  GuardedCall(kSession, [&] { outcome = RunPop3Sessions(account, mailbox, mode); });
  observer_.OnSessionEnded();
  isCheckOver_ = outcome.errorCode == Pop3Result::kCancelled;
  // Also of what came before something failed.
  if (outcome.retrieved && !isCheckOver_) observer_.NotifyAfterCheck(outcome.hasUrgentMail);
  status_.SetTrayIcon(0);
  if (outcome.errorCode == Pop3Result::kNone) return true;
  const bool isOnlyRefused =
      outcome.errorCode == Pop3Result::kRetrieveRefused && mode != Pop3Mode::kRequestedOnly;
  if (!isOnlyRefused || TellOfRefusal()) ShowPop3Error(outcome);
  return isOnlyRefused;
}

// Mail that a server can't hand out may lie there for good. The user hears of it once.
bool MailActions::TellOfRefusal() { return refusalsTold_.insert(data_.inboxFolder).second; }

// `account` and `mailbox` may be gone when a session has begun.
Pop3Outcome MailActions::RunPop3Sessions(const AccountDesc& account, const MailboxDesc& mailbox,
                                         Pop3Mode mode) {
  LoadAccountData(account);
  LoadMailboxData(mailbox);
  // The client makes the index. Until then the mail of a new account waits on the server.
  const bool hasIndex = FileExists(data_.inboxFolder + data_.inboxIndex);
  if (!hasIndex && !PathExists(data_.inboxFolder + "*.EML")) return {};
  const ZNString selector = mailbox.folderName == "inbox" ? "" : mailbox.folderName;
  folders_.SetAccount(data_);
  if (!folders_.ReconcileInboxUids(mailbox.serverFolder)) {
    // The inbox alone knows then which mail is here.
    data_.optionFlags |= LkBackgndData::kTrackIdentifiers;
  }
  const Pop3Outcome first = RunPop3Session(selector, mode);
  if (!first.isUnfinished || first.errorCode != Pop3Result::kNone) return first;
  Pop3Outcome second = RunPop3Session(selector, mode);
  second.retrieved |= first.retrieved;
  second.hasUrgentMail |= first.hasUrgentMail;
  return second;
}

Pop3Outcome MailActions::RunPop3Session(const ZNString& selector, Pop3Mode mode) {
  Pop3Handler session(data_, folders_, line_, status_, selector, &log_);
  const ScopedValue<Pop3Handler*> running(popSession_, &session);
  session.RunSession(mode);
  return session.Outcome();
}

void MailActions::ShowPop3Error(const Pop3Outcome& outcome) {
  const std::optional<std::string> text = DescribePop3Error(outcome, data_.password);
  if (text) ShowLater({*text, LoadString(RelayText::kPopErrorTitle) + data_.accountName});
}

// The same trouble at the next check needs no second box, though the server may put it into other words.
// Those stand below the first line.
void MailActions::ShowLater(const ErrorReport& report) {
  const auto trouble = [](const ErrorReport& each) { return each.text.substr(0, each.text.find('\n')); };
  const bool isKnown = std::ranges::any_of(errors_, [&](const ErrorReport& waiting) {
    return waiting.caption == report.caption && trouble(waiting) == trouble(report);
  });
  if (!isKnown) errors_.push_back(report);
}

void MailActions::ShowError(const std::string& text, const std::string& caption) {
  ShowLater({text, caption});
  PostMessage(errorWindow_, kShowErrors, 0, 0);
}

void MailActions::StartTransfer() {
  line_ = platformData_;
  line_.SetHangUp(false);
  observer_.OnTransferStarted();
}

void MailActions::EndTransfer() {
  observer_.OnTransferEnded();
  if (!errors_.empty()) PostMessage(errorWindow_, kShowErrors, 0, 0);
}

void MailActions::ShowErrors() {
  if (isBusy_ || isShowingErrors_) return;  // the end of the transfer or of the box has them next
  const ScopedValue showing(isShowingErrors_, true);
  while (!errors_.empty()) {
    const ErrorReport report = errors_.front();
    errors_.pop_front();
    observer_.ShowErrorBox(report.text, report.caption);
  }
}

void MailActions::LoadAccountData(const AccountDesc& account) {
  data_ = user_.Settings();
  data_.accountName = account.accountName;
  data_.popServer = account.popAccount + "@" + account.popHost;
  data_.popPort = account.popPort;
  data_.password = account.popPassword;
  data_.useApop = account.secure;
  data_.smtpServer = account.smtpHost;
  data_.smtpPort = account.smtpPort;
  data_.senderAddress = account.emailAddress;
  data_.outboxFolder = account.OutboxPath().Path();
  data_.sentMailFolder = account.SentMailPath().Path();
  LoadMailboxData(account);
}

void MailActions::LoadMailboxData(const MailboxDesc& mailbox) {
  const size_t slash = mailbox.folderName.find('/');
  data_.mailboxName = slash == std::string::npos ? mailbox.folderName : mailbox.folderName.substr(slash + 1);
  data_.inboxFolder = mailbox.InboxPath().Path();
  data_.workFolder = mailbox.BckgWorkPath().Path();
  data_.optionFlags &= ~(LkBackgndData::kLeaveOnServer | LkBackgndData::kTrackIdentifiers);
  if (mailbox.leaveOnServer) data_.optionFlags |= LkBackgndData::kLeaveOnServer;
  if (mailbox.leaveOnServer || mailbox.sizeLimitOn) data_.optionFlags |= LkBackgndData::kTrackIdentifiers;
  data_.sizeLimit = mailbox.sizeLimitOn ? mailbox.sizeLimit : std::numeric_limits<int32_t>::max();
}

void MailActions::SendAllMail() {
  if (isBusy_) {
    platformData_.SetHangUp(false);
    return observer_.DeferSend();
  }
  {
    const ScopedValue busy(isBusy_, true);
    StartTransfer();
    SendPendingMail();
    RasHandler::Instance().HangUpIfWanted(platformData_);
  }
  EndTransfer();
}

std::vector<std::string> MailActions::AccountKeys() const {
  std::vector<std::string> keys = {RelayUser::kMainAccount};
  if (const AccountDesc* account = user_.Account()) {
    for (int i = 0; i < account->SubAccountCount(); ++i) keys.push_back(account->SubAccount(i)->key);
  }
  return keys;
}

// What goes wrong with the mail of one account doesn't hold up the others.
void MailActions::SendPendingMail() {
  for (const std::string& key : AccountKeys()) {
    AccountDesc* account = user_.FindAccount(key);
    if (!account || !account->sendPending) continue;
    // First, so that a request during the session counts for the next one.
    account->ClearSendPending();
    if (!SendOutbox(*account)) return;
  }
}

void MailActions::FinishInterruptedSending() {
  if (isBusy_) return;
  {
    const ScopedValue busy(isBusy_, true);  // it may wait for a file
    for (const std::string& key : AccountKeys()) {
      const AccountDesc* account = user_.FindAccount(key);
      if (!account) continue;
      LoadAccountData(*account);
      folders_.SetAccount(data_);
      folders_.FinishInterrupted();
    }
  }
  EndTransfer();
}

// `account` may be gone when the session has begun. False when somebody has stopped the session.
bool MailActions::SendOutbox(const AccountDesc& account) {
  std::string text = LoadString(MailText::kFileError);
  std::string title;
  bool isWell = false;
  bool isAborted = false;
  GuardedCall(kSession, [&] {
    LoadAccountData(account);
    data_.mailboxName.Clear();
    folders_.SetAccount(data_);
    SmtpHandler session(data_, folders_, line_, status_, &log_);
    const ScopedValue<SmtpHandler*> running(smtpSession_, &session);
    isWell = session.Run();
    isAborted = session.WasAborted();
    text = session.ErrorText();
    title = session.Title();
  });
  observer_.OnSessionEnded();
  status_.SetTrayIcon(0);
  if (!isWell && !isAborted) {
    ShowLater({text, title.empty() ? LoadString(RelayText::kSmtpErrorTitle) : title});
  }
  observer_.OnOutboxDone();
  return !isAborted;
}

PopUserVerdict MailActions::VerifyPopUser() {
  if (isBusy_) return kVerifyFailed;
  const Pop3Outcome outcome = RunVerification();
  EndTransfer();
  if (outcome.connectFailed) return kServerNotFound;
  if (outcome.errorCode == Pop3Result::kNone) return kUserAccepted;
  return outcome.errorCode == Pop3Result::kLoginRefused ? kUserRefused : kVerifyFailed;
}

Pop3Outcome MailActions::RunVerification() {
  const ScopedValue busy(isBusy_, true);
  Pop3Outcome outcome = FailedSession();
  LkBackgndData data;
  ZNString server;
  ZNString entryName;
  if (!LkPopUserVerify::ReadUserFile(data.accountName, data.password, server, entryName)) return outcome;
  data.SetPopServer(server);
  // Whoever has no line himself may try an account that has one. Later transfers keep their own entry.
  CsWinPlatformData platformData = platformData_.ShouldDial() ? platformData_ : CsWinPlatformData();
  platformData.SetEntryName(entryName);
  GuardedCall(kSession, [&] {
    Pop3Handler session(data, platformData, status_);
    const ScopedValue<Pop3Handler*> running(popSession_, &session);
    session.RunSession(Pop3Mode::kVerify);
    outcome = session.Outcome();
  });
  status_.SetTrayIcon(0);
  return outcome;
}

void MailActions::Abort() {
  wasAborted_ = true;
  if (popSession_) {
    popSession_->Abort();
  } else if (smtpSession_) {
    smtpSession_->Abort();
  }
}

void MailActions::EndAtOnce() {
  if (popSession_) popSession_->EndAtOnce();
  if (smtpSession_) smtpSession_->EndAtOnce();
}

}  // namespace lark
