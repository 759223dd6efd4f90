#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "convert/desktopmsg/directory_record.h"
#include "foundation/file_spec.h"
#include "foundation/zn_file.h"
#include "foundation/zn_string.h"
#include "platform/files.h"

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

// Returns when the file's contents are on the disk. False when the disk refused them. Mail goes from the
// server only after this, so that it outlives a power failure as well. A file that another program has taken
// for itself can't be flushed from here; the system writes it soon.
inline bool FlushToDisk(const FileSpec& spec) {
  File file;
  const FileError opened =
      file.Open(spec.GetFullPath(), FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting);
  return opened == FileError::kSharingViolation || (file.IsOpen() && file.Flush() == FileError::kNone);
}

// The index file of a mailbox folder, which the desktop client and the ticker use at the same time. It is
// never made, cut or replaced here: without the file every operation fails.
//
// Each operation opens the file, waits while another program holds it, and closes it again, unless the caller
// has it open already. The wait serves messages, so any command of the program may run inside it. Changes
// have reached the disk when an operation reports them.
class BaseDirFile : public ZnFileRetryOpen {
 public:
  // What searches answer instead of a position in the file.
  static constexpr int64_t kUnreadable = -1;
  static constexpr int64_t kNoMatch = -2;
  static constexpr int64_t kMatches = -3;

  enum class Answer { kPosition, kWhetherItMatches };
  enum class Access { kRead, kWrite };

  // What ChangeFlags does to a record. The marks are bits of the flags word that the desktop client sets.
  enum class FlagChange {
    kMarkRead,  // takes back a request for a receipt, too
    kMarkUnread,
    kFree,
    kSetMark4,
    kClearMark4,
    kReplaceMark4By1,
    kReplaceMarksBy2,
    kClearReceiptRequest,
    kClearMarks,
  };

  struct Counts {
    uint32_t valid = 0;
    uint32_t unread = 0;
    uint32_t highestStamp = 0;
    bool hasUrgentUnread = false;
  };

  BaseDirFile() = default;
  BaseDirFile(std::string_view folder, std::string_view name);

  // The first record of a message. A record that serves as the key is repaired. An open file then stands at
  // the record that was found.
  int64_t Find(DirectoryRecord& key, Answer answer = Answer::kPosition);
  int64_t Find(const MessageSummary& key, Answer answer = Answer::kPosition);

  // For a file that the caller has open. Writing marks the record's block as changed. They answer the
  // record's position; the last two look it up first.
  int64_t ReadOrWriteAt(DirectoryRecord& record, int64_t position, Access access);
  int64_t LoadByRecord(DirectoryRecord& key, DirectoryRecord& record, Access access);
  int64_t LoadByMessage(const MessageSummary& key, DirectoryRecord& record, Access access);

  // The two steps of such a write, for whoever writes many records: WriteAt takes those that lie side by
  // side, MarkChanged the blocks of all. Records reach the file in one piece, so nobody meets half of one.
  static constexpr size_t kMaxWrittenAtOnce = 16;
  bool WriteAt(std::span<const DirectoryRecord> records, int64_t position);
  bool MarkChanged(const BlockMap& blocks);

  // Deletes the message's file and frees its record. A file that can't be deleted keeps its record; one that
  // is gone already does no harm.
  bool DeleteMessage(DirectoryRecord& key);
  bool DeleteMessage(const MessageSummary& key);

  // Puts a record into a free slot among the last 64, else at the end. The second way takes the record that a
  // message file of this folder begins with.
  bool Append(DirectoryRecord record);
  bool Append(ZnFile& messageFile);

  // Enters a new message. Where one of the `candidates` (positions in this file) holds a record with the same
  // identifier, the new record takes its place, and then the old message's file is deleted. Else it takes the
  // first free slot from `positionHint` on, or the end of the file, and the hint becomes that position.
  bool InsertRecord(DirectoryRecord record, std::string_view uid, const std::vector<int64_t>& candidates,
                    int64_t& positionHint);

  // Reads the record that a message file begins with. An open file keeps its position.
  static bool ReadFileHeader(ZnFile& file, DirectoryRecord& record);

  // None when the file can't be read to its end.
  std::optional<Counts> ScanCounts();
  std::optional<std::vector<ZNString>> CollectMessageUids();

  // Marks the message's record as refused by the server. The whole stored record becomes the given one.
  bool SetFlag40(DirectoryRecord& record);
  bool ChangeFlags(DirectoryRecord& key, FlagChange change);

  // The file of a message in this folder. None when the record's text is no plain file name, or names the
  // index itself: other programs write records, and what they name gets deleted here.
  std::optional<FileSpec> MessageFile(const DirectoryRecord& record) const;

  // Shows the records of the open file to `visit`, from a position on and until it answers false. False when
  // they can't be read.
  using Visitor = std::function<bool(const DirectoryRecord& record, int64_t position)>;
  bool ForEachRecord(int64_t from, const Visitor& visit);

 private:
  using Matcher = std::function<bool(const DirectoryRecord&)>;

  bool OpenFor(Access access);
  bool Read(const std::function<bool()>& operation);
  bool Change(const std::function<bool()>& operation);

  int64_t EndOfRecords();
  int64_t FindFreeSlot(int64_t from);
  int64_t FindReplaced(std::string_view uid, const std::vector<int64_t>& candidates, int64_t recordsEnd,
                       DirectoryRecord& replaced);
  int64_t Search(const Matcher& matches, Answer answer);
  int64_t LoadFound(int64_t position, DirectoryRecord& record, Access access);
  template <class Key>
  bool DeleteByKey(Key& key);
};

}  // namespace lark
