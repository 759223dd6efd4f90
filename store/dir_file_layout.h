#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "convert/desktopmsg/directory_record.h"

namespace lark {

// A mailbox index file ("DFile") is a header and a record for each message, all of one size. Records are
// changed where they lie, always whole. The header belongs to the desktop client, but for its block map.

constexpr int64_t kDirRecordSize = DirectoryRecord::kSize;
constexpr int64_t kFirstDirRecord = kDirRecordSize;  // its position in the file

constexpr int64_t DirRecordNumber(int64_t position) { return position / kDirRecordSize - 1; }

// Whether a record can begin at this position.
constexpr bool IsDirRecordPosition(int64_t position) {
  return position >= kFirstDirRecord && position % kDirRecordSize == 0;
}

// The map in the header tells the programs that share the file where something changed: a bit for each block
// of 64 records. Records from number 32768 on have none. Only the desktop client clears bits.
class BlockMap {
 public:
  static constexpr int64_t kPosition = 248;  // in the file
  static constexpr size_t kSize = 64;
  static constexpr int64_t kRecordsPerBlock = 64;

  void Mark(int64_t recordNumber) {
    const int64_t block = recordNumber / kRecordsPerBlock;
    const auto byte = static_cast<size_t>(block / 8);
    if (byte < kSize) bytes_[byte] = static_cast<uint8_t>(bytes_[byte] | 1 << block % 8);
  }

  void Add(const BlockMap& other) {
    for (size_t i = 0; i < kSize; i++) bytes_[i] |= other.bytes_[i];
  }

  uint8_t* Bytes() { return bytes_.data(); }

 private:
  std::array<uint8_t, kSize> bytes_{};
};

}  // namespace lark
