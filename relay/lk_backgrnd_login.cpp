#include <utility>

#include "platform/clock.h"
#include "platform/message_queue.h"
#include "prefs/data_folders.h"
#include "prefs/lk_prefs_data.h"
#include "prefs/pref_store.h"
#include "relay/guards.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_texts.h"

namespace lark {

using std::chrono::milliseconds;

// Empty when the client gives no answer that could be a user.
std::string LkBackgrnd::AskClientForLoggedUser() {
  constexpr milliseconds kPatience{30000};
  constexpr milliseconds kStep{50};
  constexpr milliseconds kBeforeAskingAgain{500};
  const ScopedValue asking(isAskingForUser_, true);
  TEvent& isWritten = blocks_.loggedUser.Event();
  isWritten.Reset();
  if (!client_.PostIfClientPresent(ClientCommand::kWriteLoggedUser)) return {};
  const uint32_t start = GetTickCount();
  bool hasAskedAgain = false;
  while (!isWritten.Wait(kStep)) {
    const uint32_t waited = GetTickCount() - start;
    if (waited >= kPatience.count() || !client_.ClientWindowExists()) return {};
    // A client that has sent a command, and waits for that, hears only what is sent to it.
    if (waited >= kBeforeAskingAgain.count() && !std::exchange(hasAskedAgain, true)) {
      client_.Send(static_cast<uint32_t>(ClientCommand::kWriteLoggedUser), 0);
    }
    // Answers what the client itself waits for, and leaves all other messages for later.
    PeekMessage(Peek::kKeep);
  }
  return ReadUserName(blocks_.loggedUser).value_or("");
}

// Takes over the client's current user, whoever was there before.
void LkBackgrnd::LoginUser() {
  if (isAskingForUser_) return;  // the login that is under way will do
  // A log-off that waits for the end of a transfer was meant for the user before.
  if (TakeDeferred(kDeferredLogOut)) AcknowledgeNotification();
  const std::string user = AskClientForLoggedUser();
  // The transfers that wait were asked for by him, too.
  if (CopyLoggedUserName() != user) deferred_ &= ~(kDeferredCheck | kDeferredSend);
  SetLoggedUserName(std::string_view(user));
  if (user.empty() || !LoadUser()) {
    LkPrefsData::Destroy();
    user_.Forget();
    LogOut();
    if (!user.empty())
      actions_.ShowError(LoadString(RelayText::kSettingsUnreadable), LoadString(RelayText::kErrorTitle));
    return;
  }
  isLoggedIn_ = true;
  GuardedCall("outbox", [this] { actions_.FinishInterruptedSending(); });
  actions_.OnLogIn();
  if (isLoggedIn_) FollowOnlineSetting();  // he may have left while the outbox waited for a file
}

// What is under way comes to its end, but nothing more of the user's begins.
void LkBackgrnd::LogOut() {
  isLoggedIn_ = false;
  SetOnline(false);
  deferred_ &= ~(kDeferredCheck | kDeferredSend);
  if (AccountDesc* account = user_.Account()) account->ClearPendingChecks(true);
  if (!actions_.IsBusy()) HangUp();  // what was put off may have kept the line
}

void LkBackgrnd::LogOutAfterStop() {
  AcknowledgeNotification();
  LogOut();
}

// False when the user's settings are damaged or out of reach; then those from before stay.
bool LkBackgrnd::LoadUser() {
  LkPrefsData::Destroy();
  GuardedCall("preferences", [] { LkPrefsData::Create(); });
  bool isLoaded = false;
  GuardedCall("user", [&] { isLoaded = user_.BuildFolderTable(); });
  if (!isLoaded) return false;
  platformData_ = {};  // forgets what was switched on or off under the settings before
  platformData_.LoadDefaults(user_.Settings().optionFlags, user_.DialUpEntry());
  return true;
}

void LkBackgrnd::ReloadUserData() {
  if (!isLoggedIn_) return;
  if (!LoadUser()) {
    return actions_.ShowError(LoadString(RelayText::kSettingsUnreadable), LoadString(RelayText::kErrorTitle));
  }
  if (WorksOnline() == user_.WorksOffline()) FollowOnlineSetting();
}

void LkBackgrnd::FollowOnlineSetting() {
  SetOnline(!user_.WorksOffline());
  if (!isOnline_) return;
  PostMenuCommand(MenuCommand::kCheckMail);
  PostMenuCommand(MenuCommand::kSendMail);
}

// Tells the client, which stores the setting.
void LkBackgrnd::ChangeOnlineSetting(bool offline) {
  if (user_.WorksOffline() == offline) return;
  GuardedCall("user", [&] { user_.SetWorkOffline(offline); });
  client_.PostIfClientPresent(ClientCommand::kOnlineSettingChanged);
}

void LkBackgrnd::SetOnline(bool on) {
  isOnline_ = on;
  isOnlineForTransfer_ = false;
  if (on) {
    StartCheckTimer();
    finger_.Start();
  } else {
    StopCheckTimer();
    finger_.Stop();
  }
  display_.SetTrayIcon(on ? 0 : kIconOffline);
  UpdateMenuItems();
}

}  // namespace lark
