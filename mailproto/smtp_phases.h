#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/outgoing_mail.h"
#include "mailproto/smtp_commands.h"

namespace lark {

// What a refused command means for the session, and the recipient that was refused, as it was sent.
struct SmtpRefusal {
  enum Concern {
    kSession,
    kRecipient,
    kMessage,
    kForNow,  // the server may take the message later, or for that recipient
    kOthers,  // of the recipients: they are to get the message after those before them
  };
  Concern concern = kSession;
  ZNString recipient = {};
};

// A part of an SMTP session that issues its commands one after another: the greeting, one message, or the
// end. The session starts it, polls it, and passes the link's states on.
class SmtpBaseCommand {
 public:
  enum class Status {
    kFinished,
    kRunning,
    kFailed,   // the link has failed; the phase is over
    kRefused,  // the server refused the last command; told once, then the phase could go on
  };

  explicit SmtpBaseCommand(LkInternetLink& link, BackgndStatusHandler* status = nullptr)
      : link_(link), status_(status) {}
  virtual ~SmtpBaseCommand();
  SmtpBaseCommand(const SmtpBaseCommand&) = delete;
  SmtpBaseCommand& operator=(const SmtpBaseCommand&) = delete;

  void Start() { Step(); }
  Status Poll();
  void OnLinkState(StreamState state);

  // Why the last command failed.
  const ZNString& ErrorText() const { return errorText_; }

  // After kRefused: unless the refusal concerns the whole session, the phase goes on.
  virtual SmtpRefusal HandleRefusal() { return {}; }

 protected:
  // Issues the next command, or finishes.
  virtual void Step() = 0;
  std::string_view LastReplyCode() const { return current_->ReplyCode(); }
  void IssueCommand(std::unique_ptr<SmtpCommand> command);
  void Finish() { isFinished_ = true; }

 private:
  void Fail(SmtpResult code);

  LkInternetLink& link_;
  BackgndStatusHandler* status_;
  std::unique_ptr<SmtpCommand> current_;
  bool isFinished_ = false;
  bool hasLinkFailed_ = false;
  bool isRefusalTold_ = false;
  ZNString errorText_;
};

// Connects, takes the greeting, and says HELO with this machine's name. The host text stands in when the
// machine has none.
class SmtpStartSessionCommand : public SmtpBaseCommand {
 public:
  SmtpStartSessionCommand(LkInternetLink& link, const ZNString& host);

 protected:
  void Step() override;

 private:
  enum class Next { kConnect, kHello, kFinish };

  ZNString HostName();

  LkInternetLink& link_;
  ZNString host_;
  Next next_ = Next::kConnect;
};

// Sends one message: MAIL, a RCPT for each recipient, DATA, the file and the end-of-data line. Once a
// recipient was refused, RSET takes the place of DATA: nobody gets the message. It also follows when the
// server refuses the message itself, or takes nobody now. Where it takes some, they get the message and the
// others are put off. The message's status tells the outcome.
class SmtpSendMailCommand : public SmtpBaseCommand {
 public:
  SmtpSendMailCommand(LkInternetLink& link, const ZNString& sender, SmtpMessage& message,
                      BackgndStatusHandler& status)
      : SmtpBaseCommand(link, &status), sender_(sender), message_(message) {}

  SmtpRefusal HandleRefusal() override;

 protected:
  void Step() override;

 private:
  enum class Next { kMail, kRecipient, kUpload, kEndOfData, kFinish };

  void NextRecipient();
  void Reset();
  SmtpRefusal PutOff();
  SmtpRefusal PutOffRecipient();

  ZNString sender_;
  SmtpMessage& message_;
  size_t recipientCount_ = 0;  // so many were sent to the server
  ZNString recipient_;         // the last of them, as it was sent
  Next next_ = Next::kMail;
};

// Ends the session, with QUIT unless something went wrong before.
class SmtpEndSessionCommand : public SmtpBaseCommand {
 public:
  SmtpEndSessionCommand(LkInternetLink& link, bool withQuit)
      : SmtpBaseCommand(link), next_(withQuit ? Next::kQuit : Next::kDisconnect) {}

 protected:
  void Step() override;

 private:
  enum class Next { kQuit, kDisconnect, kFinish };
  Next next_;
};

// Whether an address has a domain without any letter, such as "ann@192.0.2.1", that isn't in brackets yet.
bool IsNumericDomain(std::string_view address);

}  // namespace lark
