/*
 * Feeds replies to the parsers by hand, without a connection, and checks the verdict, the text
 * that is kept and the file that is written. A network may split a reply anywhere, so several
 * tests cut the same reply at one position after another and expect the same result. Others go to
 * the limits of memory, file and length, and the last one judges SMTP codes by command.
 */
#include "mailproto/replies.h"

#include <gtest/gtest.h>

#include "mailproto/smtp_commands.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(Pop3StringResponse, TellsSuccessAndTextOfAStatusLine) {
  struct Case {
    const char* line;
    bool isOk;
    const char* text;
  };
  const Case cases[] = {
      {"+OK ready\r\n", true, " ready\r\n"},
      {"-ERR no such mail\r\n", false, " no such mail\r\n"},
      {"+ok\r\n", false, "+ok\r\n"},
      {"\r\n", false, "\r\n"},
  };
  // The status word counts only in capitals; where there is none, ReplyText gives back the whole
  // line.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.line);
    Pop3StringResponse reply;
    EXPECT_EQ(reply.Parse(c.line), Verdict::kComplete);
    EXPECT_EQ(reply.IsOk(), c.isOk);
    EXPECT_EQ(reply.ReplyText(), c.text);
  }
}

TEST(Pop3StringResponse, KeepsNoEndlessLineInMemory) {
  Pop3StringResponse reply;
  const std::string piece(1 << 20, 'x');
  Verdict verdict = Verdict::kFromStart;
  int pieces = 0;
  // Four pieces make just the 4 MiB that are allowed; the fifth goes over and fails.
  for (; verdict == Verdict::kFromStart && pieces < 100; pieces++) verdict = reply.Parse(piece);
  EXPECT_EQ(verdict, Verdict::kFailed);
  EXPECT_LT(pieces, 10);
}

// Hands the reply over in two pieces, cut at `at`.
Verdict ParseInTwo(Pop3FileResponse& response, std::string_view reply, size_t at) {
  const Verdict first = response.Parse(reply.substr(0, at));
  return first == Verdict::kFromStart ? response.Parse(reply.substr(at)) : first;
}

TEST(Pop3FileResponse, WritesTheBodyAsItCameWhereverTheReplyIsCut) {
  TemporaryHome home;
  // Bare line feeds, a doubled CR and an empty line must reach the file unchanged, and a body of
  // nothing but the end mark must be recognised too.
  const std::string bodies[] = {"..a\r\nb\r\n.\r\n", ".\r\n", "a\nb\r\r\n\r\n.\r\n", "\r\n.\r\n"};
  for (const std::string& body : bodies) {
    const std::string reply = "+OK 9\r\n" + body;
    // At 0 the first piece is empty; at the full size it completes the reply, and ParseInTwo hands
    // over no second one.
    for (size_t at = 0; at <= reply.size(); at++) {
      SCOPED_TRACE(body + " cut at " + std::to_string(at));
      ZnFile file(home.Path("mail"));
      Pop3FileResponse response(file);
      EXPECT_EQ(ParseInTwo(response, reply, at), Verdict::kComplete);
      EXPECT_FALSE(file.IsOpen());
      EXPECT_EQ(home.Read("mail"), body);
    }
  }
}

TEST(Pop3FileResponse, TakesSingleBytes) {
  TemporaryHome home;
  ZnFile file(home.Path("mail"));
  Pop3FileResponse response(file);
  const std::string_view reply = "+OK\r\nSubject: x\r\n\r\n.\r\n";
  for (size_t i = 0; i < reply.size(); i++) {
    EXPECT_EQ(response.Parse(reply.substr(i, 1)),
              i + 1 == reply.size() ? Verdict::kComplete : Verdict::kFromStart);
  }
  EXPECT_EQ(home.Read("mail"), "Subject: x\r\n\r\n.\r\n");
  // Once the end has come, further bytes are an error.
  EXPECT_EQ(response.Parse("more"), Verdict::kFailed);
}

TEST(Pop3FileResponse, LeavesTheFileAloneWhenRefused) {
  TemporaryHome home;
  home.Write("mail", "before");
  ZnFile file(home.Path("mail"));
  Pop3FileResponse response(file);
  // Opening would truncate the file, so its old text proves that it wasn't opened.
  EXPECT_EQ(response.Parse("-ERR no\r\n"), Verdict::kComplete);
  EXPECT_FALSE(response.IsOk());
  EXPECT_EQ(home.Read("mail"), "before");
}

TEST(Pop3FileResponse, IsCutOffWhenTheFileCantBeWrittenOrGetsTooLong) {
  TemporaryHome home;
  ZnFile missing(home.Path("missing\\mail"));
  // This device can be opened, but has no room for what is written.
  ZnFile full("C:\\dev\\full");
  ZnFile file(home.Path("mail"));
  Pop3FileResponse responses[] = {Pop3FileResponse(missing), Pop3FileResponse(full),
                                  Pop3FileResponse(file, 100000)};
  for (Pop3FileResponse& response : responses) {
    Verdict verdict = response.Parse("+OK\r\n");
    for (int i = 0; i < 1000 && verdict == Verdict::kFromStart; i++) {
      verdict = response.Parse(std::string(1000, 'x'));
    }
    EXPECT_EQ(verdict, Verdict::kFailed);
    EXPECT_TRUE(response.IsCutOff());
    EXPECT_EQ(response.Parse("\r\n.\r\n"), Verdict::kFailed);
  }
  // A hundred pieces of 1000 bytes fit exactly; the next is dropped whole.
  EXPECT_EQ(home.Read("mail").size(), 100'000u);

  Pop3FileResponse small(full);
  // So short a body may wait in a buffer until the file is closed, so a failing Close must count
  // as well.
  EXPECT_EQ(small.Parse("+OK\r\n.\r\n"), Verdict::kFailed);
  EXPECT_TRUE(small.IsCutOff());
}

TEST(SmtpStringResponse, EndsWithTheLineThatHasNoHyphenWhereverTheReplyIsCut) {
  // The line "25\r\n" has a line feed where the hyphen would be, so it ends the reply despite its
  // short code.
  const std::string replies[] = {"250 ok\r\n", "250-a\r\n250-\r\n250 b\r\n", "250-a\r\n25\r\n", "\r\n"};
  for (const std::string& reply : replies) {
    for (size_t at = 0; at < reply.size(); at++) {
      SCOPED_TRACE(reply + " cut at " + std::to_string(at));
      SmtpStringResponse response;
      EXPECT_EQ(response.Parse(reply.substr(0, at)), Verdict::kFromStart);
      // The bytes behind the last line are dropped and don't get into Text.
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
  const Case cases[] = {
      {"MAIL", "250 ok\r\n", true}, {"MAIL", "299\r\n", true},     {"MAIL", "354 go\r\n", false},
      {"DATA", "354 go\r\n", true}, {"DATA", "550 no\r\n", false}, {"RCPT", "199 x\r\n", false},
      {"RCPT", "300 x\r\n", false}, {"RSET", "500 x\r\n", true},   {"MAIL", "abc\r\n", false},
      {"MAIL", "2500 x\r\n", true},
  };
  // Only three characters make the code, so "2500" passes as 250. RSET is accepted even with 500,
  // and 354 suits DATA but not MAIL.
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.command) + " " + c.reply);
    SmtpSendCommand command(c.command);
    command.Response().Parse(c.reply);
    EXPECT_EQ(CheckReply(command), c.isAccepted);
  }
}

}  // namespace
}  // namespace lark
