/*
 * Holds the relay's life from its windows to its end: it joins or starts the client, serves
 * messages and hangs up when the loop is over. Requests put off during a transfer are bits in
 * deferred_, which RunDeferredRequests takes out once actions_ is free. A tick looks for due
 * checks and moves the announcement of new mail along. StopTransfer can be entered again while it
 * is still stopping, and isStopping_ tells the two calls apart.
 */
#include "relay/lk_backgrnd.h"

#include <QCoreApplication>
#include <cstdlib>
#include <exception>
#include <utility>

#include "foundation/mac_date.h"
#include "net/ras_handler.h"
#include "platform/message_queue.h"
#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/windows.h"
#include "relay/guards.h"
#include "relay/relay_texts.h"

namespace lark {

// Members are built in the order of the class, so client_ and mainWindow_ are there when display_
// is given them.
LkBackgrnd::LkBackgrnd()
    : client_([this](RelayCommand code, uint32_t argument) { return OnCommand(code, argument); }),
      mainWindow_(CreateMessageWindow(
          LoadString(RelayText::kMainWindowClass), LoadString(RelayText::kProgramName),
          [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
            // This stays the answer when the procedure fails with an exception.
            uint32_t result = 0;
            GuardedCall("main window", [&] { result = MainWndProc(window, message, wParam, lParam); });
            return result;
          })),
      display_(mainWindow_, client_, [this] { return IdleIcon(); }) {
  if (QCoreApplication::instance()) {
    menu_ = std::make_unique<TrayMenu>(mainWindow_);
    display_.SetMenu(menu_->Menu());
  }
  isReady_ = client_.IsReady() && mainWindow_ != kNoWindow && timer_.IsReady();
}

LkBackgrnd::~LkBackgrnd() {
  // A relay that never became ready doesn't tell the ticker that it closes.
  if (isReady_) BackgrndLkComm::NotifyTickerClosing();
  // Done here because the window's procedure uses members, which are still alive in the
  // destructor's body.
  if (mainWindow_ != kNoWindow) DestroyWindow(mainWindow_);
}

int LkBackgrnd::Run() {
  constexpr Accelerator kKeys[] = {
      {15, static_cast<uint32_t>(MenuCommand::kOpenClientByKey)},  // Ctrl+O
      {1, static_cast<uint32_t>(MenuCommand::kAcknowledge)},       // Ctrl+A
  };
  SendSessionEndTo(mainWindow_);
  // Qt ends the program within a call when the X server is gone. A dialled line goes down all the same.
  static LkBackgrnd* running = nullptr;
  // The static value registers the handler once, however often Run is called. The handler can
  // capture nothing, so it finds the relay through the static pointer.
  [[maybe_unused]] static const int registered = std::atexit([] {
    if (running) running->HangUp();
  });
  // The pointer goes back to its former value on every return, so an exit after that doesn't reach
  // for a relay that is gone.
  const ScopedValue here(running, this);

  if (client_.ClientWindowExists()) {
    // Only a client that was there already is attached here. After starting one, Run goes straight
    // on to its messages.
    if (client_.AttachClient()) LoginUser();
  } else if (!BackgrndLkComm::StartClient()) {
    MessageBox(kNoWindow, LoadString(RelayText::kClientNotFound), LoadString(RelayText::kProgramName),
               kBoxIconExclamation);
    return 1;
  }
  Message message;
  while (GetMessage(message)) {
    if (!TranslateAccelerator(mainWindow_, kKeys, message)) DispatchMessage(message);
  }
  HangUp();
  return static_cast<int>(message.wParam);
}

bool LkBackgrnd::TakeDeferred(Deferred request) {
  // The bit is cleared and its old state returned in one step. With deferred_ at 0x0C, taking
  // kDeferredSend (0x04) leaves 0x08 and answers true; taking it again answers false.
  return std::exchange(deferred_, deferred_ & ~request) & request;
}

void LkBackgrnd::RunDeferredRequests() {
  if (actions_.IsBusy()) return;  // the end of this transfer asks again
  TakeDeferred(kDeferredStop);    // the transfer that it meant has ended
  // Each bit is cleared before its action runs, so a request that is put off again during the
  // action isn't lost.
  if (TakeDeferred(kDeferredLogOut)) LogOutAfterStop();
  if (TakeDeferred(kDeferredAcknowledge)) AcknowledgeNotification();
  if (TakeDeferred(kDeferredSend)) SendPendingMail();
  if (TakeDeferred(kDeferredCheck)) {
    platformData_.SetHangUp(true);
    CheckMailAlt();
  }
  if (TakeDeferred(kDeferredReload)) ReloadPrefs();
}

void LkBackgrnd::StartCheckTimer() {
  // The item doubles as the sign that the timer runs, so a second start adds no second tick.
  if (checkItem_) return;
  checkItem_ = timer_.AddItem([this] { GuardedCall("tick", [this] { OnTick(); }); }, NewMailNotice::kTick);
}

void LkBackgrnd::StopCheckTimer() {
  if (isOnline_ || notice_.IsPending() || boxes_.IsErrorBoxShown()) return;
  // The pointer is emptied along with the removal, so a later start adds a new item.
  if (checkItem_) timer_.RemoveItem(std::exchange(checkItem_, nullptr));
}

void LkBackgrnd::OnTick() {
  // Due checks are looked for even under an error box. While the box is shown, the tick then only
  // counts it down and the notice waits.
  CheckIfDue();
  if (boxes_.IsErrorBoxShown()) return boxes_.CountDown();
  if (!actions_.IsBusy()) notice_.Tick(isOnline_);
}

void LkBackgrnd::CheckIfDue() {
  AccountDesc* account = user_.Account();
  if (!account) return;
  // Marked even during a transfer or a hold, so that an account that comes due meanwhile is
  // remembered.
  if (WorksOnline()) account->MarkDueByTime();
  // Leaving here also skips the idle status, which would otherwise cover the reports of a running
  // transfer.
  if (actions_.IsBusy() || isOnHold_) return;
  const uint32_t due = account->NextCheckTime();
  // A due time of 0 means that no check is planned, so it mustn't be taken for one long past.
  if (WorksOnline() && due != 0 && GetMacEpochTime() >= due) {
    platformData_.SetDialUp(true);
    platformData_.SetHangUp(false);
    account->SelectUnscheduled();
    if (actions_.CheckAllMail(Pop3Mode::kCheck)) SendMailNow();
  }
  // Sent on idle ticks even when nothing was due, so a client that came later soon learns the
  // time.
  PostIdleStatus();
}

void LkBackgrnd::NotifyAfterCheck(bool isUrgent) {
  client_.PostIfClientPresent(ClientCommand::kMailArrived);
  // Started before the notice, which needs ticks even when the user works offline.
  StartCheckTimer();
  notice_.NotifyNewMail(isUrgent, isOnline_);
  client_.PostIfClientPresent(ClientCommand::kNotificationDone);
}

// The time of the next check, or that there is none.
void LkBackgrnd::PostIdleStatus() {
  const AccountDesc* account = user_.Account();
  if (!account || !WorksOnline()) return client_.PostToClient(kStatusOffline, 0, 0);
  const uint32_t due = account->NextCheckTime();
  // The lower half goes first, the order in which PostToClient joins the two again.
  client_.PostToClient(kStatusNextCheck, static_cast<uint16_t>(due), static_cast<uint16_t>(due >> 16));
}

uint16_t LkBackgrnd::IdleIcon() const {
  // The condition covers both tests, so pending news shows its icon even when the relay is
  // offline.
  return isOnline_ || notice_.IsPending() ? notice_.Icon() : kIconOffline;
}

void LkBackgrnd::ShowErrorBox(const std::string& text, const std::string& caption) {
  const std::chrono::minutes patience{user_.Settings().errorBoxTimeout};
  // The box's countdown runs on ticks, so they have to be there before it opens. Afterwards they
  // end unless something else needs them.
  StartCheckTimer();
  boxes_.ShowErrorBox(text, caption, kBoxTaskModal, patience);
  StopCheckTimer();
}

// True when a session was under way and has been stopped.
bool LkBackgrnd::StopTransfer(bool goOffline, bool ask) {
  // False when this call comes while an earlier one is still stopping. Such a call doesn't ask
  // again but has the session end at once.
  const bool isFirst = !isStopping_;
  const bool isRunning = actions_.IsSessionRunning();
  if (isRunning && !isFirst) actions_.EndAtOnce();
  if (isRunning && isFirst) {
    if (ask && MessageBox(kNoWindow, LoadString(RelayText::kAskToStop), LoadString(RelayText::kProgramName),
                          kBoxYesNo | kBoxIconQuestion | kBoxTaskModal) != kAnswerYes) {
      // A refusal leaves everything as it was: the relay stays online and the waiting requests are
      // kept.
      return false;
    }
    // Set before Abort, so that a call arriving during it knows that it isn't the first.
    isStopping_ = true;
    UpdateMenuItems();
    actions_.Abort();
  }
  if (goOffline) {
    SetOnline(false);
    ChangeOnlineSetting(true);
  }
  user_.DropRequests();
  // Only checks and sends are dropped, while a log-out, an acknowledgement or a reload still
  // waits: 0x2C becomes 0x20.
  deferred_ &= ~(kDeferredCheck | kDeferredSend);
  HangUp();
  // An inner call leaves the flag to the outer one, which is still at work.
  if (isFirst) isStopping_ = false;
  UpdateMenuItems();
  return isRunning && isFirst;
}

// To be called when nothing more is to go over a dialled line.
void LkBackgrnd::HangUp() {
  // Set first because HangUpIfWanted is handed this data. It overrides the false that an automatic
  // check has put there.
  platformData_.SetHangUp(true);
  RasHandler::Instance().HangUpIfWanted(platformData_);
}

int AppMain() {
  try {
    RuntimeFolder();  // without it, nobody could tell whether another relay runs
  } catch (const std::exception& error) {
    MessageBox(kNoWindow, LoadString(RelayText::kCantInitialize) + "\n\n" + error.what(),
               LoadString(RelayText::kProgramName), kBoxIconExclamation);
    return 1;
  }
  auto instance = NamedMutex::Create("RUVOD20_ODOVI", true);
  if (instance && instance->Existed()) {
    instance.reset();  // the box may stay open for longer than the other relay runs
    MessageBox(kNoWindow, LoadString(RelayText::kAlreadyRunning), LoadString(RelayText::kErrorTitle),
               kBoxIconError);
    return 1;
  }
  // The mutex was declared earlier and so outlives the relay. A relay that isn't ready ends with 1
  // and shows no box here.
  LkBackgrnd relay;
  return relay.IsReady() ? relay.Run() : 1;
}

}  // namespace lark
