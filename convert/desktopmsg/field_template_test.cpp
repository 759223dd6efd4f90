/*
 * Checks the expansion of field templates against a table of cases, under a fixed clock. Each case
 * compares both the value and the number of bytes left in the body stream, since a caller may go
 * on reading there.
 */
#include "convert/desktopmsg/field_template.h"

#include <gtest/gtest.h>

#include "convert/core/memory_stream.h"
#include "platform/clock.h"

namespace lark {
namespace {

TEST(ExpandFieldTemplate, MakesEachLineWhatItNames) {
  // 13:05:07 in UTC less 300 minutes gives 08:05:07. The clock must exist before the expansion
  // asks for the time.
  const FakeClock clock(913208707000, -300);  // 1998-12-09 08:05:07 there
  const std::string now = "09-Dec-1998 08:05:07 -0500";
  const HeaderValueTable mood{{"x-mood", "fine"}};
  // These names are also built-in words; the case that uses them expects the table to win, and the
  // unused body to follow the last line.
  const HeaderValueTable own{{"body", "B"}, {"date", "D"}};
  const std::string text(100, 't');
  // Longer than one body may be: with a line "body" 27699 bytes are taken and 2301 stay, without
  // one 27700 and 2300. A second line "body" takes the remaining 2301.
  const std::string longText(30000, 't');
  struct Case {
    const char* what;
    const HeaderValueTable* table;
    std::string fieldTemplate;
    const std::string* body;
    std::string value;
    size_t bodyLeft;
  };
  const Case cases[] = {
      {"header field and body", &mood, "X-Mood\rbody", &text, "fine\r" + text + "\r", 0},
      {"lines of the form editor", &mood, "X-Mood\r\nbody\r\n", &text, "fine\r" + text + "\r", 0},
      {"last line ended", &mood, "X-Mood\r", nullptr, "fine\r", 0},
      {"empty line", &mood, "X-Mood\r\r", nullptr, "fine\r\r", 0},
      {"now", &mood, "DATE\rX-Mood", nullptr, now + "fine\r", 0},
      {"the message's own fields", &own, "date\rbody", &text, "D\rB\r" + text, 0},
      {"plain lines", nullptr, "X-Mood\r body\rBody", nullptr, "X-Mood\r body\rBody\r", 0},
      {"the longest line", nullptr, std::string(255, 'x'), nullptr, std::string(255, 'x') + "\r", 0},
      {"long body", nullptr, "body", &longText, longText.substr(0, 27699) + "\r", 2301},
      {"long body behind the text", nullptr, "", &longText, longText.substr(0, 27700), 2300},
      {"body in two parts", nullptr, "body\rbody", &longText,
       longText.substr(0, 27699) + "\r" + longText.substr(0, 2301) + "\r", 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // A case without a body passes null, and its empty stream then has 0 bytes left.
    ByteStreamOnMemory body(c.body ? std::string_view(*c.body) : std::string_view());
    EXPECT_EQ(ExpandFieldTemplate(c.table, c.fieldTemplate, c.body ? &body : nullptr), c.value);
    EXPECT_EQ(body.ReadToEnd().size(), c.bodyLeft);
  }
}

}  // namespace
}  // namespace lark
