#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/pop3_command.h"
#include "mailproto/pop3_message.h"

namespace lark {

// A command line: a name, with the blank that belongs to it, and an argument. A reply that doesn't begin with
// "+OK" is a refusal.
class Pop3SendCommand : public Pop3Command {
 public:
  // The reply is one line.
  Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument = {});
  // The reply goes into a work file, which must outlive the command.
  Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument, ZnFile& workFile);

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

class Pop3MessageIdListRequest : public Pop3SendCommand {
 public:
  explicit Pop3MessageIdListRequest(ZnFile& listing)
      : Pop3SendCommand(Pop3Result::kNotSupported, "UIDL", {}, listing) {}
};

class Pop3MailListRequest : public Pop3SendCommand {
 public:
  explicit Pop3MailListRequest(ZnFile& listing)
      : Pop3SendCommand(Pop3Result::kListRefused, "LIST", {}, listing) {}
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
