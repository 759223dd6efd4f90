/*
 * Turns the numbers that the desktop client sends into work for the relay, and into an answer for
 * the client. OnCommand answers questions about the state itself and looks everything else up in
 * kCommands, whose entries call the relay's methods. A list of picked accounts travels through
 * selectedEntries_: TakeSelection fills it, and CheckMailAlt or SendMailNow empties it again.
 * Requests that can't be met during a transfer leave a bit in deferred_, and RunOnline lets a
 * transfer run for a user who works offline.
 */
#include "prefs/pref_store.h"
#include "relay/guards.h"
#include "relay/lk_backgrnd.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

// Whether the user wants the rest of a message that lies there in part.
bool HoldsRequest(const MailboxDesc& mailbox) {
  bool isFound = false;
  BaseDirFile index(mailbox.InboxPath().Path(), "DFile");
  if (!index.Open(kOpenRead | kOpenBinary)) return false;
  // The walk has to stop at the first hit: isFound is set anew for each record, so a later one
  // without a request would turn it back to false.
  index.ForEachRecord(kFirstDirRecord, [&](const DirectoryRecord& record, int64_t) {
    isFound = record.GetState() != DirectoryRecord::kFree && record.Has(DirectoryRecord::kFetchWhole) &&
              !record.GetUid().empty();
    return !isFound;
  });
  return isFound;
}

// Adds to the choice already made, mailbox by mailbox and down through the nested accounts. An
// account that the general choice left out is checked if its inbox holds a request, and one that
// was chosen stays so without a request.
void SelectRequested(AccountDesc& account) {
  account.checkPending |= HoldsRequest(account);
  for (int i = 0; i < account.SubMailboxCount(); ++i) {
    account.SubMailbox(i)->checkPending |= HoldsRequest(*account.SubMailbox(i));
  }
  for (int i = 0; i < account.SubAccountCount(); ++i) SelectRequested(*account.SubAccount(i));
}

}  // namespace

// What the desktop client can tell the relay to do. The answer says only that the command is known.
struct LkBackgrnd::Command {
  RelayCommand code;
  // A plain function pointer, so the entries of the table must be lambdas without a capture; the
  // relay comes in as an argument.
  void (*run)(LkBackgrnd& relay, uint32_t argument);
  uint32_t answer = 4;
};

const LkBackgrnd::Command LkBackgrnd::kCommands[] = {
    {RelayCommand::kWriteTickerUser, [](LkBackgrnd& relay, uint32_t) { relay.WriteDozoUserData(); }},
    {RelayCommand::kReloadPrefs, [](LkBackgrnd& relay, uint32_t) { relay.ReloadPrefs(); }, 0},
    {RelayCommand::kLogOut, [](LkBackgrnd& relay, uint32_t) { relay.LogOut(); }},
    {RelayCommand::kLogIn, [](LkBackgrnd& relay, uint32_t) { relay.LoginUser(); }},
    {RelayCommand::kStopRequest, [](LkBackgrnd& relay, uint32_t flags) { relay.OnStopRequest(flags); }},
    {RelayCommand::kCheckAndSend, [](LkBackgrnd& relay, uint32_t) { relay.OnCommand503(); }},
    {RelayCommand::kSendIfAllowed, [](LkBackgrnd& relay, uint32_t) { relay.SendIfAllowed(); }},
    {RelayCommand::kAcknowledge, [](LkBackgrnd& relay, uint32_t) { relay.AcknowledgeNotification(); }},
    {RelayCommand::kSetHold, [](LkBackgrnd& relay, uint32_t) { relay.SetHold(); }},
    {RelayCommand::kClearHold, [](LkBackgrnd& relay, uint32_t) { relay.ClearHold(); }},
    {RelayCommand::kFetchRequested, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailNow(); }},
    {RelayCommand::kCheckMail, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailAlt(); }},
    {RelayCommand::kSendMail, [](LkBackgrnd& relay, uint32_t) { relay.SendMailNow(); }},
    {RelayCommand::kCheckInbox, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailMode3(); }},
    {RelayCommand::kReportStatus, [](LkBackgrnd& relay, uint32_t) { relay.PostIdleStatus(); }},
    {RelayCommand::kCheckSelected, [](LkBackgrnd& relay, uint32_t) { relay.CheckSelected(); }},
    {RelayCommand::kSendSelected, [](LkBackgrnd& relay, uint32_t) { relay.SendSelected(); }},
    {RelayCommand::kStopTransfer, [](LkBackgrnd& relay, uint32_t) { relay.QuitBackground(); }},
    {RelayCommand::kCheckAndSendSelected, [](LkBackgrnd& relay, uint32_t) { relay.CheckAndSendSelected(); }},
    {RelayCommand::kWriteCurrentCheck, [](LkBackgrnd& relay, uint32_t) { relay.WriteCurrentCheckData(); }},
    {RelayCommand::kWriteLoggedUser, [](LkBackgrnd& relay, uint32_t) { relay.WriteLoggedUserData(); }},
};

uint32_t LkBackgrnd::OnCommand(RelayCommand code, uint32_t argument) {
  constexpr uint32_t kInterfaceVersion = 1500;
  switch (code) {
    case RelayCommand::kVerifyPopUser: {
      // Stands if the call ends before it has a result.
      uint32_t answer = kVerifyFailed;
      GuardedCall("verification", [&] { answer = actions_.VerifyPopUser(); });
      return answer;
    }
    case RelayCommand::kIsLoggedIn:
      return IsLoggedIn() ? kLoggedIn : kNobodyLoggedIn;
    case RelayCommand::kIsIdle:
      return IsIdle() ? 1 : 0;
    case RelayCommand::kInterfaceVersion:
      return kInterfaceVersion;
    default:
      break;
  }
  for (const Command& command : kCommands) {
    if (command.code != code) continue;
    // The fixed answer goes back once the method has returned, whether it did the work, put it off
    // or found nobody logged in.
    GuardedCall("command " + std::to_string(static_cast<uint32_t>(code)),
                [&] { command.run(*this, argument); });
    return command.answer;
  }
  return 0;
}

// The flags are independent, and one call may carry several. A plain stop counts during a transfer
// and is dropped otherwise, while a log-out happens at once when nothing runs and is noted in
// deferred_ when something does.
void LkBackgrnd::OnStopRequest(uint32_t flags) {
  if (flags & kStop && actions_.IsBusy()) deferred_ |= kDeferredStop;
  if (flags & kStopAndLogOut) {
    if (actions_.IsBusy()) {
      deferred_ |= kDeferredLogOut;
    } else {
      LogOutAfterStop();
    }
  }
  if (flags & kQuit) {
    isQuitRequested_ = true;
    // Posted rather than sent, so that this call can return its answer first.
    PostMessage(mainWindow_, kWmClose, 0, 0);
  }
}

void LkBackgrnd::CheckAllAccounts(Pop3Mode mode) {
  if (!isLoggedIn_) return;
  if (AccountDesc* account = user_.Account()) {
    account->SelectForCheck({});
    if (mode == Pop3Mode::kRequestedOnly) SelectRequested(*account);
  }
  actions_.CheckAllMail(mode);
}

// Everything that a general check covers, and then the outbox over the same connection.
void LkBackgrnd::OnCommand503() {
  if (!isLoggedIn_) return;
  if (AccountDesc* account = user_.Account()) account->SelectForCheck({});
  // Read once, before the check: somebody else may log in during the transfer and bring other
  // settings, and keeping the line must agree with the decision to send.
  const bool sendsAfterCheck = user_.Settings().HasOption(LkBackgndData::kSendWithCheck);
  platformData_.SetHangUp(!sendsAfterCheck);
  if (CheckMailAlt() && sendsAfterCheck) SendMailNow();
}

// With kSendWithCheck set, the mail goes out after a check instead, in OnCommand503.
void LkBackgrnd::SendIfAllowed() {
  if (isOnline_ && !user_.Settings().HasOption(LkBackgndData::kSendWithCheck)) SendMailNow();
}

void LkBackgrnd::AcknowledgeNotification() {
  if (actions_.IsBusy()) {
    deferred_ |= kDeferredAcknowledge;
    return;
  }
  notice_.Acknowledge();
  StopCheckTimer();
}

void LkBackgrnd::ReloadPrefs() {
  if (actions_.IsBusy()) {
    deferred_ |= kDeferredReload;
    return;
  }
  ReloadUserData();
  PostIdleStatus();
}

// False when somebody has stopped it.
bool LkBackgrnd::CheckMailAlt() {
  // Emptied before the test for a user, so that no list stays behind for a later check, whichever
  // way this ends.
  const SelectionList entries = std::exchange(selectedEntries_, {});
  if (!isLoggedIn_) return false;
  user_.Account()->SelectForCheck(entries);
  bool isWhole = false;
  RunOnline([&] { isWhole = actions_.CheckAllMail(Pop3Mode::kCheck); });
  return isWhole;
}

void LkBackgrnd::SendMailNow() {
  const SelectionList entries = std::exchange(selectedEntries_, {});
  if (!isLoggedIn_) return;
  user_.Account()->SelectForSend(entries);
  SendPendingMail();
}

void LkBackgrnd::SendPendingMail() {
  platformData_.SetHangUp((deferred_ & kDeferredCheck) == 0);  // a check that was put off comes next
  platformData_.SetDialUp(true);
  RunOnline([this] { actions_.SendAllMail(); });
}

// Who works offline is online only for as long as the transfer takes, unless he changes that meanwhile.
void LkBackgrnd::RunOnline(const std::function<void()>& transfer) {
  if (isOnline_) return transfer();
  SetOnline(true);
  // Set after SetOnline, which clears it. If the user changes his setting during the transfer,
  // that goes through SetOnline as well and clears it again, so his new choice is left alone
  // below.
  isOnlineForTransfer_ = true;
  transfer();
  if (isOnlineForTransfer_) SetOnline(false);
}

void LkBackgrnd::CheckSelected() {
  if (TakeSelection()) CheckMailAlt();
}

void LkBackgrnd::SendSelected() {
  if (!TakeSelection()) return;
  // Must come before SendMailNow, which takes selectedEntries_ away.
  user_.Account()->SelectFromList(selectedEntries_);
  SendMailNow();
}

void LkBackgrnd::CheckAndSendSelected() {
  if (!TakeSelection()) return;
  // CheckMailAlt empties the member, so the send needs a copy, which is put back once the check is
  // through.
  const SelectionList entries = selectedEntries_;
  user_.Account()->SelectFromList(entries);
  // Keeps the line up between the check and the send; SendPendingMail then settles anew whether to
  // hang up.
  platformData_.SetHangUp(false);
  if (!CheckMailAlt()) return;
  selectedEntries_ = entries;
  SendMailNow();
}

// Each selection of the client counts once. False when there is none, or nobody whose accounts it could mean.
bool LkBackgrnd::TakeSelection() {
  // Waiting for no time at all just asks whether the client has left a list, and doesn't hold up
  // the relay if it hasn't.
  if (!blocks_.selection.Event().Wait(std::chrono::milliseconds(0))) return false;
  std::optional<SelectionList> selection = ReadSelection(blocks_.selection);
  if (!selection || !isLoggedIn_) return false;
  user_.BuildFolderTable();
  selectedEntries_ = std::move(*selection);
  return true;
}

void LkBackgrnd::QuitBackground() {
  StopTransfer(false, false);
  display_.SetTrayIcon(0);
}

void LkBackgrnd::WriteCurrentCheckData() {
  // During a transfer the data are those of the transfer, which may still belong to the user
  // before. The account "ann Lee" with the mailbox "inbox" gives "ann Lee(inbox)"; without a
  // mailbox name the brackets are left out.
  const LkBackgndData& data = actions_.IsBusy() ? actions_.CurrentData() : user_.Settings();
  std::string text = data.accountName;
  if (!data.mailboxName.empty()) text += "(" + data.mailboxName + ")";
  blocks_.currentCheck.Write(text);
}

void LkBackgrnd::WriteLoggedUserData() { blocks_.loggedUser.Write(CopyLoggedUserName().View()); }
void LkBackgrnd::WriteDozoUserData() { blocks_.tickerUser.Write(CopyLoggedUserName().View()); }

}  // namespace lark
