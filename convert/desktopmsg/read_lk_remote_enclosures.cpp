/*
 * Gets at the enclosures of a stored message from the end of the file. The header record gives
 * their number, the number gives the start of the directory, and an entry there gives the position
 * of a record, behind which the data fork and then the resource fork lie. Positions and lengths
 * are held against the file's length before a fork is opened. The directory is read once and kept.
 */
#include "convert/core/errors.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/read_lk_remote.h"

namespace lark {

int ReadLKRemote::EnclosureCount() {
  const uint16_t count = LoadHeaderRecord().GetEnclosureCount();
  // 64 enclosures pass and 65 are refused; the number is not cut down to the limit.
  if (count > kMaxEnclosures) throw mac_error(kMacEndOfFile);
  return count;
}

const std::vector<EnclosureDirectoryEntry>& ReadLKRemote::LoadEnclosureDirectory() {
  if (directory_) return *directory_;
  const int64_t start = fileLength_ - EnclosureCount() * static_cast<int64_t>(EnclosureDirectoryEntry::kSize);
  if (start < static_cast<int64_t>(DirectoryRecord::kSize)) throw mac_error(kMacEndOfFile);
  FileStream& source = SourceAt(start);
  std::vector<EnclosureDirectoryEntry> directory;
  for (int i = 0; i < EnclosureCount(); ++i) {
    directory.push_back(
        EnclosureDirectoryEntry::FromBytes(ReadExactly(source, EnclosureDirectoryEntry::kSize)));
  }
  return directory_.emplace(std::move(directory));
}

const EnclosureDirectoryEntry& ReadLKRemote::DirectoryEntry(int n) {
  const auto& directory = LoadEnclosureDirectory();
  // Tested before the cast, which would turn -1 into a huge index.
  if (n < 1 || n > std::ssize(directory)) throw mac_error(kMacEndOfFile);
  return directory[static_cast<size_t>(n) - 1];
}

EnclosureRecord ReadLKRemote::ReadEnclosureRecord(int n) {
  // Widened before the 90 bytes are added, so a position near the top of 32 bits does not wrap to
  // a small one.
  const int64_t forks =
      int64_t{DirectoryEntry(n).recordPosition} + static_cast<int64_t>(EnclosureRecord::kSize);
  if (forks > fileLength_) throw mac_error(kMacEndOfFile);
  auto record = EnclosureRecord::FromBytes(
      ReadExactly(SourceAt(DirectoryEntry(n).recordPosition), EnclosureRecord::kSize));
  if (forks + record.dataForkLength + record.resourceForkLength > fileLength_) throw mac_error(kMacEndOfFile);
  return record;
}

// Comes from the directory, so the enclosure's own record need not be intact.
Str255 ReadLKRemote::GetEnclosureName(int n) { return DirectoryEntry(n).name; }

ReadLKRemote::EnclosureForks ReadLKRemote::GetEnclosureForks(int n) {
  const EnclosureRecord record = ReadEnclosureRecord(n);
  const int64_t start =
      int64_t{DirectoryEntry(n).recordPosition} + static_cast<int64_t>(EnclosureRecord::kSize);
  EnclosureForks forks;
  if (record.dataForkLength > 0) forks.data = source_->MakeSubStream(start, record.dataForkLength);
  if (record.resourceForkLength > 0) {
    forks.resource = source_->MakeSubStream(start + record.dataForkLength, record.resourceForkLength);
  }
  return forks;
}

std::unique_ptr<MacFileStream> ReadLKRemote::OpenEnclosure(int n) {
  const EnclosureRecord record = ReadEnclosureRecord(n);
  EnclosureForks forks = GetEnclosureForks(n);
  // The lengths go along because an empty fork has no stream that could tell its own.
  auto file = std::make_unique<MacFileStream>(std::move(forks.data), record.dataForkLength,
                                              std::move(forks.resource), record.resourceForkLength);
  file->name = GetEnclosureName(n);
  file->fileType = record.fileType;
  file->creator = record.creator;
  file->finderFlags = record.finderFlags;
  file->creationTime = UnixFromStoredDate(record.creationDate);
  file->modificationTime = UnixFromStoredDate(record.modificationDate);
  return file;
}

}  // namespace lark
