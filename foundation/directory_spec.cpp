#include "foundation/directory_spec.h"

#include <vector>

#include "foundation/errors.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

std::string WithBackslash(std::string path) {
  if (!path.ends_with('\\')) path += '\\';
  return path;
}

std::vector<std::string> SubdirectoryNames(const std::string& path) {
  const auto entries = FindFiles(path + "*");
  if (!entries) ThrowIfWinError(FileError::kPathNotFound);
  std::vector<std::string> names;
  for (const FileInfo& entry : *entries) {
    if (entry.isFolder) names.push_back(entry.name);
  }
  return names;
}

}  // namespace

DirectorySpec DirectorySpec::DirectorySpecSpecial(uint32_t code) {
  DirectorySpec spec;
  spec.isRoot_ = code == kRootFolder;
  switch (code) {
    case kRootFolder:
      break;
    case kProgramFolder:
      spec.path_ = WithBackslash(GetCurrentDirectory());
      break;
    case kSystemFolder:
      spec.path_ = WithBackslash(GetSystemDirectory());
      break;
    case kTemporaryFolder:
      spec.path_ = GetTempPath();
      break;
    default:
      throw win_error(-1);
  }
  return spec;
}

DirectorySpec DirectorySpec::DirectorySpecChild(const DirectorySpec& parent, std::string_view name,
                                                bool create) {
  if (name.empty() || name == "\\") return parent;
  if (parent.isRoot_) {
    const uint8_t drive = ToUpper(static_cast<uint8_t>(name[0]));
    if (drive < 'A' || drive > 'Z') throw assert_error();
  }
  DirectorySpec child;
  child.isRoot_ = false;
  child.path_ = WithBackslash(parent.path_ + std::string(name));
  if (create) {
    const FileError result = CreateDirectory(child.path_);
    if (result != FileError::kNone && result != FileError::kAlreadyExists) throw win_error(-1);
  }
  return child;
}

int DirectorySpec::CountSubdirectories() const { return static_cast<int>(SubdirectoryNames(path_).size()); }

DirectorySpec DirectorySpec::GetSubdirectory(int n) const {
  const std::vector<std::string> names = SubdirectoryNames(path_);
  if (n < 1 || static_cast<size_t>(n) > names.size()) ThrowIfWinError(FileError::kNoMoreFiles);
  return DirectorySpecChild(*this, names[static_cast<size_t>(n) - 1]);
}

}  // namespace lark
