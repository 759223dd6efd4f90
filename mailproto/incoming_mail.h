#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/file_spec.h"
#include "foundation/zn_file.h"
#include "foundation/zn_string.h"

namespace lark {

// The message that a POP3 session is downloading, from the request to its delivery.
struct Pop3Message {
  ZNString uid;  // the server's identifier; empty when none was asked for
  // Holds the message as the server sent it: CR LF lines, dots doubled, and the line "." at the end. It is
  // closed while the message is delivered.
  ZnFile file;
  bool urgentMailFiled = false;  // stays for the whole session
  bool headersOnly = false;      // too large: only the header was fetched, the rest waits on the server
  int32_t serverSize = 0;        // bytes, as the server counts them; 0 when it didn't say
};

// What became of a downloaded message. Only after kDelivered and kKeptAsText is it safe here, and may be
// deleted on the server. Else its work file stays, which may be the last copy.
enum class DeliveryResult : uint8_t {
  kDelivered = 0,
  kNotIndexed = 1,  // converted, but the inbox doesn't list it
  kNotKept = 2,     // not converted; the raw text is still in the work file
  kKeptAsText = 3,  // not converted; the raw text lies in the dead-mail folder, and `file` names it there
  kNotStored = 4,   // a file here can't be used; the next check may do better
  kDiskFull = 5,    // the work file goes, to make room: the message comes again
};

// What a POP3 session needs of the mail store, for the account that is being checked.
class IncomingMail {
 public:
  virtual ~IncomingMail() = default;

  // Gives `message.file` the name of a new work file. False when there is none.
  virtual bool MakeUniqueQimName(Pop3Message& message) = 0;

  // Takes the message from its work file into the inbox. The caller deletes the file of a delivered one. May
  // pump messages.
  virtual DeliveryResult DeliverDownloadedMessage(Pop3Message& message) = 0;

  // Returns when the inbox index is on the disk, which must be before the server forgets what was delivered.
  // False when the disk refused it.
  virtual bool FlushInbox() = 0;

  // The server's identifiers of all messages that a mailbox index lists, as it holds them, in any order. None
  // when the index can't be read to its end.
  virtual std::optional<std::vector<ZNString>> CollectMessageUids(const FileSpec& indexFile) = 0;
};

}  // namespace lark
