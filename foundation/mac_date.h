#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/p_string.h"
#include "platform/clock.h"

namespace lark {

// Stored dates are "Mac dates": seconds since 1904-01-01 00:00:00 on the local wall clock, unsigned 32 bits.
// They name no time zone and end in February 2040.

// From 1904-01-01 to 1970-01-01.
constexpr uint32_t kMacToUnixSeconds = 2082844800;

uint32_t GetMacEpochTime();

// Wall-clock fields of a Mac date, and back.
LocalTime MacSecondsToSystemTime(uint32_t date);
uint32_t SystemTimeToMacSeconds(const LocalTime& time);

// File times count 100 ns since 1601-01-01. Seconds outside the range of a Mac date keep their low 32 bits.
uint32_t FileTimeToMacSeconds(uint64_t fileTime);
uint64_t MacSecondsToFileTime(uint32_t date);

enum class DateStyle {
  kShort,
  kLong,
  kAbbreviated
};  // "3/5/2007", "Monday, March 5, 2007", "Mon, Mar 5, 2007"
PString MacDateText(uint32_t date, DateStyle style);
PString MacTimeText(uint32_t date, bool withSeconds);

// The decimal number with zeros in front, or with only its last digits, so that it has `width` characters;
// width 0 leaves it as it is.
std::string NumberToPaddedText(int32_t value, size_t width);

// The current time by a format of tokens such as "%D.%M.%Y %H:%N". A capital letter gives two digits (the
// year four), a small one no padding (the year two digits): year Y, month M, day D, hour H, minute N, second
// S; weekday W and month P are names, short ones with a small letter. An unknown token throws win_error -1.
std::string FormatCurrentTime(std::string_view format, bool utc);

uint32_t SwapBytes32(uint32_t value);

// Sixtieths of a second since the system started; only differences mean anything.
uint32_t TickCount();

// Short date and time texts of one moment, laid out by the user's regional settings (section "intl" of
// WIN.INI). The settings are read anew for each object. A moment in January 1970 means "unknown" and gives
// question marks.
class IntlDateTime {
 public:
  explicit IntlDateTime(const LocalTime& time);
  explicit IntlDateTime(uint32_t macDate);

  std::string DateText() const;  // "03/05/07"
  std::string TimeText() const;  // "14:07"
  // With "AM" or "PM" behind it when the user has the 12-hour clock.
  std::string TimeTextWithSuffix() const;

  bool Is24Hour() const { return settings_.is24Hour; }
  const std::string& DateSeparator() const { return settings_.dateSeparator; }
  const std::string& TimeSeparator() const { return settings_.timeSeparator; }
  const std::string& MorningSuffix() const { return settings_.morningSuffix; }
  const std::string& AfternoonSuffix() const { return settings_.afternoonSuffix; }

 private:
  struct Settings {
    Settings();
    std::string morningSuffix;
    std::string afternoonSuffix;
    std::string datePicture;
    std::string timeSeparator;
    std::string dateSeparator;
    bool is24Hour;
    bool hasLeadingZero;
  };

  bool IsKnown() const;

  LocalTime time_;
  Settings settings_;
};

// The wall-clock fields of a stored date; dates before 1980 count as its first morning, 08:00.
LocalTime MacSecondsToLocalTime(uint32_t macDate);

}  // namespace lark
