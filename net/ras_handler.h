#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/zn_string.h"
#include "net/cs_win_platform_data.h"
#include "net/net_texts.h"
#include "platform/dialup.h"

namespace lark {

// The system's remote-access library, as far as the machine has one. Without the library or the entry point
// asked for, an operation answers kMissing.
class RasDll {
 public:
  static constexpr uint32_t kMissing = 0xFFFFFFFF;

  RasDll() : library_(LoadDialupLibrary()) {}
  bool IsLoaded() const { return library_.has_value(); }

  uint32_t EnumConnections(std::vector<DialupConnection>& connections) const {
    return Call(&DialupLibrary::RasEnumConnections, connections);
  }
  uint32_t GetEntryDialParams(DialupParameters& parameters, bool& hasPassword) const {
    return Call(&DialupLibrary::RasGetEntryDialParams, parameters, hasPassword);
  }
  uint32_t Dial(const DialupParameters& parameters, DialupNotifier notifier, DialupHandle& connection) const {
    return Call(&DialupLibrary::RasDial, parameters, std::move(notifier), connection);
  }
  uint32_t HangUp(DialupHandle connection) const { return Call(&DialupLibrary::RasHangUp, connection); }
  uint32_t GetConnectStatus(DialupHandle connection, DialupStatus& status) const {
    return Call(&DialupLibrary::RasGetConnectStatus, connection, status);
  }

 private:
  template <typename EntryPoint, typename... Arguments>
  uint32_t Call(EntryPoint DialupLibrary::*entryPoint, Arguments&&... arguments) const {
    if (!library_ || !((*library_).*entryPoint)) return kMissing;
    return ((*library_).*entryPoint)(std::forward<Arguments>(arguments)...);
  }

  std::optional<DialupLibrary> library_;
};

// The line of one dial-up entry: dialled by this object, or found up when it wanted to dial. It hangs up only
// what it has dialled, and only when asked to.
class RasConnection {
 public:
  explicit RasConnection(const ZNString& entryName) { parameters_.entryName = entryName; }

  enum class DialResult {
    kOk,       // the line is up or being dialled, or the user wants to go on without one
    kInUse,    // somebody else is dialling the entry or hanging it up
    kRefused,  // dialling can't start, or the user doesn't want to go on without
  };
  // On a machine without dial-up services the user is asked whether to connect directly, until he says "Yes".
  // May pump messages.
  DialResult Dial(const DialupNotifier& notifier);
  // Always true on a machine without dial-up services.
  bool IsConnected() const;
  // Waits until the line is gone, for at most 5 seconds.
  void HangUp();

  const std::string& EntryName() const { return parameters_.entryName; }
  bool HasDialled(DialupHandle line) const { return line == dialled_ && line != kNoDialup; }
  bool HasDialled() const { return dialled_ != kNoDialup; }

 private:
  DialupHandle FindActiveLine() const;
  uint32_t ConnectState(DialupHandle line) const;
  void HangUpAndWait(DialupHandle line) const;

  RasDll library_;
  DialupParameters parameters_;
  bool hasLoadedParameters_ = false;
  DialupHandle dialled_ = kNoDialup;
  DialupHandle found_ = kNoDialup;
};

// Whoever waits for a line. Hears one of the two, once, from the thread's message loop or within
// EnsureConnected.
class DialWaiter {
 public:
  virtual void OnLineUp() = 0;
  virtual void OnDialError(NetText error) = 0;

 protected:
  ~DialWaiter() = default;
};

// Keeps the program's one dial-up line for all streams. The line stays up for later streams until one that is
// closed wants it hung up; a line that was up before is never hung up.
class RasHandler {
 public:
  static RasHandler& Instance();

  enum class Outcome { kDialling, kConnected, kFailed };
  // Dials when the settings want it and no line is up. The waiter hears of the outcome only after kDialling.
  // May pump messages while the user is asked.
  Outcome EnsureConnected(const CsWinPlatformData& settings, DialWaiter& waiter);
  // The waiter hears nothing more.
  void Forget(DialWaiter& waiter);

  void HangUpIfWanted(const CsWinPlatformData& settings);
  void HangUpNow();

  // Minimises the window that shows how dialling goes on: the first whose title holds the entry's name.
  void HideDialWindow();

 private:
  RasHandler() = default;
  void OnDialProgress(DialupHandle line, uint32_t state, uint32_t error);
  void ReportError(NetText error);
  void TellWaiting(const std::function<void(DialWaiter&)>& tell);

  // Shared, because the question of Dial may pump a message that hangs up.
  std::shared_ptr<RasConnection> connection_;
  std::vector<DialWaiter*> waiting_;
};

}  // namespace lark
