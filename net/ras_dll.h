/*
 * Lets callers use the remote-access functions without checking first whether the machine has
 * them. The operations all go through Call, which tests for the library and the entry point and
 * hands on the function's own result.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "platform/dialup.h"

namespace lark {

// The system's remote-access library, as far as the machine has one. Without the library or the entry point
// asked for, an operation answers kMissing.
class RasDll {
 public:
  // Differs from 0, which callers take for success, so a missing function looks like a failed one.
  static constexpr uint32_t kMissing = 0xFFFFFFFF;

  // The library is looked for at construction only; an existing object does not notice a later
  // installation.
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
    // The library must be tested first, since an empty optional may not be dereferenced.
    if (!library_ || !((*library_).*entryPoint)) return kMissing;
    return ((*library_).*entryPoint)(std::forward<Arguments>(arguments)...);
  }

  std::optional<DialupLibrary> library_;
};

}  // namespace lark
