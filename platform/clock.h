#pragma once

#include <cstdint>
#include <string>

namespace lark {

// One moment on the wall clock, in the fields that dates are shown and stored with.
struct LocalTime {
  uint16_t year = 0;
  uint16_t month = 0;  // 1 to 12
  uint16_t day = 0;
  uint16_t dayOfWeek = 0;  // 0 is Sunday
  uint16_t hour = 0;
  uint16_t minute = 0;
  uint16_t second = 0;
  uint16_t millisecond = 0;
};

// Milliseconds since some fixed moment; wraps after 49 days, so only differences mean anything.
uint32_t GetTickCount();

// Milliseconds since 1970-01-01 00:00:00 UTC.
int64_t UnixMilliseconds();

// Seconds since 1970-01-01 00:00:00 UTC.
int64_t UnixSeconds();

// The same until this machine is started anew, whatever its clock says: that may be wrong after a power
// failure.
std::string SystemStartId();

// Minutes east of UTC that the local zone is at now, daylight saving included; 0 when the zone is unknown.
int LocalOffsetMinutes();

LocalTime GetLocalTime();

// The local broken-down time of a moment, with the offset that was in force then.
LocalTime ToLocalTime(int64_t unixSeconds);

// The moment of a local broken-down time.
int64_t FromLocalTime(const LocalTime& local);

// While it lives, the clock stands at a moment that the test chooses; ticks and wall clock move with Advance.
// Timers of the message layer keep real time.
class FakeClock {
 public:
  explicit FakeClock(int64_t unixMilliseconds, int offsetMinutes = 0);
  ~FakeClock();
  FakeClock(const FakeClock&) = delete;
  FakeClock& operator=(const FakeClock&) = delete;

  void Advance(int64_t milliseconds);
};

}  // namespace lark
