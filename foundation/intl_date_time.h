#pragma once

#include <cstdint>
#include <string>

#include "platform/clock.h"

namespace lark {

// Short date and time texts of one moment, laid out by the user's regional settings (section "intl" of
// WIN.INI). The settings are read anew for each object. A moment in January 1970 means "unknown" and gives
// question marks.
class IntlDateTime {
 public:
  explicit IntlDateTime(const LocalTime& time);
  explicit IntlDateTime(uint32_t macDate);

  std::string DateText() const;  // "03/05/07"
  std::string TimeText() const;  // "02:07"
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
