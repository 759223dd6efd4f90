/*
 * Checks the date conversions and texts against one known afternoon, given both as a Mac date and
 * as a file time. Tests of the current time set a fake clock, and those of regional texts write a
 * WIN.INI into a temporary home first. Several cases use a zone east of UTC, to show where the
 * offset counts and where it must not.
 */
#include "foundation/mac_date.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

constexpr uint32_t kMarchAfternoon = 3255948420;               // 2007-03-05 14:07:00
constexpr uint64_t kMarchAfternoonTicks = 128175772200000000;  // the same as a file time

TEST(MacDate, CountsOnTheLocalWallClock) {
  // The wall-clock time in Unix milliseconds. The clock is set an hour earlier and its zone an
  // hour east, so the local time comes out as the constant again.
  const int64_t kUtc = (int64_t{kMarchAfternoon} - kMacToUnixSeconds) * 1000;
  FakeClock berlin(kUtc - 3600 * 1000, 60);
  EXPECT_EQ(GetMacEpochTime(), kMarchAfternoon);
  const LocalTime time = MacSecondsToSystemTime(kMarchAfternoon);
  EXPECT_EQ(time.year, 2007);
  EXPECT_EQ(time.month, 3);
  EXPECT_EQ(time.day, 5);
  EXPECT_EQ(time.dayOfWeek, 1);
  EXPECT_EQ(time.hour, 14);
  EXPECT_EQ(time.minute, 7);
  EXPECT_EQ(SystemTimeToMacSeconds(time), kMarchAfternoon);
}

TEST(MacDate, ConvertsFileTimesAndBack) {
  EXPECT_EQ(MacSecondsToFileTime(kMarchAfternoon), kMarchAfternoonTicks);
  // One unit short of the next second, which still rounds down.
  EXPECT_EQ(FileTimeToMacSeconds(kMarchAfternoonTicks + 9999999), kMarchAfternoon);
  // Mac date 0 is the start of 1904, far from 0 as a file time.
  EXPECT_EQ(MacSecondsToFileTime(0), 95616288000000000u);
  EXPECT_EQ(FileTimeToMacSeconds(95616288000000000), 0u);
}

TEST(MacDate, WritesDatesAndTimes) {
  EXPECT_EQ(MacDateText(kMarchAfternoon, DateStyle::kShort), "3/5/2007");
  EXPECT_EQ(MacDateText(kMarchAfternoon, DateStyle::kLong), "Monday, March 5, 2007");
  EXPECT_EQ(MacDateText(kMarchAfternoon, DateStyle::kAbbreviated), "Mon, Mar 5, 2007");
  EXPECT_EQ(MacTimeText(kMarchAfternoon, true), "2:07:00 PM");
  // Midnight shows as 12, not 0.
  EXPECT_EQ(MacTimeText(0, false), "12:00 AM");
}

TEST(MacDate, PadsNumbers) {
  EXPECT_EQ(NumberToPaddedText(7, 2), "07");
  EXPECT_EQ(NumberToPaddedText(2005, 2), "05");
  EXPECT_EQ(NumberToPaddedText(123, 0), "123");
}

TEST(MacDate, FormatsTheCurrentTime) {
  // The clock itself stands at 09:04:05 UTC, and the 120 minutes make it 11:04:05.
  FakeClock clock(1191747845000, 120);  // Sunday, 2007-10-07 11:04:05 two hours east
  struct Case {
    const char* format;
    bool utc;
    const char* text;
  };
  const Case cases[] = {
      {"%D.%M.%Y %H:%N:%S", false, "07.10.2007 11:04:05"},
      {"%d.%m.%y %h:%n:%s", true, "7.10.07 9:4:5"},
      {"%w, %d %p", false, "Sun, 7 Okt"},
      {"%W %P%", false, "Sunday Oktober"},
  };
  for (const Case& c : cases) EXPECT_EQ(FormatCurrentTime(c.format, c.utc), c.text);
  // The second percent sign is taken as the token, so there is no way to write one by doubling it.
  EXPECT_THROW(FormatCurrentTime("100%%", false), win_error);
  EXPECT_THROW(FormatCurrentTime("%x", false), win_error);
}

TEST(MacDate, CountsTicksInSixtiethsOfASecond) {
  FakeClock clock(1000);
  EXPECT_EQ(TickCount(), 60u);
  clock.Advance(16);
  // 1016 ms make 60.96 ticks, cut to 60; 1017 ms make 61.02.
  EXPECT_EQ(TickCount(), 60u);
  clock.Advance(1);
  EXPECT_EQ(TickCount(), 61u);
}

TEST(MacDate, SwapsBytes) { EXPECT_EQ(SwapBytes32(0x12345678), 0x78563412u); }

TEST(IntlDateTime, FollowsTheRegionalSettings) {
  struct Case {
    const char* settings;
    LocalTime time;
    const char* date;
    const char* clock;
    const char* withSuffix;
  };
  const LocalTime afternoon{.year = 2007, .month = 3, .day = 5, .hour = 14, .minute = 7};
  const LocalTime night{.year = 2001, .month = 11, .day = 9, .hour = 0, .minute = 15};
  // The cases cover each order of the parts, missing padding and a changed suffix. The night hour
  // stays 0 on the 12-hour clock, and the slashes of the default picture don't depend on it but on
  // sDate.
  const Case cases[] = {
      {"", afternoon, "03/05/07", "14:07", "14:07"},
      {"iTime=0\nsShortDate=dd.MM.yyyy\nsDate=.", afternoon, "05.03.2007", "02:07", "02:07 PM"},
      {"iTime=0\nsShortDate=d/M/yy\niTLZero=0", afternoon, "5/3/07", "2:07", "2:07 PM"},
      {"iTime=0\nsShortDate=yyyy-MM-dd\nsDate=-\ns1159=early", night, "2001-11-09", "00:15", "00:15 early"},
      {"sTime=.", afternoon, "03/05/07", "14.07", "14.07"},
      {"iTime=0\niTLZero=0", night, "11/09/01", "0:15", "0:15 AM"},
      {"", {.year = 1970, .month = 1, .day = 1}, "????????", "????????", "????????"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.settings);
    TemporaryHome home;
    home.Write("Windows\\WIN.INI", std::string("[intl]\n") + c.settings + "\n");
    // Has to come after the settings are written, because the object reads them when it is made.
    const IntlDateTime text(c.time);
    EXPECT_EQ(text.DateText(), c.date);
    EXPECT_EQ(text.TimeText(), c.clock);
    EXPECT_EQ(text.TimeTextWithSuffix(), c.withSuffix);
  }
}

TEST(IntlDateTime, TakesStoredDatesAsLocalTime) {
  TemporaryHome home;
  FakeClock zone(0, 120);
  // The zone of two hours must not shift a stored date, which is already local.
  EXPECT_EQ(IntlDateTime(3255948420u).TimeTextWithSuffix(), "14:07");
  // Five seconds into 1904 is raised to the first date of 1980.
  EXPECT_EQ(IntlDateTime(5u).DateText(), "01/01/80");
}

}  // namespace

}  // namespace lark
