#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "convert/core/four_char_code.h"
#include "convert/core/str255.h"

namespace lark {

// The most that one message can hold.
inline constexpr size_t kMaxEnclosures = 64;

// Stands before the two forks of an enclosed file.
struct EnclosureRecord {
  static constexpr size_t kSize = 90;
  static constexpr size_t kMaxName = 63;

  static EnclosureRecord FromBytes(std::string_view bytes);
  std::string ToBytes() const;

  Str255 name;
  FourCharCode fileType = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  uint16_t finderFlags = 0;
  uint32_t dataForkLength = 0;
  uint32_t resourceForkLength = 0;
  uint32_t creationDate = 0;  // seconds since 1904
  uint32_t modificationDate = 0;
};

// One for each enclosure, at the very end of the message file. It tells where the enclosure's record lies.
struct EnclosureDirectoryEntry {
  static constexpr size_t kSize = 48;
  static constexpr size_t kMaxName = 33;

  static EnclosureDirectoryEntry FromBytes(std::string_view bytes);
  std::string ToBytes() const;

  uint32_t recordPosition = 0;
  Str255 name;
  FourCharCode fileType = kUnknownCode;

 private:
  static constexpr size_t kFileTypeAt = 44;
};

// Stored dates are seconds since 1904 on the local wall clock.
uint32_t StoredDateFromUnix(int64_t unixSeconds);
int64_t UnixFromStoredDate(uint32_t date);

}  // namespace lark
