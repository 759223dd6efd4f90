/*
 * Runs server texts through SetPopServer and compares host, port and APOP setting.
 */
#include "mailproto/lk_backgnd_data.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(LkBackgndData, TakesAServerTextApart) {
  struct Case {
    const char* text;
    uint16_t port;
    bool useApop;
  };
  // In "x::no" an unknown field, an empty one and "no" change nothing: only a field that is
  // exactly "n" turns APOP off.
  const Case cases[] = {
      {"ann@srv", 110, true},        {"ann@srv:1110", 1110, true},  {"ann@srv:n", 110, false},
      {"ann@srv:995:n", 995, false}, {"ann@srv:n:995", 995, false}, {"ann@srv:x::no", 110, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    LkBackgndData data;
    data.SetPopServer(c.text);
    EXPECT_EQ(data.popServer, "ann@srv");
    EXPECT_EQ(data.popPort, c.port);
    EXPECT_EQ(data.useApop, c.useApop);
  }
}

}  // namespace
}  // namespace lark
