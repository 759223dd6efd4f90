#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace lark {

// Dial-up networking: the operations of the system's remote-access service. Machines without such a service
// are the normal case; then there is no table, and callers connect directly. Each operation answers 0, or the
// service's error number.

using DialupHandle = uint32_t;
constexpr DialupHandle kNoDialup = 0;

struct DialupConnection {
  DialupHandle handle = kNoDialup;
  std::string entryName;
  std::string deviceType;
  std::string deviceName;
};

struct DialupParameters {
  std::string entryName;
  std::string phoneNumber;
  std::string callbackNumber;
  std::string userName;
  std::string password;
  std::string domain;
};

constexpr uint32_t kDialupConnected = 0x2000;
constexpr uint32_t kDialupDisconnected = 0x2001;

struct DialupStatus {
  uint32_t state = kDialupDisconnected;
  uint32_t error = 0;
};

// Progress of a dial: its connection, state and error. Comes on the thread that dialled, out of its message
// loop.
using DialupNotifier = std::function<void(DialupHandle connection, uint32_t state, uint32_t error)>;

// An entry point that the service lacks is empty.
struct DialupLibrary {
  std::function<uint32_t(std::vector<DialupConnection>& connections)> RasEnumConnections;
  // Fills in what the service stores for `parameters.entryName`.
  std::function<uint32_t(DialupParameters& parameters, bool& hasPassword)> RasGetEntryDialParams;
  // Only starts to dial.
  std::function<uint32_t(const DialupParameters& parameters, DialupNotifier notifier,
                         DialupHandle& connection)>
      RasDial;
  std::function<uint32_t(DialupHandle connection)> RasHangUp;
  // Fails when the connection is gone.
  std::function<uint32_t(DialupHandle connection, DialupStatus& status)> RasGetConnectStatus;
};

// None when the machine has no service. What it has is the user's phonebook, PHONEBOOK.INI in the "Windows
// folder": a section for each entry, with the commands that connect and disconnect it. They run without a
// shell; an argument with blanks stands in double quotes. A command that ends without an error has done its
// job.
//
//   [My provider]
//   Connect=nmcli connection up "My provider"
//   Disconnect=nmcli connection down "My provider"
std::optional<DialupLibrary> LoadDialupLibrary();

// What LoadDialupLibrary answers from now on, in the place of the phonebook.
void SetDialupLibrary(std::optional<DialupLibrary> library);

}  // namespace lark
