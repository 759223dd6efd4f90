/*
 * Turns calendar fields into seconds on the local wall clock and back, and writes them as mail
 * text. Both directions use the zone offset in force now, whatever the season of the date. Fields
 * are checked when seconds are made from them, not when they are set.
 */
#include "convert/core/date_record.h"

#include <chrono>
#include <cstdlib>

#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {
namespace {

// Years outside 0 to 100 stay as they are: 101 means the year 101, which ToSeconds then refuses as
// too early.
int FullYear(int year) {
  if (year >= 0 && year < 40) return year + 2000;
  if (year >= 40 && year <= 100) return year + 1900;
  return year;
}

bool IsDate(int year, int month, int day) {
  // The ranges come first because chrono needn't keep a month or day above 255 as given. ok() then
  // refuses days such as 31 April.
  return month >= 1 && month <= 12 && day >= 1 && day <= 31 && (std::chrono::year(year) / month / day).ok();
}

}  // namespace

DateRecord& DateRecord::SetFromSeconds(uint32_t macSeconds) {
  LocalTime time = MacSecondsToSystemTime(macSeconds);
  year = static_cast<int16_t>(time.year);
  month = static_cast<int16_t>(time.month);
  day = static_cast<int16_t>(time.day);
  hour = static_cast<int16_t>(time.hour);
  minute = static_cast<int16_t>(time.minute);
  second = static_cast<int16_t>(time.second);
  zone = static_cast<int16_t>(LocalOffsetMinutes());
  return *this;
}

DateRecord& DateRecord::SetNow() { return SetFromSeconds(GetMacEpochTime()); }

uint32_t DateRecord::ToSeconds() const {
  int fullYear = FullYear(year);
  // Second 60 is let through for leap seconds and counts as the first second of the next minute.
  bool isTime = hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second <= 60;
  if (!IsDate(fullYear, month, day) || !isTime) return 0;

  namespace chrono = std::chrono;
  const chrono::sys_days date{chrono::year{fullYear} / month / day};
  // Moves the time from its own zone to the local one: 13:05 at zone 60 with a local offset of
  // -300 moves by -360 minutes to 07:05.
  const chrono::sys_seconds moment = date + chrono::hours{hour} + chrono::seconds{second} +
                                     chrono::minutes{minute + LocalOffsetMinutes() - zone};
  const int64_t seconds = moment.time_since_epoch().count() + kMacToUnixSeconds;
  return seconds > 0 && seconds <= UINT32_MAX ? static_cast<uint32_t>(seconds) : 0;
}

std::string DateRecord::ToText() const {
  const bool hasMonth = month >= 1 && month <= 12;
  const std::string monthName(hasMonth ? kMonthNames[static_cast<size_t>(month - 1)] : "");
  // The sign is written separately, so -30 becomes "-0030" although its hours are 0.
  int offset = std::abs(int{zone});
  return TwoDigitText(day) + "-" + monthName + "-" + std::to_string(year) + " " + TwoDigitText(hour) + ":" +
         TwoDigitText(minute) + ":" + TwoDigitText(second) + " " + (zone >= 0 ? "+" : "-") +
         TwoDigitText(offset / 60) + TwoDigitText(offset % 60);
}

std::string TwoDigitText(int number) { return NumberToPaddedText(std::abs(number), 2); }

}  // namespace lark
