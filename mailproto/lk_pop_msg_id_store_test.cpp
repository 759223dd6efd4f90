#include "mailproto/lk_pop_msg_id_store.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkPopMsgIDStore, ReadsWellFormedLinesAndTellsWhetherTheListIsWhole) {
  struct Case {
    const char* what;
    std::string file;
    bool isWhole;
    std::string entries;
  };
  const std::string longId(70000, 'x');
  const Case cases[] = {
      {"plain", "1 A\r\n2 b c\r\n.\r\n", true, "1=A,2=b c,"},
      {"line feeds alone", "1 A\n.\n", true, "1=A,"},
      {"bad lines in the middle", "1 A\r\nnonsense\r\nx B\r\n 7\r\n\r\n2 B\r\n.\r\n", true, "1=A,2=B,"},
      {"sign and second blank", "+17  A\r\n.\r\n", true, "17= A,"},
      {"long identifier", "1 " + longId + "\r\n2 B\r\n.\r\n", true, "1=" + longId + ",2=B,"},
      {"cut off", "1 A\r\n2 B\r\n", false, "1=A,2=B,"},
      {"empty file", "", false, ""},
      {"nothing on the server", ".\r\n", true, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TemporaryHome home;
    LkPopMsgIDStore store(home.Write("UIDLIST.DAT", c.file));
    EXPECT_EQ(store.Load(), c.isWhole);
    std::string entries;
    for (const LkPopUniqueMsgID& entry : store.Entries()) {
      entries += std::to_string(entry.number) + "=" + entry.id + ",";
    }
    EXPECT_EQ(entries, c.entries);
  }
}

TEST(LkPopMsgIDStore, IsNotWholeWithoutAFile) {
  TemporaryHome home;
  EXPECT_FALSE(LkPopMsgIDStore(home.Path("UIDLIST.DAT")).Load());
}

TEST(LkPopUniqueMsgID, ComparesWithCase) {
  LkPopUniqueMsgID upper, lower;
  upper.id = "AB";
  lower.id = "Ab";
  EXPECT_FALSE(upper.IsEqual(lower));
  EXPECT_TRUE(upper.IsLess(lower));
}

}  // namespace
}  // namespace lark
