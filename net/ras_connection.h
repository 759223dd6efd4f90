#pragma once

#include "foundation/zn_string.h"
#include "net/ras_dll.h"

namespace lark {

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
  // On a machine without dial-up services the user is asked whether to connect directly. May pump messages.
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

}  // namespace lark
