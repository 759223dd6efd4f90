#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/file_spec.h"
#include "foundation/zn_string.h"

namespace lark {

// What became of a message that was offered for sending. The session writes kNotSent when it begins with it,
// then what became of it; the outbox reads that when it is asked for the next message, and notes kBooked.
enum class SendState : uint8_t {
  kNotSent = 0,
  kBooked = 1,
  kSent = 3,
  kPutOff = 4,   // the server doesn't take it now; it stays for a later session
  kRefused = 5,  // the server refused a recipient; nobody got the message
};

// One message on its way from the outbox to the server, for recipients who get it in the same form.
struct SmtpMessage {
  // The work file that is uploaded as it is: CR LF lines, a dot at the start of a line doubled.
  ZNString file;
  ZNString subject;     // by which the user knows the message
  ZNString storedFile;  // the message in the outbox, "C:\...\1234.EML"
  SendState status = SendState::kNotSent;
  // Addresses without angle brackets. Where the server doesn't take them all at a time, the session leaves
  // only the first ones here; the outbox offers the message to the others next.
  std::vector<ZNString> recipients;
  // The places in `recipients` of those whom the server didn't take now while the others got the message.
  std::vector<size_t> putOff;

  // The subject of an earlier message that was sent but is still in the outbox, until the session has told
  // the user.
  std::optional<ZNString> notFiled;
};

enum class OutgoingResult : uint8_t {
  kReady = 0,  // the message is filled
  kNothingLeft = 1,
  kFailed = 2,  // a message can't be converted
};

// What an SMTP session needs of the outbox of the account that is sending.
class OutgoingMail {
 public:
  virtual ~OutgoingMail() = default;

  // Releases or files what an earlier run of the program has left half done. To be called before a session.
  virtual void FinishInterrupted() = 0;
  // Whether anything waits at all; without that no session connects.
  virtual bool MessageFileExists() = 0;

  // The first message of a session. It stays locked for the session until the next call of this group.
  virtual OutgoingResult BeginOutboxScan(SmtpMessage& message) = 0;
  // Files the message by its status, then fills in the next one.
  virtual OutgoingResult FetchNextOutgoing(SmtpMessage& message) = 0;
  // Gives up the message: it stays in the outbox for a later session. Harmless when none is held.
  virtual void ReleaseOutgoing(SmtpMessage& message) = 0;

  // Marks the stored message as one with a refused recipient; the session goes on with it.
  virtual void FinishOutgoing(SmtpMessage& message) = 0;
  // Adds a line to the message's file of refused recipients. `reply` is one line without its end.
  virtual bool AppendBadAddress(const FileSpec& errorFile, std::string_view address,
                                std::string_view reply) = 0;
};

}  // namespace lark
