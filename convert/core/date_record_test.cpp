/*
 * Checks the seconds, the way back and the mail text of dates on a clock that stands 300 minutes
 * west of UTC. The expected numbers cover both ends of the 32-bit count and both ends of the short
 * years.
 */
#include "convert/core/date_record.h"

#include <gtest/gtest.h>

#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {
namespace {

constexpr int kEasternStandard = -300;

TEST(DateRecord, NamesAMomentOnTheLocalClock) {
  // ToSeconds takes just the offset from the clock, so the time of 0 doesn't matter here.
  FakeClock clock(0, kEasternStandard);
  struct Case {
    const char* what;
    DateRecord date;
    uint32_t seconds;
  };
  // Zone 60 is 360 minutes ahead of the local zone, so that row is 21600 seconds lower. 05:00:01
  // at zone 0 is 00:00:01 local time and gives 1, while a second earlier the count is 0, the same
  // as for no date. One second past 4294967295 also gives 0.
  const Case cases[] = {
      {"local zone", {1998, 12, 9, 13, 5, 7, -300}, 2996053507},
      {"six hours further east", {1998, 12, 9, 13, 5, 7, 60}, 2996031907},
      {"short year", {98, 12, 9, 13, 5, 7, -300}, 2996053507},
      {"first short year", {40, 1, 1, 0, 0, 0, -300}, 1136073600},
      {"last short year", {100, 1, 1, 0, 0, 0, -300}, 3029529600},
      {"short year of this century", {39, 1, 1, 0, 0, 0, -300}, 4260297600},
      {"no month", {1998, 0, 9, 13, 5, 7, -300}, 0},
      {"no such day", {1998, 4, 31, 13, 5, 7, -300}, 0},
      {"no such hour", {1998, 4, 30, 24, 5, 7, -300}, 0},
      {"no such year", {101, 4, 30, 13, 5, 7, -300}, 0},
      {"before the first second", {1904, 1, 1, 5, 0, 0, 0}, 0},
      {"first second", {1904, 1, 1, 5, 0, 1, 0}, 1},
      {"last second", {2040, 2, 6, 6, 28, 15, -300}, 4294967295},
      {"behind the last second", {2040, 2, 6, 6, 28, 16, -300}, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.date.ToSeconds(), c.seconds);
  }
}

TEST(DateRecord, ComesBackFromItsSeconds) {
  // 18:05:07 UTC in milliseconds, which is 13:05:07 on this clock.
  FakeClock clock(913'226'707'000, kEasternStandard);
  DateRecord now;
  now.SetNow();
  EXPECT_EQ(now, (DateRecord{1998, 12, 9, 13, 5, 7, -300}));
  EXPECT_EQ(now.ToSeconds(), GetMacEpochTime());
  EXPECT_EQ(DateRecord().SetFromSeconds(4294967295), (DateRecord{2040, 2, 6, 6, 28, 15, -300}));
}

TEST(DateRecord, WritesItselfForMessages) {
  EXPECT_EQ((DateRecord{1998, 12, 9, 13, 5, 7, -300}.ToText()), "09-Dec-1998 13:05:07 -0500");
  // A short year is written as it is held, and 330 minutes become 5 hours and 30 minutes.
  EXPECT_EQ((DateRecord{98, 1, 31, 0, 0, 0, 330}.ToText()), "31-Jan-98 00:00:00 +0530");
  // Month 13 has no name, so nothing stands between the two dashes.
  EXPECT_EQ((DateRecord{1998, 13, 1, 0, 0, 0, -30}.ToText()), "01--1998 00:00:00 -0030");
}

}  // namespace
}  // namespace lark
