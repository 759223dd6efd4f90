#pragma once

#include <chrono>
#include <cstdint>

#include "foundation/program_messages.h"

namespace lark {

// Talks to the window of a partner program. The derived class knows which window that is.
class LkCommunicator {
 public:
  virtual ~LkCommunicator() = default;

  // Whether the message is on its way.
  virtual bool Post(uint32_t code, uint32_t value) {
    return PostMessage(partner_, kCommandMessage, code, value);
  }
  // Waits for the partner's answer; 0 when the partner is gone or hangs.
  uint32_t Send(uint32_t code, uint32_t value) {
    constexpr std::chrono::seconds kPatience{5};
    return SendMessage(partner_, kCommandMessage, code, value, kPatience);
  }

 protected:
  WindowHandle partner_ = kNoWindow;
};

}  // namespace lark
