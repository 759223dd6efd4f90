/*
 * Sends one-line commands and keeps window messages moving while a transfer reports its progress.
 */
#include "mailproto/backgrounder_command.h"

#include "foundation/message_pump.h"
#include "mailproto/lk_internet_link.h"

namespace lark {

bool BackgrounderCommand::Progress(CsDataBlock& block, const CxProgress& progress) {
  // Read before the messages run, so a block that fails while they are handled still gives false
  // from this call.
  const bool hasFailed = block.HasFailed();
  if (!hasFailed) PumpMessages();
  ReportProgress(block, progress);
  return hasFailed;
}

bool BackgrounderCommand::SendLine(LkInternetLink& link, std::string_view text) {
  // The explicit 3 makes the zero byte part of the view.
  constexpr std::string_view kLineBreakers("\r\n\0", 3);
  if (text.find_first_of(kLineBreakers) != text.npos) return false;
  // line_ is a member, so the bytes in the send buffer stay valid after this method returns.
  line_ = text;
  line_ += "\r\n";
  SetSendBuffer(line_.data(), static_cast<int32_t>(line_.size()));
  SetLength(static_cast<int64_t>(line_.size()));
  link.SendBlock(*this);
  return true;
}

void BackgrounderCommand::SetErrorText(std::string_view text) {
  constexpr size_t kReadableLength = 1000;
  errorText_ = text.substr(0, kReadableLength);
}

}  // namespace lark
