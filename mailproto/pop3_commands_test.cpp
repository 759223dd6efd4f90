/*
 * Checks that MakeApopDigest finds the time stamp in a greeting and hashes it with the password.
 */
#include "mailproto/pop3_commands.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(MakeApopDigest, HashesTheTimeStampAndThePassword) {
  struct Case {
    const char* greeting;
    std::optional<ZNString> digest;
  };
  const ZNString digest = "c4c9334bac560ecc979e58001b3e22fb";
  // The stamp runs from the first "<" to the next ">". A ">" before it and a second pair behind it
  // don't count.
  const Case cases[] = {
      {" POP3 server ready <1896.697170952@dbc.mtview.ca.us>\r\n", digest},
      {" a > b <1896.697170952@dbc.mtview.ca.us> <x>\r\n", digest},
      {" no stamp\r\n", std::nullopt},
      {" a > b <1896.697170952\r\n", std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.greeting);
    EXPECT_EQ(MakeApopDigest(c.greeting, "tanstaaf"), c.digest);
  }
}

}  // namespace
}  // namespace lark
