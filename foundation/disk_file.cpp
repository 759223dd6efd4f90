#include "foundation/disk_file.h"

#include <algorithm>
#include <iterator>
#include <limits>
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

constexpr size_t kMaxNameLength = 254;
constexpr int32_t kNameTooLong = 111;

struct OpenMode {
  FileAccess access;
  FileShare share;
};
constexpr OpenMode kOpenModes[] = {
    {FileAccess::kRead, FileShare::kNone},           {FileAccess::kRead, FileShare::kNone},
    {FileAccess::kReadWrite, FileShare::kNone},      {FileAccess::kReadWrite, FileShare::kNone},
    {FileAccess::kReadWrite, FileShare::kReadWrite},
};
constexpr int kModeWithoutAccess = 0;
constexpr int kFirstWritingMode = 2;

void Require(bool condition) {
  if (!condition) throw assert_error();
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

DiskFile::DiskFile(const DirectorySpec& folder, std::string_view name) : folder_(folder), name_(name) {
  Require(!name.empty());
  if (name.size() > kMaxNameLength) throw win_error(kNameTooLong);
}

void DiskFile::Open(int mode) {
  Require(mode >= 0 && !file_.IsOpen());
  const OpenMode& known = kOpenModes[std::min<size_t>(static_cast<size_t>(mode), std::size(kOpenModes) - 1)];
  ThrowIfWinError(file_.Open(Path(), known.access, known.share, FileCreate::kOpenExisting));
  mode_ = mode;
}

void DiskFile::Close() {
  RequireOpen();
  ThrowIfWinError(file_.Close());
}

uint32_t DiskFile::GetLength() const {
  RequireOpen();
  const std::optional<uint64_t> size = file_.Size();
  if (!size) ThrowIfWinError(FileError::kOther);
  Require(*size <= std::numeric_limits<uint32_t>::max());
  return static_cast<uint32_t>(*size);
}

void DiskFile::SetLength(uint32_t length) {
  RequireOpen();
  Require(mode_ >= kFirstWritingMode);
  ThrowIfWinError(file_.SetSize(length));
  if (file_.Tell() > length) ThrowIfWinError(file_.Seek(length));
}

void DiskFile::Read(int32_t count, void* buffer) {
  RequireOpen();
  Require(count >= 0);
  if (mode_ == kModeWithoutAccess) ThrowIfWinError(FileError::kAccessDenied);
  const std::optional<size_t> done = file_.Read(buffer, static_cast<size_t>(count));
  if (!done) ThrowIfWinError(FileError::kOther);
  Require(*done == static_cast<size_t>(count));
}

void DiskFile::Write(int32_t count, const void* buffer) {
  RequireOpen();
  Require(count >= 0);
  ThrowIfWinError(file_.Write(buffer, static_cast<size_t>(count)));
}

void DiskFile::Seek(int mode, int32_t offset) {
  RequireOpen();
  constexpr int kFromEnd = 2;
  constexpr int kFromHere = 3;
  int64_t base = 0;
  if (mode == kFromEnd) base = GetLength();
  if (mode == kFromHere) base = static_cast<int64_t>(file_.Tell());
  ThrowIfWinError(file_.Seek(static_cast<uint64_t>(base + offset)));
}

bool DiskFile::Exists() const { return DoesPathExist(Path()); }

void DiskFile::Create() {
  Require(!Exists());
  File created;
  ThrowIfWinError(created.Open(Path(), FileAccess::kWrite, FileShare::kNone, FileCreate::kCreateNew));
  ThrowIfWinError(created.Close());
}

void DiskFile::RequireOpen() const { Require(file_.IsOpen()); }

}  // namespace lark
