#pragma once

#include <sys/types.h>

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "platform/dialup.h"
#include "platform/windows.h"

namespace lark {

// The dial-up service over the user's phonebook file. It knows the lines that this process has dialled.
class Phonebook {
 public:
  static Phonebook& Get();
  static bool Exists();
  DialupLibrary Library();

 private:
  struct Line {
    std::string entryName;
    uint32_t state = 0;
    pid_t connecting = 0;  // the command that runs, or 0
    WindowHandle window = kNoWindow;
  };

  Phonebook() = default;
  uint32_t EnumConnections(std::vector<DialupConnection>& connections);
  uint32_t Dial(const DialupParameters& parameters, DialupNotifier notifier, DialupHandle& connection);
  uint32_t HangUp(DialupHandle connection);
  uint32_t GetConnectStatus(DialupHandle connection, DialupStatus& status);
  void OnConnectEnded(DialupHandle connection, bool isConnected);

  std::mutex mutex_;
  std::map<DialupHandle, Line> lines_;
  DialupHandle next_ = 1;
};

}  // namespace lark
