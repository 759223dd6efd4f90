/*
 * Converts between Mac dates, file times and calendar fields, and writes them as text. The
 * conversions to text first split a date into wall-clock fields with MacSecondsToSystemTime and
 * then lay these out by a fixed style, by a format of tokens or by the user's regional settings.
 * No time zone enters into stored dates; only FormatCurrentTime applies an offset, when it is
 * asked for UTC.
 */
#include "foundation/mac_date.h"

#include <algorithm>
#include <chrono>

#include "foundation/zn_string.h"
#include "platform/settings.h"

namespace lark {
namespace {

// The seconds from 1601-01-01 to 1904-01-01.
constexpr uint64_t kFileTimeToMacSeconds = 9561628800;
constexpr uint64_t kFileTimePerSecond = 10000000;

constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};
constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};

// Three letters are the shortest full name, "May", so the cut is within range for each month and
// weekday.
std::string_view ShortName(std::string_view name) { return name.substr(0, 3); }

// Formatted dates have always had a k in this month.
std::string_view FormattedMonth(int month) { return month == 10 ? "Oktober" : kMonths[month - 1]; }

std::string FormatToken(char token, const LocalTime& time) {
  static constexpr struct {
    char letter;
    uint16_t LocalTime::*field;
  } kNumbers[] = {{'M', &LocalTime::month},
                  {'D', &LocalTime::day},
                  {'H', &LocalTime::hour},
                  {'N', &LocalTime::minute},
                  {'S', &LocalTime::second}};
  const bool isLong = token >= 'A' && token <= 'Z';
  // Anything but a capital is moved down by the distance between the cases: 'd' becomes 'D', while
  // '%' becomes a code that matches nothing and ends in the exception.
  const char letter = isLong ? token : static_cast<char>(token - 'a' + 'A');
  for (const auto& number : kNumbers) {
    // Width 0 turns padding off: March is "03" for 'M' and "3" for 'm'.
    if (number.letter == letter) return NumberToPaddedText(time.*number.field, isLong ? 2 : 0);
  }
  switch (letter) {
    case 'Y':
      return NumberToPaddedText(time.year, isLong ? 4 : 2);
    case 'W':
    case 'P': {
      // Weekdays count from 0 for Sunday, months from 1.
      const std::string_view name = letter == 'W' ? kWeekdays[time.dayOfWeek] : FormattedMonth(time.month);
      return std::string(isLong ? name : ShortName(name));
    }
    default:
      throw win_error(-1);
  }
}

constexpr const char* kUnknown = "????????";

// The value is cut to maxLength characters. The limit of 10 for the date picture just holds
// "dd.MM.yyyy".
std::string ReadSetting(const char* key, const char* fallback, size_t maxLength) {
  return GetProfileString("intl", key, fallback).substr(0, maxLength);
}

}  // namespace

uint32_t GetMacEpochTime() { return SystemTimeToMacSeconds(GetLocalTime()); }

LocalTime MacSecondsToSystemTime(uint32_t date) {
  using namespace std::chrono;
  // The subtraction is done in 64 bits with a sign, because dates before 1970 give negative
  // seconds.
  const sys_seconds moment{seconds{int64_t{date} - kMacToUnixSeconds}};
  // Rounds down, also for negative moments, so that the time of day below is never negative. One
  // second before 1970 belongs to 1969-12-31, at 23:59:59.
  const sys_days day = floor<days>(moment);
  const year_month_day calendar{day};
  const hh_mm_ss clock{moment - day};
  LocalTime time;
  time.year = static_cast<uint16_t>(static_cast<int>(calendar.year()));
  time.month = static_cast<uint16_t>(static_cast<unsigned>(calendar.month()));
  time.day = static_cast<uint16_t>(static_cast<unsigned>(calendar.day()));
  // Gives 0 for Sunday to 6 for Saturday, which is the order of kWeekdays.
  time.dayOfWeek = static_cast<uint16_t>(weekday{day}.c_encoding());
  time.hour = static_cast<uint16_t>(clock.hours().count());
  time.minute = static_cast<uint16_t>(clock.minutes().count());
  time.second = static_cast<uint16_t>(clock.seconds().count());
  return time;
}

uint32_t SystemTimeToMacSeconds(const LocalTime& time) {
  using namespace std::chrono;
  // The month must be from 1 to 12, or the result is unspecified. A day past the end of the month
  // runs on into the next one.
  const sys_days day{year{time.year} / time.month / time.day};
  const sys_seconds moment = day + hours{time.hour} + minutes{time.minute} + seconds{time.second};
  // Moments outside the range of a Mac date wrap around, as only the low 32 bits are kept.
  return static_cast<uint32_t>(moment.time_since_epoch().count() + kMacToUnixSeconds);
}

uint32_t FileTimeToMacSeconds(uint64_t fileTime) {
  // The division drops fractions of a second.
  return static_cast<uint32_t>(fileTime / kFileTimePerSecond - kFileTimeToMacSeconds);
}

// The 64-bit constant widens the sum, so even the largest date doesn't overflow.
uint64_t MacSecondsToFileTime(uint32_t date) { return (date + kFileTimeToMacSeconds) * kFileTimePerSecond; }

PString MacDateText(uint32_t date, DateStyle style) {
  const LocalTime time = MacSecondsToSystemTime(date);
  const std::string_view weekday = kWeekdays[time.dayOfWeek];
  const std::string_view month = kMonths[time.month - 1];
  switch (style) {
    case DateStyle::kLong:
      return StdStringToPString(FormatText("%s, %s %d, %d", {weekday, month, time.day, time.year}));
    case DateStyle::kAbbreviated:
      return StdStringToPString(
          FormatText("%s, %s %d, %d", {ShortName(weekday), ShortName(month), time.day, time.year}));
    default:
      return StdStringToPString(FormatText("%d/%d/%d", {time.month, time.day, time.year}));
  }
}

PString MacTimeText(uint32_t date, bool withSeconds) {
  const LocalTime time = MacSecondsToSystemTime(date);
  // Hours 0 and 12 both show as 12, and 14 becomes 2. The suffix below goes by the 24-hour value,
  // which still tells them apart.
  const int hour = time.hour % 12 == 0 ? 12 : time.hour % 12;
  std::string text = FormatText("%d:%02d", {hour, time.minute});
  if (withSeconds) text += FormatText(":%02d", {time.second});
  return StdStringToPString(text + (time.hour < 12 ? " AM" : " PM"));
}

std::string NumberToPaddedText(int32_t value, size_t width) {
  std::string text = std::to_string(value);
  if (width == 0) return text;
  if (text.size() < width) return std::string(width - text.size(), '0') + text;
  // Keeps the last digits: 2007 at width 2 gives "07", which is how short years are made.
  return text.substr(text.size() - width);
}

std::string FormatCurrentTime(std::string_view format, bool utc) {
  uint32_t now = GetMacEpochTime();
  // The offset counts minutes east of UTC. West of it the offset is negative, and the unsigned
  // subtraction wraps around to an addition: -300 minutes add 18000 seconds.
  if (utc) now -= static_cast<uint32_t>(LocalOffsetMinutes() * 60);
  const LocalTime time = MacSecondsToSystemTime(now);
  std::string text;
  // The index also moves past the letter of a token. A single percent sign at the end is dropped,
  // and a doubled one isn't an escape but an unknown token.
  for (size_t i = 0; i < format.size(); i++) {
    if (format[i] != '%') {
      text += format[i];
    } else if (++i < format.size()) {
      text += FormatToken(format[i], time);
    }
  }
  return text;
}

uint32_t SwapBytes32(uint32_t value) {
  // For 0x12345678 the four parts are 0x78000000, 0x560000, 0x3400 and 0x12.
  return value << 24 | (value & 0xFF00) << 8 | (value >> 8 & 0xFF00) | value >> 24;
}

// 60 ticks per 1000 ms are 6 per 100. The product is taken in 64 bits, since six times a large
// count wouldn't fit in 32.
uint32_t TickCount() { return static_cast<uint32_t>(uint64_t{GetTickCount()} * 6 / 100); }

// With none of the keys set, the user gets the 24-hour clock with leading zeros and dates such as
// "03/05/07".
IntlDateTime::Settings::Settings()
    : morningSuffix(ReadSetting("s1159", "AM", 9)),
      afternoonSuffix(ReadSetting("s2359", "PM", 9)),
      datePicture(ReadSetting("sShortDate", "MM/dd/yy", 10)),
      timeSeparator(ReadSetting("sTime", ":", 1)),
      dateSeparator(ReadSetting("sDate", "/", 1)),
      is24Hour(GetProfileInt("intl", "iTime", 1) != 0),
      hasLeadingZero(GetProfileInt("intl", "iTLZero", 1) != 0) {}

IntlDateTime::IntlDateTime(const LocalTime& time) : time_(time) {}

// The conversion raises early dates to 1980, so an object made from a Mac date is never unknown.
IntlDateTime::IntlDateTime(uint32_t macDate) : time_(MacSecondsToLocalTime(macDate)) {}

// Year 0 counts as unknown too.
bool IntlDateTime::IsKnown() const { return time_.year != 0 && !(time_.year == 1970 && time_.month == 1); }

// The first letter of the picture decides the order of the parts, and doubled letters decide the
// padding. Separators inside the picture are ignored in favour of the separate setting. A picture
// that starts with any other letter, or is empty, gives an empty text.
std::string IntlDateTime::DateText() const {
  if (!IsKnown()) return kUnknown;
  const std::string& picture = settings_.datePicture;
  const auto number = [&](int value, const char* padded) {
    const bool isPadded = value < 10 && picture.find(padded) != std::string::npos;
    return (isPadded ? "0" : "") + std::to_string(value);
  };
  const std::string day = number(time_.day, "dd");
  const std::string month = number(time_.month, "MM");
  std::string year = number(time_.year % 100, "yy");
  // The century goes in front of the two digits, "20" before "07". These are padded because "yyyy"
  // contains "yy".
  if (std::count(picture.begin(), picture.end(), 'y') == 4) year = std::to_string(time_.year / 100) + year;

  const std::string& separator = settings_.dateSeparator;
  switch (picture.empty() ? '\0' : picture[0]) {
    case 'M':
      return month + separator + day + separator + year;
    case 'd':
      return day + separator + month + separator + year;
    case 'y':
      return year + separator + month + separator + day;
    default:
      return {};
  }
}

std::string IntlDateTime::TimeText() const {
  if (!IsKnown()) return kUnknown;
  // The hour after midnight stays 0 on the 12-hour clock too.
  const int hour = !settings_.is24Hour && time_.hour > 12 ? time_.hour - 12 : time_.hour;
  // An hour above 9 needs width 2 even without leading zeros, since width 1 would cut 14 down to
  // "4".
  return NumberToPaddedText(hour, settings_.hasLeadingZero || hour > 9 ? 2 : 1) + settings_.timeSeparator +
         NumberToPaddedText(time_.minute, 2);
}

std::string IntlDateTime::TimeTextWithSuffix() const {
  if (!IsKnown() || settings_.is24Hour) return TimeText();
  // Noon gets the afternoon suffix, midnight the morning one.
  return TimeText() + " " + (time_.hour < 12 ? settings_.morningSuffix : settings_.afternoonSuffix);
}

LocalTime MacSecondsToLocalTime(uint32_t macDate) {
  constexpr uint32_t kFirstDate = kMacToUnixSeconds + 315561600;  // 1980-01-01 08:00:00
  return MacSecondsToSystemTime(std::max(macDate, kFirstDate));
}

}  // namespace lark
