#include "foundation/intl_date_time.h"

#include <algorithm>

#include "foundation/mac_date.h"
#include "platform/settings.h"

namespace lark {
namespace {

constexpr const char* kUnknown = "????????";

std::string ReadSetting(const char* key, const char* fallback, size_t maxLength) {
  return GetProfileString("intl", key, fallback).substr(0, maxLength);
}

}  // namespace

IntlDateTime::Settings::Settings()
    : morningSuffix(ReadSetting("s1159", "AM", 9)),
      afternoonSuffix(ReadSetting("s2359", "PM", 9)),
      datePicture(ReadSetting("sShortDate", "MM/dd/yy", 10)),
      timeSeparator(ReadSetting("sTime", ":", 1)),
      dateSeparator(ReadSetting("sDate", "/", 1)),
      is24Hour(GetProfileInt("intl", "iTime", 0) != 0),
      hasLeadingZero(GetProfileInt("intl", "iTLZero", 1) != 0) {}

IntlDateTime::IntlDateTime(const LocalTime& time) : time_(time) {}

IntlDateTime::IntlDateTime(uint32_t macDate) : time_(MacSecondsToLocalTime(macDate)) {}

bool IntlDateTime::IsKnown() const { return time_.year != 0 && !(time_.year == 1970 && time_.month == 1); }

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
  return NumberToPaddedText(hour, settings_.hasLeadingZero || hour > 9 ? 2 : 1) + settings_.timeSeparator +
         NumberToPaddedText(time_.minute, 2);
}

std::string IntlDateTime::TimeTextWithSuffix() const {
  if (!IsKnown() || settings_.is24Hour) return TimeText();
  return TimeText() + " " + (time_.hour < 12 ? settings_.morningSuffix : settings_.afternoonSuffix);
}

LocalTime MacSecondsToLocalTime(uint32_t macDate) {
  constexpr uint32_t kFirstDate = kMacToUnixSeconds + 315561600;  // 1980-01-01 08:00:00
  return MacSecondsToSystemTime(std::max(macDate, kFirstDate));
}

}  // namespace lark
