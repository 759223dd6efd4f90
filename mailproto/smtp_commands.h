#pragma once

#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/lk_internet_link.h"
#include "mailproto/outgoing_mail.h"
#include "mailproto/replies.h"
#include "net/cs_notifier.h"

namespace lark {

enum class SmtpResult : uint8_t {
  kNone = 0,
  kRefused = 1,  // the error text is the server's reply, without its code
  kFileFailed = 2,
  kLinkFailed = 3,
  kLinkClosed = 4,
};

// One step of an SMTP session. The server's reply decides whether it succeeds.
class SmtpCommand : public BackgrounderCommand {
 public:
  explicit SmtpCommand(std::string_view name) : name_(name) {}

  const ZNString& Name() const { return name_; }
  std::string_view ReplyCode() const { return response_.Code(); }
  std::string_view ReplyText() const { return response_.Text(); }

  // A result is a failure; the first one counts. A command that is done and still pending has succeeded.
  bool IsPending() const { return resultCode_ == SmtpResult::kNone; }
  SmtpResult ResultCode() const { return resultCode_; }
  void SetResult(SmtpResult code);

  // True when the command has dealt with the state: then it means no failure.
  virtual bool OnLinkState(StreamState) { return false; }

  void SetStatusHandler(BackgndStatusHandler* status) { BackgrounderCommand::SetStatusHandler(status); }

  SmtpStringResponse& Response() override { return response_; }
  Verdict EvaluateReply(CsDataBlock& block) override;
  bool ReportProgress(CsDataBlock& block, const CxProgress& progress) override;

 private:
  ZNString name_;
  SmtpStringResponse response_;
  SmtpResult resultCode_ = SmtpResult::kNone;
};

// Whether the reply lets the session go on as the command wanted.
bool CheckReply(const SmtpCommand& command);

// A command line: a name and, behind a blank, an argument.
class SmtpSendCommand : public SmtpCommand {
 public:
  // With `closeOnPeerClose` the server may end the connection instead of answering.
  explicit SmtpSendCommand(std::string_view name, std::string_view argument = {},
                           bool closeOnPeerClose = false)
      : SmtpCommand(name), argument_(argument), closeOnPeerClose_(closeOnPeerClose) {}

  void Send(LkInternetLink& link) override;
  bool OnLinkState(StreamState state) override;

 private:
  ZNString argument_;
  bool closeOnPeerClose_;
  LkInternetLink* link_ = nullptr;
};

// Opens the connection; the reply is the server's greeting.
class SmtpStartCommand : public SmtpCommand {
 public:
  SmtpStartCommand() : SmtpCommand("cnct") {}
  void Send(LkInternetLink& link) override;
};

// Uploads the message as it stands in its file. What the server says to that answers the end-of-data line,
// unless the connection ends before.
class SmtpFileCommand : public SmtpCommand {
 public:
  explicit SmtpFileCommand(const ZNString& path) : SmtpCommand("file") { SetSendFile(path); }
  void Send(LkInternetLink& link) override;
  Verdict EvaluateReply(CsDataBlock& block) override;
};

// The line "." that ends a message, on a line of its own whatever the file ends with. The message is marked
// as sent the moment the server takes it, so that nothing that happens then makes it go out twice.
class SmtpEOFCommand : public SmtpCommand {
 public:
  explicit SmtpEOFCommand(SmtpMessage& message) : SmtpCommand("eof "), message_(message) {}
  void Send(LkInternetLink& link) override;
  Verdict EvaluateReply(CsDataBlock& block) override;

 private:
  SmtpMessage& message_;
};

// Ends the connection. Nothing is sent, and it always succeeds.
class SmtpEndCommand : public SmtpCommand {
 public:
  SmtpEndCommand() : SmtpCommand("disc") {}
  void Send(LkInternetLink& link) override;
  bool OnLinkState(StreamState state) override;
};

}  // namespace lark
