#pragma once

#include <cstdint>
#include <vector>

#include "foundation/zn_string.h"

namespace lark {

// What became of a message that was offered for sending. The session writes kNotSent when it begins with it,
// then kSent or kRefused; the outbox reads that when it is asked for the next message, and notes kBooked.
enum class SendState : uint8_t {
  kNotSent = 0,
  kBooked = 1,
  kSent = 3,
  kRefused = 5,  // the server refused a recipient; nobody got the message
};

// One message on its way from the outbox to the server, for recipients who get it in the same form.
struct SmtpMessage {
  // The work file that is uploaded as it is: CR LF lines, a dot at the start of a line doubled.
  ZNString file;
  ZNString storedFile;  // the message in the outbox, "C:\...\1234.EML"
  SendState status = SendState::kNotSent;
  std::vector<ZNString> recipients;  // addresses without angle brackets
};

}  // namespace lark
