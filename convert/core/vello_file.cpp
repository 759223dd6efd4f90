#include "convert/core/vello_file.h"

#include <algorithm>
#include <string>

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {
namespace {

void Check(FileError error) { ThrowMacError(error == FileError::kNone ? 0 : MacErrorFromErrno(error)); }

void CheckProgress() {
  if (!PollProgress()) throw vello_failure(kMacCancelled, FourChars("cncl"));
}

}  // namespace

int32_t MacErrorFromErrno(FileError error) {
  switch (error) {
    case FileError::kNotFound:
      return kMacFileNotFound;
    case FileError::kPathNotFound:
      return kMacFolderNotFound;
    case FileError::kAccessDenied:
      return kMacWriteRefused;
    case FileError::kSharingViolation:
      return kMacFileLocked;
    case FileError::kExists:
    case FileError::kAlreadyExists:
      return kMacFileExists;
    case FileError::kDiskFull:
      return kMacDiskFull;
    default:
      return kMacInputOutput;
  }
}

void VELLO_File::Open(EngineOpen mode) {
  file_.reset();
  auto file = std::make_shared<File>();
  if (mode == EngineOpen::kRead) {
    Check(file->Open(name_.View(), FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting));
  } else {
    auto access = mode == EngineOpen::kWrite ? FileAccess::kWrite : FileAccess::kReadWrite;
    Check(file->Open(name_.View(), access, FileShare::kNone, FileCreate::kCreateAlways));
  }
  file_ = std::move(file);
}

bool VELLO_File::Close() { return !IsOpen() || file_->Close() == FileError::kNone; }

bool VELLO_File::Exists() const { return HasName() && DoesPathExist(name_.View()); }
bool VELLO_File::Delete() { return DeleteFile(name_.View()) == FileError::kNone; }

bool VELLO_File::Rename(const Str255& newPath) {
  if (MoveFile(name_.View(), newPath.View()) != FileError::kNone) return false;
  name_ = newPath;
  return true;
}

int64_t VELLO_File::GetSize() const {
  auto size = OpenFile().Size();
  if (!size) throw mac_error(kMacInputOutput);
  return static_cast<int64_t>(*size);
}

void VELLO_File::SetSize(int64_t size) { Check(OpenFile().SetSize(static_cast<uint64_t>(size))); }
int64_t VELLO_File::Tell() const { return static_cast<int64_t>(OpenFile().Tell()); }

int64_t VELLO_File::Seek(SeekFrom from, int64_t offset) {
  int64_t position = from == SeekFrom::kEnd ? GetSize() + offset : offset;
  if (position < 0) throw mac_error(kMacPositionBeforeStart);
  Check(OpenFile().Seek(static_cast<uint64_t>(position)));
  return position;
}

void VELLO_File::Read(size_t count, void* buffer) {
  const std::optional<size_t> read = OpenFile().Read(buffer, count);
  if (read != count) throw mac_error(read ? kMacEndOfFile : kMacInputOutput);
  CheckProgress();
}

void VELLO_File::Write(size_t count, const void* buffer) {
  Check(OpenFile().Write(buffer, count));
  CheckProgress();
}

void VELLO_File::GetDates(int64_t& creation, int64_t& modification) const {
  auto info = GetFileInfo(name_.View());
  if (!info) throw mac_error(kMacFileNotFound);
  creation = info->created;
  modification = info->lastWrite;
}

void VELLO_File::SetDates(int64_t access, int64_t modification) {
  if (SetFileTimes(name_.View(), access, modification) == FileError::kNone) return;
  int64_t now = UnixSeconds();
  Check(SetFileTimes(name_.View(), now, now));
}

File& VELLO_File::OpenFile() const {
  if (!IsOpen()) throw mac_error(kMacInputOutput);
  return *file_;
}

Str255 MakeUniqueWorkFileName(std::string_view prefix, std::string_view extension) {
  constexpr unsigned kOwnerOnly = 0600;
  constexpr size_t kNameLength = 8;
  size_t digits = kNameLength - std::min(prefix.size(), kNameLength);
  int names = 1;
  for (size_t i = 0; i < digits; ++i) names *= 10;

  for (int number = 0; number < names; ++number) {
    Str255 path(GetWorkFolder());
    path.Append("\\");
    path.Append(prefix);
    if (digits > 0) path.Append(NumberToPaddedText(number, digits));
    path.Append(".");
    path.Append(extension);

    File file;
    FileError error =
        file.Open(path.View(), FileAccess::kWrite, FileShare::kNone, FileCreate::kCreateNew, kOwnerOnly);
    if (error == FileError::kNone) return path;
    if (error != FileError::kExists && error != FileError::kAlreadyExists) {
      throw mac_error(MacErrorFromErrno(error));
    }
  }
  throw mac_error(kMacInputOutput);
}

ScratchFile::ScratchFile(std::string_view prefix, std::string_view extension)
    : file_(MakeUniqueWorkFileName(prefix, extension)) {
  try {
    file_.Open(EngineOpen::kReadWrite);
  } catch (...) {
    file_.Delete();
    throw;
  }
}

ScratchFile::~ScratchFile() {
  file_.Close();
  file_.Delete();
}

}  // namespace lark
