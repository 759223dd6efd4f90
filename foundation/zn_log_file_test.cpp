/*
 * Checks the log file in a temporary Windows directory under a fixed clock, and the sink through a
 * subclass that collects its output in a string.
 */
#include "foundation/zn_log_file.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(ZnLogFile, StaysOffWithoutItsFile) {
  TemporaryHome home;
  ZnLogFile log;
  EXPECT_FALSE(log.IsEnabled());
  home.Write("Windows\\LKPOP.LOG", "");
  // The first answer is kept, so a file that appears later changes nothing for this object.
  EXPECT_FALSE(log.IsEnabled()) << "it counts from the next start on";
}

TEST(ZnLogFile, StartsAnewWithEachRunAndWritesALineForEachEntry) {
  TemporaryHome home;
  FakeClock clock(1173103620000);  // 2007-03-05 14:07:00 UTC
  home.Write("Windows\\LKPOP.LOG", "of the last run");
  ZnLogFile log;
  EXPECT_TRUE(log.IsEnabled());
  EXPECT_TRUE(log.WriteEntry("> ", "NOOP\r\n"));
  EXPECT_TRUE(log.WriteEntry("< ", "a\r\nb"));
  EXPECT_EQ(home.Read("Windows\\LKPOP.LOG"),
            "03/05/07 14:07 > NOOP<CR><LF>\r\n"
            "03/05/07 14:07 < a<CR><LF>b\r\n");
}

class TextSink : public LogSink {
 public:
  std::string text;
  using LogSink::Flag;

 private:
  void Write(const char* bytes, size_t count) override { text.append(bytes, count); }
  void EndLine() override { text += '\n'; }
};

TEST(LogSink, WritesOnlyUpToItsThreshold) {
  FakeClock clock(1173103620000);  // 2007-03-05 14:07:00
  TextSink sink;
  sink.SetThreshold(1);
  sink.SetLevel(2);
  // Codes 2 and 3 take effect even above the threshold. They cancel out, so the indent is 0 again
  // for the next part.
  for (uint32_t control = 0; control < 6; control++) sink.Apply(control);
  EXPECT_EQ(sink.text, "");

  sink.SetLevel(1);
  // Two indents, line start, date and line end; 99 is no known code and adds nothing.
  for (uint32_t control : {2u, 2u, 1u, 4u, 0u, 99u}) sink.Apply(control);
  EXPECT_EQ(sink.text, "\t\t3/5/2007\n");

  LogSink::SetTag("POP3");
  sink.text.clear();
  sink.Apply(LogSink::kStartLine);
  // The tag outlives this sink, so it has to be emptied for the tests that follow.
  LogSink::SetTag("");
  EXPECT_EQ(sink.text, "{POP3}\t\t");
}

TEST(LogSink, KeepsThreeFlags) {
  TextSink sink;
  sink.Apply(LogSink::kSetSecondFlag);
  sink.Apply(LogSink::kSetThirdFlag);
  sink.Apply(LogSink::kClearThirdFlag);
  EXPECT_FALSE(sink.Flag(0));
  EXPECT_TRUE(sink.Flag(1));
  EXPECT_FALSE(sink.Flag(2));
}

}  // namespace

}  // namespace lark
