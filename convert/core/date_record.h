#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// As mail writes them.
inline constexpr std::array<std::string_view, 12> kMonthNames = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                                 "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

// Calendar values. Points in time are kept as seconds since 1904-01-01 00:00:00 on the local wall clock, see
// foundation/mac_date.h.
struct DateRecord {
  // Mail may give it by two digits: 0 to 39 stand for 2000 to 2039, 40 to 100 for 1940 to 2000.
  int16_t year = 0;
  int16_t month = 0;  // 1 to 12
  int16_t day = 0;
  int16_t hour = 0;
  int16_t minute = 0;
  int16_t second = 0;
  int16_t zone = 0;  // minutes east of UTC

  bool operator==(const DateRecord&) const = default;

  // The local time of that count, with the zone offset that is in force now.
  DateRecord& SetFromSeconds(uint32_t macSeconds);
  DateRecord& SetNow();

  // The same moment on the local wall clock; 0, which stored messages read as "no time", for a date that
  // doesn't exist or lies outside that count.
  uint32_t ToSeconds() const;

  // "09-Dec-1998 13:05:07 -0500"
  std::string ToText() const;
};

// Two digits, for values from 0 to 99.
std::string TwoDigitText(int number);

}  // namespace lark
