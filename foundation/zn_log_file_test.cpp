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
            "03/05/07 02:07 > NOOP<CR><LF>\r\n"
            "03/05/07 02:07 < a<CR><LF>b\r\n");
}

}  // namespace
}  // namespace lark
