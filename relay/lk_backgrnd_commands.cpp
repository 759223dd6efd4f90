#include "prefs/pref_store.h"
#include "relay/guarded_call.h"
#include "relay/lk_backgrnd.h"

namespace lark {

// What the desktop client can tell the relay to do. The answer says only that the command is known.
struct LkBackgrnd::Command {
  uint32_t code;
  void (*run)(LkBackgrnd& relay, uint32_t argument);
  uint32_t answer = 4;
};

const LkBackgrnd::Command LkBackgrnd::kCommands[] = {
    {250, [](LkBackgrnd& relay, uint32_t) { relay.WriteDozoUserData(); }},
    {401, [](LkBackgrnd& relay, uint32_t) { relay.ReloadPrefs(); }, 0},
    {402, [](LkBackgrnd& relay, uint32_t) { relay.LogOut(); }},
    {500, [](LkBackgrnd& relay, uint32_t) { relay.LoginUser(); }},
    {502, [](LkBackgrnd& relay, uint32_t flags) { relay.OnStopRequest(flags); }},
    {BackgrndLkComm::kCheckMail, [](LkBackgrnd& relay, uint32_t) { relay.OnCommand503(); }},
    {504, [](LkBackgrnd& relay, uint32_t) { relay.SendIfAllowed(); }},
    {505, [](LkBackgrnd& relay, uint32_t) { relay.AcknowledgeNotification(); }},
    {506, [](LkBackgrnd& relay, uint32_t) { relay.SetHold(); }},
    {507, [](LkBackgrnd& relay, uint32_t) { relay.ClearHold(); }},
    {508, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailNow(); }},
    {509, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailAlt(); }},
    {510, [](LkBackgrnd& relay, uint32_t) { relay.SendMailNow(); }},
    {513, [](LkBackgrnd& relay, uint32_t) { relay.CheckMailMode3(); }},
    {514, [](LkBackgrnd& relay, uint32_t) { relay.PostIdleStatus(); }},
    {516, [](LkBackgrnd& relay, uint32_t) { relay.CheckSelected(); }},
    {517, [](LkBackgrnd& relay, uint32_t) { relay.SendSelected(); }},
    {518, [](LkBackgrnd& relay, uint32_t) { relay.QuitBackground(); }},
    {519, [](LkBackgrnd& relay, uint32_t) { relay.CheckAndSendSelected(); }},
    {520, [](LkBackgrnd& relay, uint32_t) { relay.WriteCurrentCheckData(); }},
    {521, [](LkBackgrnd& relay, uint32_t) { relay.WriteLoggedUserData(); }},
};

uint32_t LkBackgrnd::OnCommand(uint32_t code, uint32_t argument) {
  constexpr uint32_t kInterfaceVersion = 1500;
  switch (code) {
    case 101: {
      uint32_t answer = MailActions::kVerifyFailed;
      GuardedCall("command 101", [&] { answer = actions_.VerifyPopUser(); });
      return answer;
    }
    case 400:
      return IsLoggedIn() ? 300 : 301;
    case 512:
      return IsIdle() ? 1 : 0;
    case 515:
      return kInterfaceVersion;
    default:
      break;
  }
  for (const Command& command : kCommands) {
    if (command.code != code) continue;
    GuardedCall("command " + std::to_string(code), [&] { command.run(*this, argument); });
    return command.answer;
  }
  return 0;
}

void LkBackgrnd::OnStopRequest(uint32_t flags) {
  constexpr uint32_t kStop = 1;
  constexpr uint32_t kQuit = 2;
  constexpr uint32_t kLogOut = 4;
  if (flags & kStop && actions_.IsBusy()) deferred_ |= kDeferredStop;
  if (flags & kLogOut) {
    if (actions_.IsBusy()) {
      deferred_ |= kDeferredLogOut;
    } else {
      LogOutAfterStop();
    }
  }
  if (flags & kQuit) {
    isQuitRequested_ = true;
    PostMessage(mainWindow_, kWmClose, 0, 0);
  }
}

void LkBackgrnd::CheckAllAccounts(Pop3Mode mode) {
  if (AccountDesc* account = user_.Account()) account->SelectForCheck({});
  actions_.CheckAllMail(mode);
}

// Everything that a general check covers, and then the outbox over the same connection.
void LkBackgrnd::OnCommand503() {
  if (AccountDesc* account = user_.Account()) account->SelectForCheck({});
  const bool sendsAfterCheck = user_.Settings().HasOption(LkBackgndData::kSendWithCheck);
  platformData_.SetHangUp(!sendsAfterCheck);
  if (CheckMailAlt() && sendsAfterCheck) SendMailNow();
}

void LkBackgrnd::SendIfAllowed() {
  if (isOnline_ && !user_.Settings().HasOption(LkBackgndData::kSendWithCheck)) SendMailNow();
}

void LkBackgrnd::AcknowledgeNotification() {
  if (actions_.IsBusy()) {
    deferred_ |= kDeferredAcknowledge;
    return;
  }
  notice_.Acknowledge();
  if (!isOnline_) StopCheckTimer();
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
  const SelectionList entries = std::exchange(selectedEntries_, {});
  if (AccountDesc* account = user_.Account()) account->SelectForCheck(entries);
  bool isWhole = false;
  RunOnline([&] { isWhole = actions_.CheckAllMail(Pop3Mode::kCheck); });
  return isWhole;
}

void LkBackgrnd::SendMailNow() {
  platformData_.SetHangUp(true);
  platformData_.SetDialUp(true);
  const SelectionList entries = std::exchange(selectedEntries_, {});
  if (AccountDesc* account = user_.Account()) account->SelectForSend(entries);
  RunOnline([this] { actions_.SendAllMail(); });
}

// Who works offline is online only for as long as the transfer takes, unless he changes that meanwhile.
void LkBackgrnd::RunOnline(const std::function<void()>& transfer) {
  if (isOnline_) return transfer();
  SetOnline(true);
  isOnlineForTransfer_ = true;
  transfer();
  if (isOnlineForTransfer_) SetOnline(false);
}

void LkBackgrnd::CheckSelected() {
  if (TakeSelection()) CheckMailAlt();
}

void LkBackgrnd::SendSelected() {
  if (!TakeSelection()) return;
  user_.Account()->SelectFromList(selectedEntries_);
  SendMailNow();
}

void LkBackgrnd::CheckAndSendSelected() {
  if (!TakeSelection()) return;
  const SelectionList entries = selectedEntries_;
  user_.Account()->SelectFromList(entries);
  if (!CheckMailAlt()) return;
  selectedEntries_ = entries;
  SendMailNow();
}

// Each selection of the client counts once. False when there is none, or nobody whose accounts it could mean.
bool LkBackgrnd::TakeSelection() {
  if (!blocks_.selection.Event().Wait(std::chrono::milliseconds(0))) return false;
  std::optional<SelectionList> selection = ReadSelection(blocks_.selection);
  if (!selection || CopyLoggedUserName().IsEmpty()) return false;
  user_.BuildFolderTable();
  selectedEntries_ = std::move(*selection);
  return true;
}

void LkBackgrnd::QuitBackground() {
  StopTransfer(false, false);
  display_.SetTrayIcon(0);
}

void LkBackgrnd::WriteCurrentCheckData() {
  const LkBackgndData& data = actions_.IsBusy() ? actions_.CurrentData() : user_.Settings();
  std::string text = data.accountName;
  if (!data.mailboxName.empty()) text += "(" + data.mailboxName + ")";
  blocks_.currentCheck.Write(text);
}

void LkBackgrnd::WriteLoggedUserData() { blocks_.loggedUser.Write(CopyLoggedUserName().View()); }
void LkBackgrnd::WriteDozoUserData() { blocks_.tickerUser.Write(CopyLoggedUserName().View()); }

}  // namespace lark
