/*
 * Answers all questions about time from one of two sources: the system's clocks, or fakeTime while
 * a FakeClock lives. Local times follow the C library's zone in the first case and a fixed offset
 * from UTC in the second.
 */
#include "platform/clock.h"

#include <time.h>

#include <atomic>

#include "platform/files.h"

namespace lark {
namespace {

struct FakeTime {
  std::atomic<bool> isSet = false;
  std::atomic<int64_t> milliseconds = 0;
  std::atomic<int> offsetMinutes = 0;
};
FakeTime fakeTime;

int64_t Milliseconds(clockid_t clock) {
  timespec now{};
  clock_gettime(clock, &now);
  return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
}

// Reads the time zone anew: the user may have moved. It costs a look at the disk, so once a second is enough.
void FollowZone() {
  static std::atomic<int64_t> lastLook = -1;
  const int64_t now = Milliseconds(CLOCK_MONOTONIC) / 1000;
  // The exchange lets one caller per second through, even among threads. Monotonic time keeps this
  // working when the wall clock is set back.
  if (lastLook.exchange(now) != now) tzset();
}

tm BrokenDown(int64_t unixSeconds) {
  const time_t moment = unixSeconds;
  tm fields{};
  // localtime_r needn't read the zone itself, so this has to come first.
  FollowZone();
  localtime_r(&moment, &fields);
  return fields;
}

LocalTime FromBrokenDown(const tm& fields) {
  LocalTime local;
  local.year = static_cast<uint16_t>(fields.tm_year + 1900);
  local.month = static_cast<uint16_t>(fields.tm_mon + 1);
  local.day = static_cast<uint16_t>(fields.tm_mday);
  local.dayOfWeek = static_cast<uint16_t>(fields.tm_wday);
  local.hour = static_cast<uint16_t>(fields.tm_hour);
  local.minute = static_cast<uint16_t>(fields.tm_min);
  local.second = static_cast<uint16_t>(fields.tm_sec);
  return local;
}

}  // namespace

uint32_t GetTickCount() {
  return static_cast<uint32_t>(fakeTime.isSet ? fakeTime.milliseconds.load() : Milliseconds(CLOCK_MONOTONIC));
}

int64_t UnixMilliseconds() {
  return fakeTime.isSet ? fakeTime.milliseconds.load() : Milliseconds(CLOCK_REALTIME);
}

int64_t UnixSeconds() { return UnixMilliseconds() / 1000; }

std::string SystemStartId() { return ReadWholeFile("C:\\proc\\sys\\kernel\\random\\boot_id").value_or(""); }

int LocalOffsetMinutes() {
  if (fakeTime.isSet) return fakeTime.offsetMinutes;
  return static_cast<int>(BrokenDown(UnixSeconds()).tm_gmtoff / 60);
}

LocalTime GetLocalTime() {
  // Read once, so that the seconds and the milliseconds belong to the same moment.
  int64_t now = UnixMilliseconds();
  LocalTime local = ToLocalTime(now / 1000);
  local.millisecond = static_cast<uint16_t>(now % 1000);
  return local;
}

LocalTime ToLocalTime(int64_t unixSeconds) {
  if (!fakeTime.isSet) return FromBrokenDown(BrokenDown(unixSeconds));
  // Shifts the moment and then reads it as UTC: with -300 minutes, 14:07 UTC becomes 09:07.
  const time_t moment = unixSeconds + fakeTime.offsetMinutes * 60;
  tm fields{};
  gmtime_r(&moment, &fields);
  return FromBrokenDown(fields);
}

// The weekday and the milliseconds are ignored.
int64_t FromLocalTime(const LocalTime& local) {
  tm fields{};
  fields.tm_year = local.year - 1900;
  fields.tm_mon = local.month - 1;
  fields.tm_mday = local.day;
  fields.tm_hour = local.hour;
  fields.tm_min = local.minute;
  fields.tm_sec = local.second;
  // Lets mktime find out whether daylight saving was in force.
  fields.tm_isdst = -1;
  return fakeTime.isSet ? timegm(&fields) - fakeTime.offsetMinutes * 60 : mktime(&fields);
}

FakeClock::FakeClock(int64_t unixMilliseconds, int offsetMinutes) {
  fakeTime.milliseconds = unixMilliseconds;
  fakeTime.offsetMinutes = offsetMinutes;
  // Set last, so that no other thread sees the fake clock with old values. There is one fakeTime,
  // so two FakeClocks must not overlap.
  fakeTime.isSet = true;
}

FakeClock::~FakeClock() { fakeTime.isSet = false; }

void FakeClock::Advance(int64_t milliseconds) { fakeTime.milliseconds += milliseconds; }

}  // namespace lark
