#include "mailproto/smtp_commands.h"

#include <chrono>
#include <cstdlib>

#include "mailproto/lk_internet_link.h"
#include "mailproto/mail_texts.h"

namespace lark {

void SmtpCommand::SetResult(SmtpResult code) {
  if (IsPending()) {
    resultCode_ = code;
    if (code == SmtpResult::kFileFailed) SetErrorText(LoadString(MailText::kFileError));
    if (code == SmtpResult::kLinkClosed) SetErrorText(LoadString(MailText::kSessionTerminated));
  }
  SetDone();
}

Verdict SmtpCommand::EvaluateReply(CsDataBlock& block) {
  if (block.HasFailed()) SetResult(SmtpResult::kFileFailed);
  if (&block != &response_) return Verdict::kComplete;
  const Verdict verdict = response_.TakePiece();
  if (verdict == Verdict::kFromStart) return verdict;
  if (verdict == Verdict::kFailed || !CheckReply(*this)) {
    if (IsPending()) SetErrorText(ReplyText());
    SetResult(SmtpResult::kRefused);
  }
  SetDone();
  return verdict;
}

bool SmtpCommand::ReportProgress(CsDataBlock&, const CxProgress&) {
  if (Status()) Status()->AnimateIcons4003();
  return false;
}

bool CheckReply(const SmtpCommand& command) {
  const int code = std::atoi(std::string(command.ReplyCode()).c_str());
  if (command.Name() == "DATA") return code == 354;  // any other means that no text is expected
  if (code >= 200 && code < 300) return true;
  // A reset can't fail in a way that matters: the next command shows whether the server goes on.
  return command.Name() == "RSET";
}

void SmtpSendCommand::Send(LkInternetLink& link) {
  link_ = &link;
  std::string line = Name();
  if (!argument_.empty()) line += " " + argument_;
  if (SendLine(link, line)) return;
  SetErrorText(LoadString(MailText::kUnusableText));
  SetResult(SmtpResult::kRefused);
}

bool SmtpSendCommand::OnLinkState(StreamState state) {
  if (state != StreamState::kDisconnected || !closeOnPeerClose_) return false;
  link_->Close();
  return true;
}

void SmtpStartCommand::Send(LkInternetLink& link) {
  if (!link.OpenConnection()) SetResult(SmtpResult::kLinkFailed);
}

void SmtpFileCommand::Send(LkInternetLink& link) {
  link.SendBlock(*this);
  if (HasFailed()) SetResult(SmtpResult::kFileFailed);
}

Verdict SmtpFileCommand::EvaluateReply(CsDataBlock& block) {
  if (&block == &Response()) return SmtpCommand::EvaluateReply(block);
  if (block.HasFailed()) SetResult(SmtpResult::kFileFailed);
  SetDone();
  return Verdict::kComplete;
}

void SmtpEOFCommand::Send(LkInternetLink& link) {
  static char line[] = "\r\n.\r\n";
  SetSendBuffer(line, sizeof(line) - 1);
  SetLength(sizeof(line) - 1);
  // The server may examine the message before it answers. Given up meanwhile, the message would go out twice.
  constexpr std::chrono::minutes kPatience{10};
  link.SendBlock(*this, kPatience);
}

Verdict SmtpEOFCommand::EvaluateReply(CsDataBlock& block) {
  const bool wasDone = IsDone();  // then the outbox may have put the next message in the place of this one
  const Verdict verdict = SmtpCommand::EvaluateReply(block);
  if (!wasDone && IsDone() && IsPending()) message_.status = SendState::kSent;
  return verdict;
}

void SmtpEndCommand::Send(LkInternetLink& link) { link.Close(); }

bool SmtpEndCommand::OnLinkState(StreamState state) {
  if (state == StreamState::kClosed) SetDone();
  return true;
}

}  // namespace lark
