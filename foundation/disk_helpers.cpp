#include "foundation/disk_helpers.h"

#include "platform/clock.h"
#include "platform/paths.h"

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

bool PathExists(std::string_view path, uint32_t mask) {
  FileFinder finder;
  FileEntry entry;
  if (path.size() > kMaxPathLength || !finder.FindFirst(path, entry)) return false;
  const bool wantsFolder = (mask & kAttributeDirectory) != 0;
  const bool isFolder = (entry.attributes & kAttributeDirectory) != 0;
  return !wantsFolder || isFolder || finder.FindNext(entry);
}

bool FileSpecExists(const FileSpec& spec, uint32_t mask) { return PathExists(spec.GetFullPath(), mask); }

bool FindFileInfo(std::string_view path, FileEntry& entry) {
  return path.size() <= kMaxPathLength && FileFinder().FindFirst(path, entry);
}

bool DeleteFilePath(std::string_view path) {
  return path.size() <= kMaxPathLength && DeleteFile(path) == FileError::kNone;
}

bool DeleteFileSpec(const FileSpec& spec) { return DeleteFilePath(spec.GetFullPath()); }

bool RenameFilePath(std::string_view from, std::string_view to) {
  return from.size() <= kMaxPathLength && to.size() <= kMaxPathLength &&
         MoveFile(from, to) == FileError::kNone;
}

bool RenameFileSpec(const FileSpec& from, const FileSpec& to) {
  return RenameFilePath(from.GetFullPath(), to.GetFullPath());
}

DirectoryScanner::~DirectoryScanner() {
  if (!savedDirectory_.empty()) SetCurrentDirectory(savedDirectory_);
}

void DirectoryScanner::SetPattern(const FileSpec& pattern, uint32_t attributeMask) {
  pattern_ = pattern;
  attributeMask_ = attributeMask;
}

bool DirectoryScanner::FindNext() {
  entry_ = FileEntry();
  if (!restart_) return finder_.FindNext(entry_);
  restart_ = false;
  return finder_.FindFirst(pattern_.GetFullPathRaw(), entry_);
}

bool DirectoryScanner::MatchesAttributes() const {
  return attributeMask_ == 0 || (entry_.attributes & attributeMask_) != 0;
}

bool DirectoryScanner::GetEntrySpec(FileSpec& spec) const {
  if (entry_.name.empty()) return false;
  if ((entry_.attributes & kAttributeDirectory) != 0) {
    return spec.AppendDirectory(entry_.name) == FileSpecError::kNone;
  }
  return spec.ParsePath(spec.GetDirectoryWithSlash() + entry_.name, true) == FileSpecError::kNone;
}

void DirectoryScanner::EndScan() {
  finder_.Close();
  restart_ = true;
}

bool DirectoryScanner::ChangeDirectory(const FileSpec& spec) {
  const std::string before = lark::GetCurrentDirectory();
  if (!SetCurrentDirectory(spec.GetDirectory())) return false;
  if (savedDirectory_.empty()) savedDirectory_ = before;
  return true;
}

FileSpec DirectoryScanner::GetCurrentDirectory() const { return FileSpec(lark::GetCurrentDirectory(), true); }

}  // namespace lark
