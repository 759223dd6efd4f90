#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/zn_log_file.h"
#include "foundation/zn_string.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/lk_backgnd_data.h"
#include "mailproto/lk_internet_link.h"
#include "mailproto/mail_texts.h"
#include "mailproto/outgoing_mail.h"
#include "mailproto/smtp_phases.h"
#include "net/cs_connection_entry.h"
#include "net/cs_notifier.h"
#include "net/cs_win_platform_data.h"

namespace lark {

// Sends what waits in an account's outbox, in one SMTP session. Make one for each session:
//
//   SmtpHandler session(settings, outbox, platformData, status, &log);
//   if (!session.Run() && !session.WasAborted()) ... show session.ErrorText() ...
//
// Run serves the program's messages while it waits: anything may happen within it, also a call of Abort. A
// message that isn't sent for sure stays in the outbox.
class SmtpHandler : public CxStateHandler {
 public:
  // All arguments must outlive the session. The log may be null.
  SmtpHandler(const LkBackgndData& settings, OutgoingMail& outbox, const CsWinPlatformData& platformData,
              BackgndStatusHandler& status, ZnLogFile* logFile);

  // True when all that was to be sent was sent, to all its recipients. Doesn't connect when nothing waits.
  bool Run();

  // Stops the session and returns when its connection has ended.
  void Abort();
  // Ends the wait of an Abort that takes too long.
  void EndAtOnce() { isFinished_ = true; }

  bool WasAborted() const { return isAborted_; }
  // What went wrong, in words for the user, and a title for it; either may be empty.
  const ZNString& ErrorText() const { return errorText_; }
  const ZNString& Title() const { return title_; }

  void OnLinkState(StreamState state, const ZNString& text) override;

 private:
  void RunPhase(std::unique_ptr<SmtpBaseCommand> phase);
  void OnPhaseFinished();
  void OnRefusal();
  // Ends the session without QUIT; the message in hand stays in the outbox.
  void GiveUp(const ZNString& reason);
  void EndSession(bool withQuit);

  bool NextMessage();
  // Leaves the message in the outbox, unless the server has it.
  void ReleaseMessage();
  void RecordRefusedRecipients(const std::vector<ZNString>& addresses, const ZNString& reply);
  void KeepFirstErrorAbout(MailText format, const ZNString& subject, const ZNString& reply = {});
  void TellOfUnfiledMessage();
  void KeepFirstError(const ZNString& text);

  const LkBackgndData& settings_;
  OutgoingMail& outbox_;
  BackgndStatusHandler& status_;
  MailConnectionChooser chooser_;
  CsConnectionEntry entry_;
  LkInternetLink link_;
  SmtpMessage message_;
  std::unique_ptr<SmtpBaseCommand> phase_;

  bool isFinished_ = false;
  bool hasFailed_ = false;
  bool isAborted_ = false;
  bool isEnding_ = false;  // the last phase runs
  bool hasBegunScan_ = false;
  uint32_t messageCount_ = 0;
  ZNString errorText_;
  bool isPassingError_ = false;  // the error text tells of what may be over at the next session
  ZNString title_;
};

}  // namespace lark
