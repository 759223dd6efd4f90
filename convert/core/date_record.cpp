#include "convert/core/date_record.h"

#include <chrono>
#include <cstdlib>

#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {
namespace {

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

int FullYear(int year) {
  if (year >= 0 && year < 40) return year + 2000;
  if (year >= 40 && year <= 100) return year + 1900;
  return year;
}

bool IsDate(int year, int month, int day) {
  constexpr int kFirstYear = 1601;
  std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                                   std::chrono::day(static_cast<unsigned>(day))};
  return year >= kFirstYear && date.ok();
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
  constexpr std::chrono::sys_days kStart = std::chrono::January / 1 / 1904;
  int fullYear = FullYear(year);
  bool isTime = hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second <= 60;
  if (!IsDate(fullYear, month, day) || !isTime) return 0;

  std::chrono::sys_days date = std::chrono::year(fullYear) / month / day;
  int64_t seconds = std::chrono::seconds(date - kStart).count() + hour * 3600 + minute * 60 + second;
  return static_cast<uint32_t>(seconds + (LocalOffsetMinutes() - zone) * 60);
}

std::string DateRecord::ToText() const {
  bool hasMonth = month >= 1 && month <= 12;
  int offset = std::abs(int{zone});
  return TwoDigitText(day) + "-" + (hasMonth ? kMonths[month - 1] : "") + "-" + std::to_string(year) + " " +
         TwoDigitText(hour) + ":" + TwoDigitText(minute) + ":" + TwoDigitText(second) + " " +
         (zone >= 0 ? "+" : "-") + TwoDigitText(offset / 60) + TwoDigitText(offset % 60);
}

std::string TwoDigitText(int number) {
  number = std::abs(number);
  return {static_cast<char>('0' + number / 10 % 10), static_cast<char>('0' + number % 10)};
}

}  // namespace lark
