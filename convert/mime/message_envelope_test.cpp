/*
 * Checks that undeclared Japanese becomes Shift-JIS in subjects and address names, while plain,
 * mixed and empty texts stay as they are.
 */
#include "convert/mime/message_envelope.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"

namespace lark {
namespace {

TEST(MessageEnvelope, TurnsUndeclaredJapaneseIntoShiftJis) {
  const std::string_view jis = "\x1B$BF|K\\\x1B(B";
  const std::string_view shiftJis = "\x93\xFA\x96{";
  MessageEnvelope envelope;
  envelope.subject.AssignBytes(jis);
  envelope.shortSubject.AssignBytes("plain");
  envelope.to.resize(3);
  envelope.to[0].displayName.AssignText(jis, kCharsetUsAscii);
  envelope.to[1].displayName.AssignText(jis, kCharsetUsAscii);
  // A second run with a charset of its own shows that the name had encoded words, so its first run
  // must keep the same bytes that are converted in the entry before.
  envelope.to[1].displayName.Text().AppendRun("x", kCharsetLatin1);
  envelope.ConvertJapaneseTexts();

  EXPECT_EQ(envelope.subject, shiftJis);
  EXPECT_EQ(envelope.shortSubject, "plain");
  EXPECT_EQ(envelope.to[0].displayName.Text().FirstRun().Text(), shiftJis);
  EXPECT_EQ(envelope.to[1].displayName.Text().FirstRun().Text(), jis);
  EXPECT_TRUE(envelope.to[2].displayName.Text().IsEmpty());
}

}  // namespace
}  // namespace lark
