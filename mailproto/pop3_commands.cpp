#include "mailproto/pop3_commands.h"

#include "foundation/md5.h"
#include "mailproto/lk_internet_link.h"
#include "mailproto/mail_texts.h"

namespace lark {

std::optional<ZNString> MakeApopDigest(std::string_view greeting, std::string_view password) {
  const size_t start = greeting.find('<');
  if (start == greeting.npos) return std::nullopt;
  const size_t end = greeting.find('>', start);
  if (end == greeting.npos) return std::nullopt;

  return ZNString(MD5HexDigest(std::string(greeting.substr(start, end + 1 - start)).append(password)));
}

Pop3Command::Poll Pop3Command::PollStatus() {
  for (;;) {
    if (resultCode_ != Pop3Result::kNone) return Poll::kFailed;
    if (!IsDone()) return Poll::kBusy;
    if (!Succeeded()) return Poll::kFailed;
    if (!AdvancePhase()) return Poll::kDone;
  }
}

void Pop3Command::SetResult(Pop3Result code) {
  SetDone();
  if (resultCode_ != Pop3Result::kNone) return;
  resultCode_ = code;
  switch (code) {
    case Pop3Result::kFileFailed:
      return SetErrorText(LoadString(MailText::kFileError));
    case Pop3Result::kQuitRefused:
      return SetErrorText(LoadString(MailText::kCantQuit));
    case Pop3Result::kListRefused:
      return;
    default:
      return SetErrorText(Response().StatusLine());
  }
}

Pop3SendCommand::Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument)
    : refusal_(refusal),
      line_(std::string(name).append(argument)),
      response_(std::make_unique<Pop3StringResponse>()) {}

Pop3SendCommand::Pop3SendCommand(Pop3Result refusal, std::string_view name, std::string_view argument,
                                 ZnFile& workFile, int64_t longest)
    : refusal_(refusal),
      line_(std::string(name).append(argument)),
      response_(std::make_unique<Pop3FileResponse>(workFile, longest)) {}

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
