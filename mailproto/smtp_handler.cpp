/*
 * Runs one SMTP session as a chain of phases: start, a mail phase for each message that is ready,
 * end. Run polls the phase in hand and turns its status into the next step, while link states come
 * in through OnLinkState as messages are served. A wait, also one within the outbox, may therefore
 * find the session aborted or the link gone, which is why isFinished_ is checked again behind such
 * calls. The first error text is kept, except that a passing one gives way to a refused recipient
 * or message.
 */
#include "mailproto/smtp_handler.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "foundation/message_pump.h"
#include "foundation/program_messages.h"
#include "mailproto/mail_texts.h"

namespace lark {
namespace {

// All that a session waits for comes as a message.
constexpr std::chrono::seconds kLongestSleep{10};

// What the server said, without the blank or "-" behind its code.
ZNString Words(const ZNString& reply) {
  // With nothing but blanks and dashes the search gives npos, which min turns into the size, so
  // that substr yields an empty text instead of throwing. "-no 550" becomes "no 550".
  return reply.substr(std::min(reply.size(), reply.find_first_not_of(" -")));
}

}  // namespace

SmtpHandler::SmtpHandler(const LkBackgndData& settings, OutgoingMail& outbox,
                         const CsWinPlatformData& platformData, BackgndStatusHandler& status,
                         ZnLogFile* logFile)
    : settings_(settings),
      outbox_(outbox),
      status_(status),
      chooser_(settings.smtpServer, settings.smtpPort),
      link_(entry_, platformData, chooser_, *this, logFile) {}

bool SmtpHandler::Run() {
  outbox_.FinishInterrupted();
  if (!outbox_.MessageFileExists()) return true;
  if (!link_.IsOk()) {
    errorText_ = LoadString(MailText::kBadServerAddress);
    return false;
  }
  status_.SetTrayIcon(kIconSmtpStart);
  status_.PostStatus(kStatusSending, 0, 0);
  RunPhase(std::make_unique<SmtpStartSessionCommand>(link_, settings_.smtpServer));

  while (!isFinished_) {
    const SmtpBaseCommand::Status status = phase_->Poll();
    if (isFinished_) break;  // aborted while a command was sent
    switch (status) {
      case SmtpBaseCommand::Status::kFinished:
        OnPhaseFinished();
        break;
      case SmtpBaseCommand::Status::kRunning:
        if (WaitAndPump(kLongestSleep)) Abort();
        break;
      case SmtpBaseCommand::Status::kRefused:
        OnRefusal();
        break;
      case SmtpBaseCommand::Status::kFailed:
        GiveUp(phase_->ErrorText());
        break;
    }
  }
  // The phase must go first: an upload in it still holds the file of the message that is released
  // next.
  phase_.reset();
  if (isAborted_) ReleaseMessage();
  // A session that ran to its end still yields false when an error text was kept, such as for a
  // refused recipient.
  return !hasFailed_ && !isAborted_ && errorText_.empty();
}

void SmtpHandler::RunPhase(std::unique_ptr<SmtpBaseCommand> phase) {
  // The old phase lives until the new one has started, while link states that come in meanwhile
  // already go to the new one.
  const std::unique_ptr<SmtpBaseCommand> previous = std::exchange(phase_, std::move(phase));
  phase_->Start();
}

void SmtpHandler::OnPhaseFinished() {
  if (isEnding_) {
    isFinished_ = true;
    return;
  }
  const bool isReady = NextMessage();
  if (isFinished_) return;  // aborted while the message was converted
  // Fetching may have served messages for a while, so the finished phase is asked once more
  // whether the link still stands. Without a next message a lost link just drops the QUIT; with
  // one, GiveUp leaves it in the outbox.
  const bool isLinkUp = phase_->Poll() != SmtpBaseCommand::Status::kFailed;
  if (!isReady) return EndSession(isLinkUp);
  if (!isLinkUp) return GiveUp(phase_->ErrorText());
  status_.PostStatus(kStatusSendingMessage, static_cast<uint16_t>(++messageCount_), 0);
  const ZNString& sender = settings_.senderAddress.empty() ? settings_.popServer : settings_.senderAddress;
  RunPhase(std::make_unique<SmtpSendMailCommand>(link_, sender, message_, status_));
}

bool SmtpHandler::NextMessage() {
  OutgoingResult result =
      hasBegunScan_ ? outbox_.FetchNextOutgoing(message_) : outbox_.BeginOutboxScan(message_);
  hasBegunScan_ = true;
  TellOfUnfiledMessage();
  // A message that can't be converted doesn't hold up those behind it.
  for (; result == OutgoingResult::kFailed && !isFinished_; result = outbox_.FetchNextOutgoing(message_)) {
    if (!errorText_.empty()) continue;
    errorText_ = LoadString(MailText::kOutboundError);
    title_ = LoadString(MailText::kOutboundErrorTitle);
    isPassingError_ = true;
  }
  // What became of the last message has been taken note of; this one may be another part of it.
  message_.status = SendState::kNotSent;
  return result == OutgoingResult::kReady;
}

void SmtpHandler::OnRefusal() {
  const ZNString reply = phase_->ErrorText();
  const SmtpRefusal refusal = phase_->HandleRefusal();
  switch (refusal.concern) {
    case SmtpRefusal::kSession:
      return GiveUp(Words(reply));
    case SmtpRefusal::kRecipient:
      RecordRefusedRecipients({refusal.recipient}, reply);
      return KeepFirstError(LoadString(MailText::kRecipientRefused));
    case SmtpRefusal::kMessage:
      RecordRefusedRecipients(message_.recipients, reply);
      return KeepFirstErrorAbout(MailText::kMessageRefused, message_.subject, reply);
    case SmtpRefusal::kForNow:
      // Must come before the text is kept: the flag is set where the text is still empty, thus
      // where this one becomes the error.
      isPassingError_ |= errorText_.empty();
      return KeepFirstErrorAbout(MailText::kMessagePutOff, message_.subject, reply);
    case SmtpRefusal::kOthers:
      return;
  }
}

// Refused recipients of one message come one at a time, so this may run several times for it. The
// error file is named after the stored one: 1.EML gives 1.ERR.
void SmtpHandler::RecordRefusedRecipients(const std::vector<ZNString>& addresses, const ZNString& reply) {
  if (std::exchange(isPassingError_, false)) {  // the user must hear of the refusal
    errorText_.clear();
    title_.clear();
  }
  outbox_.FinishOutgoing(message_);
  FileSpec errorFile(message_.storedFile);
  errorFile.SetPath(".ERR");
  for (const ZNString& address : addresses) outbox_.AppendBadAddress(errorFile, address, reply);
}

// The reason is kept before EndSession drops the phase that it may belong to. When the end phase
// itself fails, no other follows, so the link is closed and Run's loop ends.
void SmtpHandler::GiveUp(const ZNString& reason) {
  hasFailed_ = true;
  KeepFirstError(reason);
  if (isEnding_) {
    link_.Close();
    isFinished_ = true;
    return;
  }
  EndSession(false);
  ReleaseMessage();  // only now the upload has let go of its file
}

void SmtpHandler::EndSession(bool withQuit) {
  isEnding_ = true;
  status_.SetTrayIcon(kIconSmtpEnd);
  status_.PostStatus(kStatusSent, 0, 0);
  RunPhase(std::make_unique<SmtpEndSessionCommand>(link_, withQuit));
}

void SmtpHandler::ReleaseMessage() {
  outbox_.ReleaseOutgoing(message_);
  TellOfUnfiledMessage();
  message_.status = SendState::kNotSent;
}

void SmtpHandler::KeepFirstError(const ZNString& text) {
  if (errorText_.empty()) errorText_ = text;
}

// The server's words come behind what they are about.
void SmtpHandler::KeepFirstErrorAbout(MailText format, const ZNString& subject, const ZNString& reply) {
  ZNString text;
  text.FormatResource(static_cast<uint32_t>(format), subject, Words(reply));
  KeepFirstError(text);
}

void SmtpHandler::TellOfUnfiledMessage() {
  if (message_.notFiled) KeepFirstErrorAbout(MailText::kMessageNotFiled, *message_.notFiled);
  message_.notFiled.reset();
}

void SmtpHandler::OnLinkState(StreamState state, const ZNString& text) {
  if (phase_) phase_->OnLinkState(state);
  if (state == StreamState::kClosed && isAborted_) isFinished_ = true;
  if (state != StreamState::kError || text.empty()) return;
  isPassingError_ |= errorText_.empty();
  KeepFirstError(text);
}

void SmtpHandler::Abort() {
  if (isFinished_) return;
  // Set before Close, because OnLinkState finishes the session at kClosed only when it was
  // aborted, and that state may come within the call.
  isAborted_ = true;
  link_.Close();
  while (!isFinished_) WaitAndPump(kLongestSleep);
}

}  // namespace lark
