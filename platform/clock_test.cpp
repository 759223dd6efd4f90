/*
 * Checks the fake clock's arithmetic, then the real conversions under zones set through TZ.
 */
#include "platform/clock.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

#include <chrono>
#include <thread>

namespace lark {
namespace {

constexpr int64_t kMarchAfternoon = 1173103620;  // 2007-03-05 14:07:00 UTC

TEST(Clock, StandsWhereATestPutsItUntilItAdvances) {
  FakeClock clock(kMarchAfternoon * 1000, -300);
  const uint32_t ticks = GetTickCount();
  // 61.005 seconds after 09:07:00 local time is 09:08:01.005.
  clock.Advance(61'005);

  EXPECT_EQ(GetTickCount() - ticks, 61'005u);
  EXPECT_EQ(UnixSeconds(), kMarchAfternoon + 61);
  EXPECT_EQ(LocalOffsetMinutes(), -300);
  LocalTime local = GetLocalTime();
  EXPECT_EQ(local.year, 2007);
  EXPECT_EQ(local.month, 3);
  EXPECT_EQ(local.day, 5);
  EXPECT_EQ(local.dayOfWeek, 1);
  EXPECT_EQ(local.hour, 9);
  EXPECT_EQ(local.minute, 8);
  EXPECT_EQ(local.second, 1);
  EXPECT_EQ(local.millisecond, 5);
  EXPECT_EQ(FromLocalTime(local), kMarchAfternoon + 61);
}

TEST(Clock, UsesTheOffsetThatWasInForceThen) {
  // TZ counts westwards, so CET-1 is one hour east of UTC. March 5 comes before the change on the
  // last Sunday, so 14:07 UTC reads 15; July has two hours, so 10:00 reads 12.
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  constexpr int64_t kJulyNoon = 1183284000;  // 2007-07-01 10:00:00 UTC
  EXPECT_EQ(ToLocalTime(kMarchAfternoon).hour, 15);
  EXPECT_EQ(ToLocalTime(kJulyNoon).hour, 12);
  EXPECT_EQ(FromLocalTime(ToLocalTime(kJulyNoon)), kJulyNoon);
  unsetenv("TZ");
  tzset();
}

TEST(Clock, FollowsAUserWhoMovesToAnotherZone) {
  setenv("TZ", "CET-1", 1);
  tzset();
  EXPECT_EQ(ToLocalTime(kMarchAfternoon).hour, 15);
  setenv("TZ", "JST-9", 1);
  // No tzset here: the clock must notice the new zone itself, and it looks at most once a second.
  std::this_thread::sleep_for(std::chrono::seconds(1));
  EXPECT_EQ(LocalOffsetMinutes(), 540);
  EXPECT_EQ(ToLocalTime(kMarchAfternoon).hour, 23);
  unsetenv("TZ");
}

}  // namespace
}  // namespace lark
