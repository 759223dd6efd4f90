/*
 * Runs one phase of an SMTP session as a chain of commands, each issued when the one before it is
 * done. Start issues the first and has to come before Poll, which watches the current command and
 * calls Step once it is done; OnLinkState brings in what happens to the link. After kRefused the
 * owner asks HandleRefusal, which may itself issue the next command. In the derived classes next_
 * names the step after the command under way, and that is how a refusal is matched to its command.
 */
#include "mailproto/smtp_phases.h"

#include <algorithm>
#include <utility>

#include "mailproto/lk_internet_link.h"
#include "net/cs_connection_entry.h"

namespace lark {

// The link was given a reference to the command, so it has to let go before the command is
// destroyed.
SmtpBaseCommand::~SmtpBaseCommand() {
  if (current_) link_.Forget(*current_);
}

// The command is current before it is sent: a link may fail within that call, and the failure belongs to it.
void SmtpBaseCommand::IssueCommand(std::unique_ptr<SmtpCommand> command) {
  // The replaced command lives until this returns, so don't use a view from LastReplyCode beyond
  // the call.
  const std::unique_ptr<SmtpCommand> previous = std::exchange(current_, std::move(command));
  isRefusalTold_ = false;
  current_->SetStatusHandler(status_);
  link_.Submit(*current_);
}

SmtpBaseCommand::Status SmtpBaseCommand::Poll() {
  // Some commands are done at once, and no message tells of that.
  for (;; Step()) {
    // What the server said before it ended the connection still counts.
    const bool isRefused = current_->ResultCode() == SmtpResult::kRefused && !isRefusalTold_;
    // A failed link outranks even a finished phase; only a refusal that hasn't been told yet goes
    // first.
    if (hasLinkFailed_ && !isRefused) return Status::kFailed;
    if (isFinished_) return Status::kFinished;
    if (!current_->IsDone()) return Status::kRunning;
    // Once told, a refusal no longer stops the loop: if HandleRefusal issued nothing, the next
    // Poll steps past it.
    if (!current_->IsPending() && !isRefusalTold_) {
      isRefusalTold_ = true;
      errorText_ = current_->ErrorText();
      return Status::kRefused;
    }
  }
}

// Only a state that the current command doesn't take is judged here: kClosed ends the phase
// normally, the other two as a failure.
void SmtpBaseCommand::OnLinkState(StreamState state) {
  if (current_ && current_->OnLinkState(state)) return;
  if (state == StreamState::kClosed) Finish();
  if (state == StreamState::kDisconnected) Fail(SmtpResult::kLinkClosed);
  if (state == StreamState::kError) Fail(SmtpResult::kLinkFailed);
}

void SmtpBaseCommand::Fail(SmtpResult code) {
  hasLinkFailed_ = true;
  if (!current_) return;
  // Fetched before the result is set, so that a last reply can reach the command ahead of the
  // failure.
  link_.ReceiveRest();
  current_->SetResult(code);
  errorText_ = current_->ErrorText();
}

SmtpStartSessionCommand::SmtpStartSessionCommand(LkInternetLink& link, const ZNString& host)
    : SmtpBaseCommand(link), link_(link), host_(host) {}

void SmtpStartSessionCommand::Step() {
  switch (next_) {
    case Next::kConnect:
      next_ = Next::kHello;
      return IssueCommand(std::make_unique<SmtpStartCommand>());
    case Next::kHello:
      next_ = Next::kFinish;
      return IssueCommand(std::make_unique<SmtpSendCommand>("HELO", HostName()));
    case Next::kFinish:
      return Finish();
  }
}

ZNString SmtpStartSessionCommand::HostName() {
  const std::unique_ptr<CsConnectionEntry> local = link_.LocalHostEntry();
  return local ? CsWinSockDataParser(local->Data()).HostName() : host_;
}

void SmtpSendMailCommand::Step() {
  switch (next_) {
    case Next::kMail:
      next_ = Next::kRecipient;
      return IssueCommand(std::make_unique<SmtpSendCommand>("MAIL", "FROM:<" + sender_ + ">"));
    case Next::kRecipient:
      return NextRecipient();
    case Next::kUpload:
      next_ = Next::kEndOfData;
      return IssueCommand(std::make_unique<SmtpFileCommand>(message_.file));
    case Next::kEndOfData:
      next_ = Next::kFinish;
      return IssueCommand(std::make_unique<SmtpEOFCommand>(message_));
    case Next::kFinish:
      return Finish();
  }
}

void SmtpSendMailCommand::NextRecipient() {
  if (recipientCount_ == message_.recipients.size()) {
    // The recipients after a refused one were still offered, so that each refusal could be told;
    // only now is the message dropped.
    if (message_.status == SendState::kRefused) return Reset();
    next_ = Next::kUpload;
    return IssueCommand(std::make_unique<SmtpSendCommand>("DATA"));
  }
  recipient_ = message_.recipients[recipientCount_++];
  if (IsNumericDomain(recipient_)) {
    const size_t domain = recipient_.find('@') + 1;
    recipient_ = recipient_.substr(0, domain) + "[" + recipient_.substr(domain) + "]";
  }
  IssueCommand(std::make_unique<SmtpSendCommand>("RCPT", "TO:<" + recipient_ + ">"));
}

void SmtpSendMailCommand::Reset() {
  next_ = Next::kFinish;
  IssueCommand(std::make_unique<SmtpSendCommand>("RSET"));
}

// Places the refusal by next_ and recipientCount_: kRecipient with a count of 0 means MAIL, with a
// higher count RCPT, and kUpload means DATA. So 550 to MAIL concerns the session, 550 to RCPT that
// recipient, 550 to DATA the message, and 450 to any of them only puts off.
SmtpRefusal SmtpSendMailCommand::HandleRefusal() {
  constexpr std::string_view kServerCloses = "421";
  constexpr std::string_view kServerWantsLogin = "530";
  const std::string_view code = LastReplyCode();
  if (code == kServerCloses || code == kServerWantsLogin) return {};
  const bool isOfRecipient = next_ == Next::kRecipient && recipientCount_ > 0;
  if (code.starts_with('4')) return isOfRecipient ? PutOffRecipient() : PutOff();
  if (recipientCount_ == 0) return {};  // it is the sender whom the server doesn't want

  if (!isOfRecipient && !code.starts_with('5')) return {};
  message_.status = SendState::kRefused;
  if (!isOfRecipient) {
    Reset();
    return {SmtpRefusal::kMessage};
  }
  // Made before NextRecipient, which overwrites recipient_ with the next address.
  SmtpRefusal refusal{SmtpRefusal::kRecipient, recipient_};
  NextRecipient();
  return refusal;
}

SmtpRefusal SmtpSendMailCommand::PutOff() {
  message_.status = SendState::kPutOff;
  Reset();
  return {SmtpRefusal::kForNow};
}

// Where the recipients are too many for the server, those whom it has taken get the message first.
SmtpRefusal SmtpSendMailCommand::PutOffRecipient() {
  constexpr std::string_view kTooManyRecipients = "452";  // it may also mean a full mailbox
  const size_t place = recipientCount_ - 1;
  // With nobody refused, more recipients before this one than were put off means that somebody was
  // taken. At the fourth, place is 3; with one put off, two were taken.
  const bool isAnybodyTaken = message_.status == SendState::kNotSent && place > message_.putOff.size();
  if (isAnybodyTaken && LastReplyCode() == kTooManyRecipients) {
    // Drops this recipient and all behind it from the message. The count then equals the size, so
    // NextRecipient goes on to DATA.
    message_.recipients.resize(--recipientCount_);
    NextRecipient();
    return {SmtpRefusal::kOthers};
  }
  message_.putOff.push_back(place);
  // Nobody is left to get the message, so RSET has to follow instead of DATA.
  if (message_.putOff.size() == message_.recipients.size()) return PutOff();
  NextRecipient();
  return {SmtpRefusal::kForNow};
}

void SmtpEndSessionCommand::Step() {
  switch (next_) {
    case Next::kQuit:
      next_ = Next::kDisconnect;
      return IssueCommand(std::make_unique<SmtpSendCommand>("QUIT", "", true));
    case Next::kDisconnect:
      next_ = Next::kFinish;
      return IssueCommand(std::make_unique<SmtpEndCommand>());
    case Next::kFinish:
      return Finish();
  }
}

// The "[" counts as a letter here, so that an address in brackets doesn't get a second pair.
bool IsNumericDomain(std::string_view address) {
  const size_t at = address.find('@');
  if (at == address.npos) return false;
  return std::none_of(address.begin() + static_cast<std::ptrdiff_t>(at), address.end(),
                      [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '['; });
}

}  // namespace lark
