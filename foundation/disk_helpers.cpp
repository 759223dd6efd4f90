#include "foundation/disk_helpers.h"

namespace lark {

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

}  // namespace lark
