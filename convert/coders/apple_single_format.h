#pragma once

#include <cstdint>

#include "platform/clock.h"

namespace lark {

// AppleSingle keeps a whole Macintosh file in one sequence of bytes, AppleDouble all but its data fork. Both
// begin with a header and a table of entries; all numbers are big-endian.

inline constexpr uint32_t kAppleSingleMagic = 0x00051600;
inline constexpr uint32_t kAppleDoubleMagic = 0x00051607;
inline constexpr uint32_t kAppleSingleVersion = 0x00020000;
inline constexpr int kAppleSingleFiller = 16;       // zeros between version and entry count
inline constexpr uint32_t kAppleSingleHeader = 26;  // up to the entry table

struct EntryDescriptor {
  uint32_t entryId;
  uint32_t offset;  // from the first byte of the header
  uint32_t length;
};
inline constexpr uint32_t kEntryDescriptorSize = 12;

enum AppleSingleEntry : uint32_t {
  kDataForkEntry = 1,
  kResourceForkEntry = 2,
  kFileNameEntry = 3,
  kFileDatesEntry = 8,   // creation, modification, backup, access
  kFinderInfoEntry = 9,  // type, creator, flags, location, folder, extended information
};
inline constexpr uint32_t kFileDatesSize = 16;
inline constexpr uint32_t kFinderInfoSize = 32;
inline constexpr int kExtendedFinderInfo = 16;

inline constexpr uint32_t kDateNeverSet = 0x80000000;

// Dates are signed seconds from the start of the year 2000, local time.
inline int64_t AppleSingleBaseTime() { return FromLocalTime({.year = 2000, .month = 1, .day = 1}); }

}  // namespace lark
