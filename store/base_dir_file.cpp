/*
 * Finds, adds, changes and frees the fixed-size records of a mailbox index in place. Searches and
 * scans run inside Read, changes inside Change; both open the file and close it again unless the
 * caller has it open. Positions in the file link the steps: a search yields one, ReadOrWriteAt or
 * WriteAt uses it, and negative values stand for failures. ForEachRecord is the walk beneath
 * searches, counts and the hunt for a free slot. Deleting only frees a record, and later additions
 * can reuse its slot.
 */
#include "store/base_dir_file.h"

#include <algorithm>

#include "foundation/disk_helpers.h"
#include "platform/files.h"
#include "platform/text_tables.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

constexpr uint16_t kMark1 = 0x0100;
constexpr uint16_t kMark2 = 0x0200;
constexpr uint16_t kMark4 = 0x0400;
// The three bits together, 0x0700.
constexpr uint16_t kAllMarks = kMark1 | kMark2 | kMark4;
constexpr uint16_t kUrgent = 1;

// `Append` looks for a free slot only among so many records, so its cost doesn't grow with the folder.
constexpr int64_t kRecordsSearchedByAppend = 64;

// Clears first and sets afterwards, so a bit in both arguments ends up set. Flags 0x0401 with
// 0x0400 cleared and 0x0100 set become 0x0101; other bits stay.
void ReplaceMarks(DirectoryRecord& record, uint16_t cleared, uint16_t set) {
  record.SetFlagsWord(static_cast<uint16_t>((record.GetFlagsWord() & ~cleared) | set));
}

// Changes only the record in memory; ChangeFlags writes it back.
void Apply(BaseDirFile::FlagChange change, DirectoryRecord& record) {
  using enum BaseDirFile::FlagChange;
  switch (change) {
    case kMarkRead:
      record.Set(DirectoryRecord::kRead);
      return record.Set(DirectoryRecord::kReceiptRequested, false);
    case kMarkUnread:
      return record.Set(DirectoryRecord::kRead, false);
    case kFree:
      return record.SetState(DirectoryRecord::kFree);
    case kSetMark4:
      return ReplaceMarks(record, 0, kMark4);
    case kClearMark4:
      return ReplaceMarks(record, kMark4, 0);
    case kReplaceMark4By1:
      // Sets mark 1 even where mark 4 was absent, and leaves mark 2 alone.
      return ReplaceMarks(record, kMark4, kMark1);
    case kReplaceMarksBy2:
      return ReplaceMarks(record, kAllMarks, kMark2);
    case kClearReceiptRequest:
      return record.Set(DirectoryRecord::kReceiptRequested, false);
    case kClearMarks:
      return ReplaceMarks(record, kAllMarks, 0);
  }
}

}  // namespace

BaseDirFile::BaseDirFile(std::string_view folder, std::string_view name) {
  SetPath(folder, true);
  SetPath(name);
}

int64_t BaseDirFile::Find(DirectoryRecord& key, Answer answer) {
  key.Repair();
  return Search([&](const DirectoryRecord& record) { return DirectoryRecord::SameMessage(record, key); },
                answer);
}

int64_t BaseDirFile::Find(const MessageSummary& key, Answer answer) {
  return Search([&](const DirectoryRecord& record) { return DirectoryRecord::MatchesMessage(record, key); },
                answer);
}

int64_t BaseDirFile::Search(const Matcher& matches, Answer answer) {
  int64_t found = kNoMatch;
  const bool isRead = Read([&] {
    return ForEachRecord(kFirstDirRecord, [&](const DirectoryRecord& record, int64_t position) {
      if (matches(record)) found = position;
      // False ends the walk, so the first match wins.
      return found == kNoMatch;
    });
  });
  if (!isRead) return kUnreadable;
  if (found == kNoMatch) return found;
  // Must follow Read, which puts an open file back where it stood before the search. A file that
  // Read opened itself is closed again by now.
  if (IsOpen()) ZnFileSeek(*this, found);
  // kMatches is negative like the failures, so a caller who asks only whether there is a match
  // must compare with it, not test for a position of 0 or more.
  return answer == Answer::kPosition ? found : kMatches;
}

int64_t BaseDirFile::ReadOrWriteAt(DirectoryRecord& record, int64_t position, Access access) {
  // Drops the error state of an earlier read, which could make the seek fail.
  clear();
  if (access == Access::kRead) {
    ZnFileSeek(*this, position);
    return ReadDirectoryRecord(*this, record) ? position : kUnreadable;
  }
  record.ClearTransientWord();
  BlockMap block;
  // Record number 130 falls into block 130 / 64 = 2, which is bit 2 of the map's first byte.
  block.Mark(DirRecordNumber(position));
  // The record goes first: if writing it fails, the map isn't marked. A failed write is answered
  // with kUnreadable too.
  return WriteAt({&record, 1}, position) && MarkChanged(block) ? position : kUnreadable;
}

int64_t BaseDirFile::LoadByRecord(DirectoryRecord& key, DirectoryRecord& record, Access access) {
  // With Access::kWrite this stores `record` over the one that was found; the key serves only for
  // the search.
  return IsOpen() ? LoadFound(Find(key), record, access) : kUnreadable;
}

int64_t BaseDirFile::LoadByMessage(const MessageSummary& key, DirectoryRecord& record, Access access) {
  return IsOpen() ? LoadFound(Find(key), record, access) : kUnreadable;
}

int64_t BaseDirFile::LoadFound(int64_t position, DirectoryRecord& record, Access access) {
  // Negative answers pass through unchanged, so callers can tell kNoMatch from kUnreadable.
  return position < 0 ? position : ReadOrWriteAt(record, position, access);
}

bool BaseDirFile::MarkChanged(const BlockMap& blocks) {
  // Reads the stored map and adds to it, so bits that are already set survive: 0x01 in the file
  // and 0x04 here give 0x05.
  BlockMap map;
  ZnFileSeek(*this, BlockMap::kPosition);
  ZnFileRead(*this, map.Bytes(), BlockMap::kSize);
  map.Add(blocks);
  ZnFileSeek(*this, BlockMap::kPosition);
  ZnFileWrite(*this, map.Bytes(), BlockMap::kSize);
  return flush().good();
}

bool BaseDirFile::DeleteMessage(DirectoryRecord& key) { return DeleteByKey(key); }
bool BaseDirFile::DeleteMessage(const MessageSummary& key) { return DeleteByKey(key); }

template <class Key>
bool BaseDirFile::DeleteByKey(Key& key) {
  return Change([&] {
    DirectoryRecord record;
    const int64_t position = LoadFound(Find(key), record, Access::kRead);
    if (position < 0) return false;
    const std::optional<FileSpec> file = MessageFile(record);
    // The file goes before the record is freed; the other order could leave a file that no record
    // names. When MessageFile gives none, nothing is deleted and the record is freed all the same.
    if (file && FileExists(file->GetFullPath()) && !DeleteFileSpec(*file)) return false;
    record.SetState(DirectoryRecord::kFree);
    return ReadOrWriteAt(record, position, Access::kWrite) == position;
  });
}

bool BaseDirFile::Append(DirectoryRecord record) {
  record.SetState(DirectoryRecord::kInUse);
  record.Repair();
  return Change([&] {
    const int64_t recordsEnd = EndOfRecords();
    if (recordsEnd < kFirstDirRecord) return false;
    // With 100 records the end is at 101 record sizes, so the search starts at 37 and covers the
    // last 64. With 10 records the difference is negative, and max keeps the search out of the
    // header.
    const int64_t start = std::max(recordsEnd - kRecordsSearchedByAppend * kDirRecordSize, kFirstDirRecord);
    const int64_t position = FindFreeSlot(start);
    // Uses WriteAt alone, so unlike InsertRecord it leaves the block map as it is.
    return position > 0 && WriteAt({&record, 1}, position);
  });
}

bool BaseDirFile::Append(ZnFile& messageFile) {
  DirectoryRecord record;
  if (!ReadFileHeader(messageFile, record)) return false;
  record.SetFileName(messageFile.GetFileName());
  return Append(record);
}

bool BaseDirFile::InsertRecord(DirectoryRecord record, std::string_view uid,
                               const std::vector<int64_t>& candidates, int64_t& positionHint) {
  // Lives outside the change because the old file may go only after the new record is in place; a
  // failed change leaves it alone.
  std::optional<FileSpec> replacedFile;
  const bool isInserted = Change([&] {
    const int64_t recordsEnd = EndOfRecords();
    if (recordsEnd < kFirstDirRecord) return false;
    DirectoryRecord replaced;
    int64_t position = FindReplaced(uid, candidates, recordsEnd, replaced);
    // Stops here, since adding a record after a failed read could enter the same message twice.
    if (position == kUnreadable) return false;
    if (position > 0) {
      replacedFile = MessageFile(replaced);
    } else {
      // The end of the records is a valid hint as well and means adding there. A hint off a record
      // boundary or past the end falls back to the first record.
      const bool isUsable = IsDirRecordPosition(positionHint) && positionHint <= recordsEnd;
      position = FindFreeSlot(isUsable ? positionHint : kFirstDirRecord);
      if (position < 0) return false;
      // The next insertion starts at this slot, finds it taken and goes on, so a run of insertions
      // doesn't search the front again.
      positionHint = position;
    }
    return ReadOrWriteAt(record, position, Access::kWrite) == position;
  });
  if (isInserted && replacedFile) DeleteFileSpec(*replacedFile);
  return isInserted;
}

int64_t BaseDirFile::FindReplaced(std::string_view uid, const std::vector<int64_t>& candidates,
                                  int64_t recordsEnd, DirectoryRecord& replaced) {
  // An empty identifier would match any record that has none.
  if (uid.empty()) return kNoMatch;
  for (const int64_t position : candidates) {
    if (!IsDirRecordPosition(position) || position >= recordsEnd) continue;
    if (ReadOrWriteAt(replaced, position, Access::kRead) != position) return kUnreadable;
    // A slot may have been freed or reused since the candidates were collected, so the stored
    // record itself decides.
    if (replaced.IsValid() && replaced.GetUid() == uid) return position;
  }
  return kNoMatch;
}

bool BaseDirFile::ReadFileHeader(ZnFile& file, DirectoryRecord& record) {
  const bool wasOpen = file.IsOpen();
  if (!wasOpen && !file.OpenPath(file.GetFullPath(), kOpenRead | kOpenBinary)) return false;
  const int64_t position = ZnFileTell(file);
  ZnFileSeek(file, 0);
  const bool isRead = ReadDirectoryRecord(file, record).good();
  // A file too short for a record leaves an error state, which would spoil the seek back.
  file.clear();
  wasOpen ? ZnFileSeek(file, position) : void(file.Close());
  return isRead;
}

std::optional<BaseDirFile::Counts> BaseDirFile::ScanCounts() {
  Counts counts;
  const auto count = [&](const DirectoryRecord& record, int64_t) {
    // True in this function only means "go on": free slots and read messages are passed over, not
    // treated as the end.
    if (!record.IsValid()) return true;
    counts.valid++;
    // Taken before the test for read messages, so the highest stamp covers those too.
    counts.highestStamp = std::max(counts.highestStamp, record.GetStamp());
    if (record.Has(DirectoryRecord::kRead)) return true;
    counts.unread++;
    if (record.GetPriority() == kUrgent) counts.hasUrgentUnread = true;
    return true;
  };
  if (!Read([&] { return ForEachRecord(kFirstDirRecord, count); })) return std::nullopt;
  return counts;
}

std::optional<std::vector<ZNString>> BaseDirFile::CollectMessageUids() {
  std::vector<ZNString> uids;
  const auto collect = [&](const DirectoryRecord& record, int64_t) {
    if (record.IsValid() && !record.GetUid().empty()) uids.emplace_back(record.GetUid());
    return true;
  };
  if (!Read([&] { return ForEachRecord(kFirstDirRecord, collect); })) return std::nullopt;
  return uids;
}

bool BaseDirFile::SetFlag40(DirectoryRecord& record) {
  return Change([&] {
    record.SetState(DirectoryRecord::kInUse);
    const int64_t position = Find(record);
    if (position < 0) return false;
    // Set only after the message was found; without a match the caller's record doesn't get this
    // flag.
    record.Set(DirectoryRecord::kRefused);
    return ReadOrWriteAt(record, position, Access::kWrite) == position;
  });
}

bool BaseDirFile::ChangeFlags(DirectoryRecord& key, FlagChange change) {
  return Change([&] {
    // Works on the stored record, not on the key, so whatever else the stored one holds is kept.
    DirectoryRecord record;
    const int64_t position = LoadByRecord(key, record, Access::kRead);
    if (position < 0) return false;
    Apply(change, record);
    return ReadOrWriteAt(record, position, Access::kWrite) == position;
  });
}

std::optional<FileSpec> BaseDirFile::MessageFile(const DirectoryRecord& record) const {
  const std::string_view name = record.GetFileName();
  if (!IsPlainFolderName(name)) return std::nullopt;  // the same rule holds for files
  const FileSpec file(GetDirectoryWithSlash() + std::string(name));
  // Ignores case, so "dfile" counts as the index too.
  if (StringEqualsNoCase(file.GetFullPath(), GetFullPath())) return std::nullopt;
  return file;
}

bool BaseDirFile::ForEachRecord(int64_t from, const Visitor& visit) {
  const int64_t recordsEnd = EndOfRecords();
  if (recordsEnd < kFirstDirRecord) return false;
  // The only seek of the walk, placed after EndOfRecords, which moves the position. The records
  // are then read one after another, so `visit` must not move the file.
  ZnFileSeek(*this, from);
  DirectoryRecord record;
  for (int64_t position = from; position < recordsEnd; position += kDirRecordSize) {
    if (!ReadDirectoryRecord(*this, record)) return false;
    // Stopping early is no failure. The record is reused for the next read, so a visitor must copy
    // what it wants to keep.
    if (!visit(record, position)) break;
  }
  return true;
}

bool BaseDirFile::OpenFor(Access access) {
  // Writing needs reading as well, because changes look up records and the block map first.
  const int mode = access == Access::kRead ? kOpenRead : kOpenRead | kOpenWrite;
  return OpenPath(GetFullPath(), mode | kOpenBinary);
}

// Runs the operation on the open file. A file that was open before keeps its position.
bool BaseDirFile::Read(const std::function<bool()>& operation) {
  // Calls may nest: a Find inside Change meets an open file, so it only restores the position and
  // doesn't close it.
  const bool wasOpen = IsOpen();
  if (!wasOpen && !OpenFor(Access::kRead)) return false;
  clear();
  const int64_t position = ZnFileTell(*this);
  const bool isDone = operation();
  // The operation may have run into the end of the file; without this the seek back could fail.
  clear();
  wasOpen ? ZnFileSeek(*this, position) : void(Close());
  return isDone;
}

// A change counts only when it has reached the disk; a caller who has the file open sees to that himself.
bool BaseDirFile::Change(const std::function<bool()>& operation) {
  if (IsOpen()) return operation();
  if (!OpenFor(Access::kWrite)) return false;
  const bool isDone = operation();
  // Close stands first so that && can't skip it after a failed operation. FlushToDisk opens the
  // file anew by its path, so it comes after the close.
  return Close() && isDone && FlushToDisk(*this);
}

// Where the last whole record ends; what follows is too short for one and counts as free room. Below
// kFirstDirRecord when the file has no whole header.
int64_t BaseDirFile::EndOfRecords() {
  clear();
  ZnFileSeek(*this, 0, ZnSeekFrom::kEnd);
  const int64_t size = ZnFileTell(*this);
  // A file of ten record sizes and 5 bytes gives ten record sizes, and the next record added there
  // overwrites the 5 bytes.
  return size - size % kDirRecordSize;
}

// The end of the records when all slots are taken, those included that others add during the search.
int64_t BaseDirFile::FindFreeSlot(int64_t from) {
  int64_t free = kNoMatch;
  while (free == kNoMatch) {
    const int64_t recordsEnd = EndOfRecords();
    if (from >= recordsEnd) return recordsEnd;
    const bool isRead = ForEachRecord(from, [&](const DirectoryRecord& record, int64_t position) {
      if (!record.IsValid()) free = position;
      return free == kNoMatch;
    });
    if (!isRead) return kUnreadable;
    // Goes round again from the old end. If it was 5 record sizes and is 7 by now, the two new
    // slots are searched; if it hasn't moved, it is the answer.
    from = recordsEnd;
  }
  return free;
}

bool BaseDirFile::WriteAt(std::span<const DirectoryRecord> records, int64_t position) {
  clear();
  ZnFileSeek(*this, position);
  for (const DirectoryRecord& record : records) WriteDirectoryRecord(*this, record);
  // Hands the records to the system and reports a failed write; getting them onto the disk is left
  // to Change or the caller.
  return flush().good();
}

}  // namespace lark
