#include "foundation/intl_date_time.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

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
  const Case cases[] = {
      {"", afternoon, "03/05/07", "02:07", "02:07 PM"},
      {"sShortDate=dd.MM.yyyy\nsDate=.", afternoon, "05.03.2007", "02:07", "02:07 PM"},
      {"sShortDate=d/M/yy\niTLZero=0", afternoon, "5/3/07", "2:07", "2:07 PM"},
      {"sShortDate=yyyy-MM-dd\nsDate=-\ns1159=early", night, "2001-11-09", "00:15", "00:15 early"},
      {"iTime=1\nsTime=.", afternoon, "03/05/07", "14.07", "14.07"},
      {"iTLZero=0", night, "11/09/01", "0:15", "0:15 AM"},
      {"", {.year = 1970, .month = 1, .day = 1}, "????????", "????????", "????????"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.settings);
    TemporaryHome home;
    home.Write("Windows\\WIN.INI", std::string("[intl]\n") + c.settings + "\n");
    const IntlDateTime text(c.time);
    EXPECT_EQ(text.DateText(), c.date);
    EXPECT_EQ(text.TimeText(), c.clock);
    EXPECT_EQ(text.TimeTextWithSuffix(), c.withSuffix);
  }
}

TEST(IntlDateTime, TakesStoredDatesAsLocalTime) {
  TemporaryHome home;
  FakeClock zone(0, 120);
  EXPECT_EQ(IntlDateTime(3255948420u).TimeTextWithSuffix(), "02:07 PM");
  EXPECT_EQ(IntlDateTime(5u).DateText(), "01/01/80");
}

}  // namespace
}  // namespace lark
