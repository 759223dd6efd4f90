/*
 * Dials one dial-up entry, or takes over its line when that is up already. The line dialled here
 * and the line found up are kept apart: both count as connected, but only the first is hung up.
 * Dial just starts the dialling, and what follows goes to the notifier. The state is not stored
 * but asked of the library each time.
 */
#include "net/ras_connection.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "net/net_texts.h"
#include "platform/message_box.h"

namespace lark {
namespace {

constexpr std::chrono::seconds kHangUpPatience{5};
// With 5 seconds of patience this makes at most about 500 looks.
constexpr std::chrono::milliseconds kBetweenLooks{10};

bool UserWantsDirectConnection() {
  return MessageBox(kNoWindow, LoadString(NetText::kAskForDirectConnection), LoadString(NetText::kAttention),
                    kBoxYesNo | kBoxIconInformation) == kAnswerYes;
}

}  // namespace

RasConnection::DialResult RasConnection::Dial(const DialupNotifier& notifier) {
  // Going on without a line counts as success, and IsConnected agrees, as it is true without the
  // library.
  if (!library_.IsLoaded()) return UserWantsDirectConnection() ? DialResult::kOk : DialResult::kRefused;
  if (const DialupHandle active = FindActiveLine(); active != kNoDialup) {
    const uint32_t state = ConnectState(active);
    if (state == kDialupConnected) {
      found_ = active;
      return DialResult::kOk;
    }
    if (state != kDialupDisconnected) return DialResult::kInUse;
    // The entry is still listed though its line is down, so the remains are cleared away before
    // dialling anew.
    HangUpAndWait(active);
  }
  if (!hasLoadedParameters_) {
    // Without stored parameters the name of the entry has to do.
    bool hasPassword = false;
    // Set only on success, so a failed load is tried again at the next Dial.
    hasLoadedParameters_ = library_.GetEntryDialParams(parameters_, hasPassword) == 0;
  }
  const bool isDialling = library_.Dial(parameters_, notifier, dialled_) == 0 && dialled_ != kNoDialup;
  return isDialling ? DialResult::kOk : DialResult::kRefused;
}

bool RasConnection::IsConnected() const {
  return !library_.IsLoaded() || ConnectState(dialled_) == kDialupConnected ||
         ConnectState(found_) == kDialupConnected;
}

void RasConnection::HangUp() {
  // The handle is cleared before the wait, so a second call finds nothing to hang up.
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
  const bool isKnown = line != kNoDialup && library_.GetConnectStatus(line, status) == 0;
  return isKnown ? status.state : kDialupDisconnected;
}

void RasConnection::HangUpAndWait(DialupHandle line) const {
  library_.HangUp(line);
  const auto end = std::chrono::steady_clock::now() + kHangUpPatience;
  DialupStatus status;
  // The status query fails once the handle is no longer known, which is the sign that the line is
  // gone.
  while (library_.GetConnectStatus(line, status) == 0 && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(kBetweenLooks);
  }
}

}  // namespace lark
