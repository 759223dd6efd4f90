#include "foundation/disk_file.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "foundation/errors.h"

namespace lark {
namespace {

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
