/*
 * Brings up the dial-up line that a connection's settings ask for, and tells those who wait how
 * the dialling went. RasConnection handles the line of one entry; the single RasHandler holds the
 * current one and a queue of waiters. EnsureConnected either answers at once or queues the waiter,
 * and the dial-up service's reports then empty the queue. The queue holds plain pointers, so a
 * waiter must be forgotten before it is deleted.
 */
#include "net/ras_handler.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "net/net_texts.h"
#include "platform/message_box.h"
#include "platform/text_tables.h"
#include "platform/windows.h"

namespace lark {
namespace {

constexpr std::chrono::seconds kHangUpPatience{5};
constexpr std::chrono::milliseconds kBetweenLooks{10};

bool UserWantsDirectConnection() {
  return MessageBox(kNoWindow, LoadString(NetText::kAskForDirectConnection), LoadString(NetText::kAttention),
                    kBoxYesNo | kBoxIconInformation) == kAnswerYes;
}

struct DialError {
  uint32_t code;
  NetText text;
};
// A code without a row gets the general text: 676 gives kLineBusy, while 600 gives kDialFailed.
constexpr DialError kDialErrors[] = {
    {602, NetText::kModemBusy}, {676, NetText::kLineBusy},  {677, NetText::kVoiceAnswered},
    {678, NetText::kNoAnswer},  {679, NetText::kNoCarrier}, {680, NetText::kNoDialtone},
};

NetText TextOfDialError(uint32_t code) {
  const auto* error = std::find_if(std::begin(kDialErrors), std::end(kDialErrors),
                                   [code](const DialError& candidate) { return candidate.code == code; });
  return error == std::end(kDialErrors) ? NetText::kDialFailed : error->text;
}

}  // namespace

RasConnection::DialResult RasConnection::Dial(const DialupNotifier& notifier) {
  static bool connectsDirectly = false;  // as long as the service is missing
  // A yes is remembered for all RasConnection objects, because the variable is static: the next
  // Dial finds it true and skips the question. Once the library is loaded, it falls back to false.
  connectsDirectly = !library_.IsLoaded() && (connectsDirectly || UserWantsDirectConnection());
  if (!library_.IsLoaded()) return connectsDirectly ? DialResult::kOk : DialResult::kRefused;
  if (const DialupHandle active = FindActiveLine(); active != kNoDialup) {
    const uint32_t state = ConnectState(active);
    if (state == kDialupConnected) {
      // Kept apart from dialled_, so that HangUp leaves a line alone that this object did not
      // start.
      found_ = active;
      return DialResult::kOk;
    }
    // Neither up nor down means that the line is changing its state, and dialling now would
    // interfere.
    if (state != kDialupDisconnected) return DialResult::kInUse;
    HangUpAndWait(active);
  }
  if (!hasLoadedParameters_) {
    // Without stored parameters the name of the entry has to do.
    bool hasPassword = false;
    hasLoadedParameters_ = library_.GetEntryDialParams(parameters_, hasPassword) == 0;
  }
  // Success needs a handle too, since reports and hanging up both go by it.
  const bool isDialling = library_.Dial(parameters_, notifier, dialled_) == 0 && dialled_ != kNoDialup;
  return isDialling ? DialResult::kOk : DialResult::kRefused;
}

bool RasConnection::IsConnected() const {
  return !library_.IsLoaded() || ConnectState(dialled_) == kDialupConnected ||
         ConnectState(found_) == kDialupConnected;
}

void RasConnection::HangUp() {
  if (dialled_ != kNoDialup) HangUpAndWait(std::exchange(dialled_, kNoDialup));
}

DialupHandle RasConnection::FindActiveLine() const {
  std::vector<DialupConnection> lines;
  if (library_.EnumConnections(lines) != 0) return kNoDialup;
  const auto line = std::find_if(lines.begin(), lines.end(), [this](const DialupConnection& candidate) {
    return candidate.entryName == EntryName();
  });
  return line == lines.end() ? kNoDialup : line->handle;
}

uint32_t RasConnection::ConnectState(DialupHandle line) const {
  DialupStatus status;
  // No handle and a failed query both count as disconnected, so IsConnected can ask about either
  // handle without checking it.
  const bool isKnown = line != kNoDialup && library_.GetConnectStatus(line, status) == 0;
  return isKnown ? status.state : kDialupDisconnected;
}

void RasConnection::HangUpAndWait(DialupHandle line) const {
  library_.HangUp(line);
  const auto end = std::chrono::steady_clock::now() + kHangUpPatience;
  DialupStatus status;
  // Ends when the handle is no longer known or the patience is over. The thread sleeps between
  // looks and serves no messages here.
  while (library_.GetConnectStatus(line, status) == 0 && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(kBetweenLooks);
  }
}

RasHandler& RasHandler::Instance() {
  // Never destroyed: a late call of the dial-up service must find it.
  static RasHandler& handler = *new RasHandler;
  return handler;
}

RasHandler::Outcome RasHandler::EnsureConnected(const CsWinPlatformData& settings, DialWaiter& waiter) {
  // Settings that ask for no dialling need no line, so the caller can go ahead.
  if (!settings.ShouldDial()) return Outcome::kConnected;
  // A line that is up is used as it is; entry names are compared only when it is down.
  if (connection_ && connection_->IsConnected()) return Outcome::kConnected;
  if (connection_ && connection_->EntryName() != settings.EntryName()) HangUpNow();
  if (!connection_) connection_ = std::make_shared<RasConnection>(settings.EntryName());

  // Dial may pump messages, and a HangUpNow during them drops connection_. This copy keeps the
  // object alive until the end.
  const std::shared_ptr<RasConnection> connection = connection_;
  const RasConnection::DialResult result = connection->Dial(
      [this](DialupHandle line, uint32_t state, uint32_t error) { OnDialProgress(line, state, error); });
  if (result == RasConnection::DialResult::kRefused) return Outcome::kFailed;
  // Covers a line that was found up, and a user who goes on without dial-up services. Nobody would
  // report to a waiter in these cases.
  if (connection->IsConnected()) return Outcome::kConnected;
  // Queued before the error is reported, so that this waiter hears of it too. With kInUse, its
  // OnDialError has thus run before kDialling is returned.
  waiting_.push_back(&waiter);
  if (result == RasConnection::DialResult::kInUse) ReportError(NetText::kEntryInUse);
  return Outcome::kDialling;
}

void RasHandler::Forget(DialWaiter& waiter) { std::erase(waiting_, &waiter); }

void RasHandler::OnDialProgress(DialupHandle line, uint32_t state, uint32_t error) {
  // HangUp clears the handle before it waits, so late reports about a line given up end here.
  if (!connection_ || !connection_->HasDialled(line)) return;
  if (error != 0) return ReportError(TextOfDialError(error));
  constexpr uint32_t kStateBits = 0xFFFF;
  // Only the low 16 bits count: 0x12000 is compared as 0x2000. Other states are steps on the way,
  // and the waiters stay queued.
  if ((state & kStateBits) != kDialupConnected) return;
  TellWaiting([](DialWaiter& waiter) { waiter.OnLineUp(); });
}

void RasHandler::ReportError(NetText error) {
  TellWaiting([error](DialWaiter& waiter) { waiter.OnDialError(error); });
}

void RasHandler::TellWaiting(const std::function<void(DialWaiter&)>& tell) {
  // Those who are told may forget others, or dial again and wait anew.
  for (size_t count = waiting_.size(); count > 0 && !waiting_.empty(); --count) {
    DialWaiter* waiter = waiting_.front();
    // Taken out before it is told, so that it can queue itself anew. The count from the start
    // limits the rounds: if A and B wait and A queues again while told, B is told next and A stays
    // for a later report.
    waiting_.erase(waiting_.begin());
    tell(*waiter);
  }
}

void RasHandler::HangUpIfWanted(const CsWinPlatformData& settings) {
  if (settings.ShouldHangUp()) HangUpNow();
}

void RasHandler::HangUpNow() {
  // The member is null before the wait begins, so a new EnsureConnected would start with a fresh
  // connection.
  if (const std::shared_ptr<RasConnection> connection = std::exchange(connection_, nullptr)) {
    connection->HangUp();
  }
}

void RasHandler::HideDialWindow() {
  // A line that was merely found up has no dial window of ours to hide.
  if (!connection_ || !connection_->HasDialled()) return;
  const std::string name = UpperCase(connection_->EntryName());
  for (const WindowHandle window : EnumWindows()) {
    // The name may stand anywhere in the title, in upper or lower case: the entry "Office" matches
    // "Connecting to OFFICE". The search ends with the first match, and other windows stay as they
    // are.
    if (UpperCase(GetWindowText(window)).find(name) == std::string::npos) continue;
    ShowWindow(window, Show::kMinimize);
    return;
  }
}

}  // namespace lark
