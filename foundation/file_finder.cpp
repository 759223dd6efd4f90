#include "foundation/file_finder.h"

#include "platform/clock.h"

namespace lark {
namespace {

constexpr uint16_t kFirstDosYear = 1980;

FileEntry ToEntry(const FileInfo& info) {
  FileEntry entry;
  entry.name = info.name;
  entry.size = static_cast<uint32_t>(info.size);
  entry.attributes = info.isFolder ? kAttributeDirectory : kAttributeArchive;
  if (info.isReadOnly) entry.attributes |= kAttributeReadOnly;
  if (info.isHidden) entry.attributes |= kAttributeHidden;
  const LocalTime written = ToLocalTime(info.lastWrite);
  if (written.year >= kFirstDosYear) {
    entry.date =
        static_cast<uint16_t>((written.year - kFirstDosYear) << 9 | written.month << 5 | written.day);
    entry.time = static_cast<uint16_t>(written.hour << 11 | written.minute << 5 | written.second / 2);
  }
  return entry;
}

}  // namespace

bool FileFinder::FindFirst(std::string_view pattern, FileEntry& entry) {
  found_ = FindFiles(pattern).value_or(std::vector<FileInfo>());
  next_ = 0;
  return FindNext(entry);
}

bool FileFinder::FindNext(FileEntry& entry) {
  if (next_ >= found_.size()) return false;
  entry = ToEntry(found_[next_++]);
  return true;
}

void FileFinder::Close() { found_.clear(); }

}  // namespace lark
