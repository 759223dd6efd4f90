#pragma once

#include <cstdint>

#include "mailproto/backgrounder_command.h"
#include "mailproto/pop3_replies.h"

namespace lark {

// Why a POP3 command or session failed. The program chooses its message to the user by this.
enum class Pop3Result : uint8_t {
  kNone = 0,
  kBadAddress = 1,  // the account's "user@host" lacks its "@"
  kLinkClosed = 2,  // by the server, in the middle of the session
  kExtraData = 3,   // more came behind the end of a message
  kFileFailed = 4,
  kLinkFailed = 5,  // or the server has no such mailbox
  kLoginRefused = 6,
  kRetrieveRefused = 7,
  kQuitRefused = 9,
  kListRefused = 10,
  kCancelled = 11,
  kDeleteRefused = 12,
  kNotSupported = 13,  // the server knows no UIDL or TOP
};

// One step of a POP3 session.
class Pop3Command : public BackgrounderCommand {
 public:
  enum class Poll { kDone, kBusy, kFailed };

  using BackgrounderCommand::BackgrounderCommand;

  // Also starts what the command still has to do, once a part of it has succeeded.
  Poll PollStatus();

  Pop3Result ResultCode() const { return resultCode_; }
  // Records a failure; the first one counts. The error text becomes the one that belongs to it.
  void SetResult(Pop3Result code);

  Pop3StringResponse& Response() override = 0;

 protected:
  // Whether all that was asked of the server so far was granted.
  virtual bool Succeeded() { return true; }
  // Starts a further part; false when there is none.
  virtual bool AdvancePhase() { return false; }

 private:
  Pop3Result resultCode_ = Pop3Result::kNone;
};

}  // namespace lark
