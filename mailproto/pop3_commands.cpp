#include "mailproto/pop3_commands.h"

#include "mailproto/lk_internet_link.h"
#include "mailproto/mail_texts.h"

namespace lark {

Pop3SendCommand::Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument)
    : refusal_(refusal),
      line_(std::string(name).append(argument)),
      response_(std::make_unique<Pop3StringResponse>()) {}

Pop3SendCommand::Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument,
                                 ZnFile& workFile)
    : refusal_(refusal),
      line_(std::string(name).append(argument)),
      response_(std::make_unique<Pop3FileResponse>(workFile)) {}

void Pop3SendCommand::Send(LkInternetLink& link) {
  if (SendLine(link, line_)) return;
  SetResult(refusal_);
  SetErrorText(LoadString(MailText::kUnusableText));
}

Verdict Pop3SendCommand::EvaluateReply(CsDataBlock& block) {
  if (&block != response_.get()) return Verdict::kComplete;
  const bool hadEnded = IsDone();
  const Verdict verdict = response_->TakePiece();
  if (verdict == Verdict::kFromStart) return verdict;
  SetDone();
  if (verdict == Verdict::kFailed) {
    SetResult(hadEnded ? Pop3Result::kExtraData : Pop3Result::kFileFailed);
  } else if (!response_->IsOk()) {
    SetResult(refusal_);
  }
  return verdict;
}

void Pop3StartCommand::Send(LkInternetLink& link) {
  if (!link.OpenConnection()) SetResult(Pop3Result::kLinkFailed);
}

Verdict Pop3StartCommand::EvaluateReply(CsDataBlock& block) {
  if (&block != &response_) return Verdict::kComplete;
  const Verdict verdict = response_.TakePiece();
  if (verdict != Verdict::kFromStart) SetDone();
  return verdict;
}

Pop3MailRequest::Pop3MailRequest(int32_t number, Pop3Message& message, BackgndStatusHandler& status)
    : Pop3SendCommand(Pop3Result::kRetrieveRefused, "RETR ", std::to_string(number), message.file) {
  SetStatusHandler(&status);
}

bool Pop3MailRequest::ReportProgress(CsDataBlock&, const CxProgress&) {
  Status()->AnimateIcons4000();
  return false;
}

}  // namespace lark
