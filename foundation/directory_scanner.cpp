/*
 * Walks through the directory entries that match a pattern, one for each FindNext, and can make a
 * file spec of the entry just found. restart_ decides whether FindNext begins a search or goes on
 * with one; EndScan sets it again. The destructor undoes changes of the current directory.
 */
#include "foundation/directory_scanner.h"

#include "platform/paths.h"

namespace lark {

DirectoryScanner::~DirectoryScanner() {
  if (!savedDirectory_.empty()) SetCurrentDirectory(savedDirectory_);
}

// The pattern is read when a search begins, the mask at each MatchesAttributes.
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

// One common bit is enough, and a mask of 0 lets everything pass. FindNext doesn't ask this
// itself.
bool DirectoryScanner::MatchesAttributes() const {
  return attributeMask_ == 0 || (entry_.attributes & attributeMask_) != 0;
}

// The spec must come in with the directory that was searched: the entry's name is added to it.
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
  // Only the first directory is kept, so after several changes the destructor returns to where it
  // all began.
  if (savedDirectory_.empty()) savedDirectory_ = before;
  return true;
}

FileSpec DirectoryScanner::GetCurrentDirectory() const { return FileSpec(lark::GetCurrentDirectory(), true); }

}  // namespace lark
