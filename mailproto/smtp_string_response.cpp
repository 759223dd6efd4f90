/*
 * Gathers a server reply from pieces cut anywhere: line_ keeps an unfinished line until the next
 * call, and text_ collects the finished ones.
 */
#include "mailproto/smtp_string_response.h"

#include <algorithm>

namespace lark {

Verdict SmtpStringResponse::Parse(std::string_view bytes) {
  while (TakeLine(bytes, line_)) {
    // The size is tested first, as a line like "\r\n" has no fourth character.
    const bool isLast = line_.size() < 4 || line_[3] != '-';
    text_ += line_;
    line_.clear();
    if (isLast) return Verdict::kComplete;
  }
  return text_.size() + line_.size() > kLongestReply ? Verdict::kFailed : Verdict::kFromStart;
}

std::string_view SmtpStringResponse::Text() const {
  return std::string_view(text_).substr(std::min<size_t>(text_.size(), 3));
}

}  // namespace lark
