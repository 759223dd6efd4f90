/*
 * Checks that a reply is put together correctly wherever it is cut, and which reply codes
 * CheckReply accepts for which command.
 */
#include "mailproto/smtp_string_response.h"

#include <gtest/gtest.h>

#include "mailproto/smtp_commands.h"

namespace lark {
namespace {

TEST(SmtpStringResponse, EndsWithTheLineThatHasNoHyphenWhereverTheReplyIsCut) {
  const std::string replies[] = {"250 ok\r\n", "250-a\r\n250-\r\n250 b\r\n", "250-a\r\n25\r\n", "\r\n"};
  for (const std::string& reply : replies) {
    // Each cut lies before the end, so the first part is never complete; a cut at 0 passes an
    // empty piece.
    for (size_t at = 0; at < reply.size(); at++) {
      SCOPED_TRACE(reply + " cut at " + std::to_string(at));
      SmtpStringResponse response;
      EXPECT_EQ(response.Parse(reply.substr(0, at)), Verdict::kFromStart);
      // The line added behind must stay out of the text, as the reply ends before it.
      EXPECT_EQ(response.Parse(reply.substr(at) + "220 of another reply\r\n"), Verdict::kComplete);
      EXPECT_EQ(std::string(response.Code()) + std::string(response.Text()), reply);
    }
  }
}

TEST(CheckReply, JudgesByCommand) {
  struct Case {
    const char* command;
    const char* reply;
    bool isAccepted;
  };
  // 199, 299 and 300 probe the edges of the accepted range, "2500" shows that three digits decide,
  // and RSET passes even with 500.
  const Case cases[] = {
      {"MAIL", "250 ok\r\n", true}, {"MAIL", "299\r\n", true},     {"MAIL", "354 go\r\n", false},
      {"DATA", "354 go\r\n", true}, {"DATA", "550 no\r\n", false}, {"RCPT", "199 x\r\n", false},
      {"RCPT", "300 x\r\n", false}, {"RSET", "500 x\r\n", true},   {"MAIL", "abc\r\n", false},
      {"MAIL", "2500 x\r\n", true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.command) + " " + c.reply);
    SmtpSendCommand command(c.command);
    command.Response().Parse(c.reply);
    EXPECT_EQ(CheckReply(command), c.isAccepted);
  }
}

}  // namespace
}  // namespace lark
