/*
 * Feeds control codes to a sink that collects its output in a string, and checks the threshold,
 * the indent, the line tag and the flags.
 */
#include "foundation/log_sink.h"

#include <gtest/gtest.h>

#include "platform/clock.h"

namespace lark {
namespace {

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
  // None of these codes may write anything, as level 2 is above the threshold of 1.
  for (uint32_t control = 0; control < 6; control++) sink.Apply(control);
  EXPECT_EQ(sink.text, "");

  // The indent counts on in silence.
  sink.SetLevel(1);
  // The silent indent and outdent cancelled out, so the two indents here give two tabs. The
  // unknown code 99 adds nothing.
  for (uint32_t control : {2u, 2u, 1u, 4u, 0u, 99u}) sink.Apply(control);
  EXPECT_EQ(sink.text, "\t\t3/5/2007\n");

  LogSink::SetTag("POP3");
  sink.text.clear();
  sink.Apply(LogSink::kStartLine);
  // The tag outlives the sink, so it is emptied for the tests that follow.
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
