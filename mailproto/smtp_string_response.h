#pragma once

#include <string>
#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/reply_buffer.h"

namespace lark {

// The reply of an SMTP server: one line, or several of which all but the last have a "-" behind the code.
class SmtpStringResponse : public ReplyBuffer {
 public:
  SmtpStringResponse() : ReplyBuffer(512) {}

  Verdict Parse(std::string_view bytes) override;

  // The three digits in front of the reply, or what stands there.
  std::string_view Code() const { return std::string_view(text_).substr(0, 3); }
  // All that follows them: the blank, the rest of the reply, its line ends.
  std::string_view Text() const;

 private:
  ZNString text_;
  std::string line_;  // the one that is still coming
};

}  // namespace lark
