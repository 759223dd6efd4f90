#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/incoming_mail.h"
#include "mailproto/lk_internet_link.h"
#include "mailproto/replies.h"

namespace lark {

// What APOP sends in the place of the password: the MD5 digest of the time stamp "<...>" in the server's
// greeting and the password, as 32 small hexadecimal digits. None when the greeting has no time stamp: the
// server knows no APOP then.
std::optional<ZNString> MakeApopDigest(std::string_view greeting, std::string_view password);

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

// A command line: a name, with the blank that belongs to it, and an argument. A reply that doesn't begin with
// "+OK" is a refusal.
class Pop3SendCommand : public Pop3Command {
 public:
  // The reply is one line.
  Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument = {});
  // The reply goes into a work file, which must outlive the command.
  Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument, ZnFile& workFile,
                  int64_t longest = std::numeric_limits<int64_t>::max());

  void Send(LkInternetLink& link) override;
  Pop3StringResponse& Response() override { return *response_; }
  Verdict EvaluateReply(CsDataBlock& block) override;

 private:
  const Pop3Result refusal_;
  const ZNString line_;
  const std::unique_ptr<Pop3StringResponse> response_;
};

// Opens the connection and takes the server's greeting, whatever it says: a server that doesn't want us shows
// it at the login.
class Pop3StartCommand : public Pop3Command {
 public:
  void Send(LkInternetLink& link) override;
  Pop3StringResponse& Response() override { return response_; }
  Verdict EvaluateReply(CsDataBlock& block) override;

 private:
  Pop3StringResponse response_;
};

class Pop3APOP : public Pop3SendCommand {
 public:
  Pop3APOP(const ZNString& userName, const ZNString& digest)
      : Pop3SendCommand(Pop3Result::kLoginRefused, "APOP ", userName + " " + digest) {}
};

class Pop3SendUserName : public Pop3SendCommand {
 public:
  explicit Pop3SendUserName(const ZNString& userName)
      : Pop3SendCommand(Pop3Result::kLoginRefused, "USER ", userName) {}
};

class Pop3SendPassword : public Pop3SendCommand {
 public:
  explicit Pop3SendPassword(const ZNString& password)
      : Pop3SendCommand(Pop3Result::kLoginRefused, "PASS ", password) {}
};

// Opens another mailbox than the inbox, on servers that have some.
class Pop3SendXSel : public Pop3SendCommand {
 public:
  explicit Pop3SendXSel(const ZNString& mailbox)
      : Pop3SendCommand(Pop3Result::kLinkFailed, "XSEL ", mailbox) {}
};

// The listings of a million messages are not longer.
constexpr int64_t kLongestListing = 100'000'000;

class Pop3MessageIdListRequest : public Pop3SendCommand {
 public:
  explicit Pop3MessageIdListRequest(ZnFile& listing)
      : Pop3SendCommand(Pop3Result::kNotSupported, "UIDL", {}, listing, kLongestListing) {}
};

class Pop3MailListRequest : public Pop3SendCommand {
 public:
  explicit Pop3MailListRequest(ZnFile& listing)
      : Pop3SendCommand(Pop3Result::kListRefused, "LIST", {}, listing, kLongestListing) {}
};

// Fetches a whole message into its work file.
class Pop3MailRequest : public Pop3SendCommand {
 public:
  Pop3MailRequest(int32_t number, Pop3Message& message, BackgndStatusHandler& status);
  bool ReportProgress(CsDataBlock& block, const CxProgress& progress) override;
};

// Fetches the header and the first lines of a message.
class Pop3MessageTopRequest : public Pop3SendCommand {
 public:
  Pop3MessageTopRequest(int32_t number, int32_t lineCount, Pop3Message& message)
      : Pop3SendCommand(Pop3Result::kNotSupported, "TOP ",
                        std::to_string(number) + " " + std::to_string(lineCount), message.file) {}
};

class Pop3DeleteRequest : public Pop3SendCommand {
 public:
  explicit Pop3DeleteRequest(int32_t number)
      : Pop3SendCommand(Pop3Result::kDeleteRefused, "DELE ", std::to_string(number)) {}
};

class Pop3Quit : public Pop3SendCommand {
 public:
  Pop3Quit() : Pop3SendCommand(Pop3Result::kQuitRefused, "QUIT") {}
};

}  // namespace lark
