#include "mailproto/pop3_command.h"

#include "mailproto/mail_texts.h"

namespace lark {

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

}  // namespace lark
