/*
 * Gives copies of a VELLO_File one shared open file with its position and its unwritten bytes.
 * Writes at the end of a new file gather in memory and go to the disk in larger pieces. Access
 * that reaches before them or beyond the end writes them out first, so that the disk is up to
 * date. A scratch file gets its name and its place on the disk only when it first needs them.
 * Reads and writes also poll for cancelling once the bytes have moved.
 */
#include "convert/core/vello_file.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {
namespace {

// The engine's number for a file error of the platform; -36 for those without one of their own.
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

void Check(FileError error) { ThrowMacError(error == FileError::kNone ? 0 : MacErrorFromErrno(error)); }

void CheckProgress() {
  if (!PollProgress()) throw vello_failure(kMacCancelled, FourChars("cncl"));
}

}  // namespace

// The open file that copies share.
class VELLO_File::Contents {
 public:
  // A scratch file, which comes onto the disk only when it becomes too large to wait in memory.
  Contents() : isScratch_(true), isNew_(true) {}
  Contents(std::string_view path, EngineOpen mode);
  ~Contents() { Close(); }
  Contents(const Contents&) = delete;
  Contents& operator=(const Contents&) = delete;

  bool IsOpen() const { return isOpen_; }
  bool Close();
  FileError Flush();

  int64_t Size() const;
  void SetSize(int64_t size);
  void Read(size_t count, void* buffer);
  void Write(size_t count, const void* buffer);

  int64_t position = 0;

 private:
  int64_t WaitingSize() const { return static_cast<int64_t>(waiting_.size()); }
  File& FileOnDisk();
  // Writes what is waiting, then seeks to `position`.
  File& FileAtPosition();

  File file_;
  bool isOpen_ = true;
  bool isScratch_ = false;
  Str255 scratchName_;
  // The first `onDisk_` bytes of a new file lie on the disk, the rest in `waiting_`.
  bool isNew_ = false;
  int64_t onDisk_ = 0;
  std::string waiting_;
};

VELLO_File::Contents::Contents(std::string_view path, EngineOpen mode) : isNew_(mode != EngineOpen::kRead) {
  if (isNew_) {
    const auto access = mode == EngineOpen::kWrite ? FileAccess::kWrite : FileAccess::kReadWrite;
    Check(file_.Open(path, access, FileShare::kNone, FileCreate::kCreateAlways));
  } else {
    Check(file_.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting));
  }
}

File& VELLO_File::Contents::FileOnDisk() {
  if (isScratch_ && !file_.IsOpen()) {
    // The name is kept before the file is opened, so that Close can delete the file even if
    // opening fails.
    scratchName_ = MakeUniqueWorkFileName("Vello", "tmp");
    Check(
        file_.Open(scratchName_.View(), FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting));
  }
  return file_;
}

File& VELLO_File::Contents::FileAtPosition() {
  // Flushing moves the position of the file on disk, so the seek has to come after it.
  Check(Flush());
  Check(FileOnDisk().Seek(static_cast<uint64_t>(position)));
  return file_;
}

FileError VELLO_File::Contents::Flush() {
  if (waiting_.empty()) return FileError::kNone;
  File& file = FileOnDisk();
  file.Seek(static_cast<uint64_t>(onDisk_));
  const FileError result = file.Write(waiting_.data(), waiting_.size());
  // onDisk_ and waiting_ stay as they were after a failure, so a later flush starts again at the
  // same place.
  if (result != FileError::kNone) return result;
  onDisk_ += WaitingSize();
  waiting_.clear();
  return result;
}

bool VELLO_File::Contents::Close() {
  // Only the first call does the work; the destructor calls this again after an explicit Close.
  if (!std::exchange(isOpen_, false)) return true;
  // What a scratch file still holds in memory is dropped, since the file is deleted below anyway.
  const bool isWritten = isScratch_ || Flush() == FileError::kNone;
  const bool isClosed = file_.Close() == FileError::kNone;
  if (!scratchName_.IsEmpty()) DeleteFile(scratchName_.View());
  return isClosed && isWritten;
}

int64_t VELLO_File::Contents::Size() const {
  // The disk doesn't know of the waiting bytes, so the size of a new file is counted here.
  if (isNew_) return onDisk_ + WaitingSize();
  const std::optional<uint64_t> size = file_.Size();
  if (!size) throw mac_error(kMacInputOutput);
  return static_cast<int64_t>(*size);
}

void VELLO_File::Contents::SetSize(int64_t size) {
  if (size < onDisk_) {
    waiting_.clear();  // a full disk has no room for it, and must not keep the rest from being cut
  } else if (isNew_ && size <= Size()) {
    // With 100 bytes on disk and 50 waiting, a size of 120 keeps 20 waiting and doesn't touch the
    // disk.
    return waiting_.resize(static_cast<size_t>(size - onDisk_));
  }
  Check(Flush());
  Check(FileOnDisk().SetSize(static_cast<uint64_t>(size)));
  onDisk_ = size;
}

void VELLO_File::Contents::Read(size_t count, void* buffer) {
  const int64_t offset = position - onDisk_;
  std::optional<size_t> size = 0;
  if (!isNew_ || offset < 0) {
    // FileAtPosition writes the waiting bytes out first, so a read may begin on the disk and run
    // on into them.
    size = FileAtPosition().Read(buffer, count);
  } else if (offset < WaitingSize()) {
    size = waiting_.copy(static_cast<char*>(buffer), count, static_cast<size_t>(offset));
  }
  // A short read throws and leaves the position where it was; no value at all means that the read
  // itself failed. Reading 0 bytes at the end succeeds.
  if (size != count) throw mac_error(size ? kMacEndOfFile : kMacInputOutput);
  position += static_cast<int64_t>(count);
}

void VELLO_File::Contents::Write(size_t count, const void* buffer) {
  constexpr size_t kMostWaiting = 64 << 10;
  const int64_t offset = position - onDisk_;
  if (isNew_ && offset >= 0 && offset <= WaitingSize()) {
    // Overwrites what is there and grows past the end: 10 bytes at offset 95 of 100 make 105.
    waiting_.replace(static_cast<size_t>(offset), count, static_cast<const char*>(buffer), count);
    position += static_cast<int64_t>(count);
    if (waiting_.size() > kMostWaiting) Check(Flush());
  } else {
    Check(FileAtPosition().Write(buffer, count));
    position += static_cast<int64_t>(count);
    // The flush has already raised onDisk_ to the old size of a new file, so it grows only if this
    // write ends beyond that.
    onDisk_ = std::max(onDisk_, position);
  }
}

void VELLO_File::Open(EngineOpen mode) {
  // The old file is let go first. A new one is opened without sharing and could collide with it on
  // the same path.
  contents_.reset();
  contents_ = std::make_shared<Contents>(name_.View(), mode);
}

bool VELLO_File::IsOpen() const { return contents_ && contents_->IsOpen(); }
bool VELLO_File::Close() { return !contents_ || contents_->Close(); }
void VELLO_File::Flush() { Check(OpenContents().Flush()); }

bool VELLO_File::Exists() const { return HasName() && DoesPathExist(name_.View()); }
bool VELLO_File::Delete() { return DeleteFile(name_.View()) == FileError::kNone; }

bool VELLO_File::Rename(const Str255& newPath) {
  if (MoveFile(name_.View(), newPath.View()) != FileError::kNone) return false;
  name_ = newPath;
  return true;
}

int64_t VELLO_File::GetSize() const { return OpenContents().Size(); }
void VELLO_File::SetSize(int64_t size) { OpenContents().SetSize(size); }
int64_t VELLO_File::Tell() const { return OpenContents().position; }

int64_t VELLO_File::Seek(SeekFrom from, int64_t offset) {
  // An offset of -10 from the end of 100 bytes gives 90. Positions past the end are accepted.
  const int64_t position = from == SeekFrom::kEnd ? GetSize() + offset : offset;
  if (position < 0) throw mac_error(kMacPositionBeforeStart);
  return OpenContents().position = position;
}

void VELLO_File::Read(size_t count, void* buffer) {
  OpenContents().Read(count, buffer);
  // When this throws, the bytes have been read and the position has moved.
  CheckProgress();
}

void VELLO_File::Write(size_t count, const void* buffer) {
  OpenContents().Write(count, buffer);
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
  // If the given dates are refused, the current time is tried; only when that fails too does this
  // throw.
  int64_t now = UnixSeconds();
  Check(SetFileTimes(name_.View(), now, now));
}

VELLO_File::Contents& VELLO_File::OpenContents() const {
  if (!IsOpen()) throw mac_error(kMacInputOutput);
  return *contents_;
}

Str255 MakeUniqueWorkFileName(std::string_view prefix, std::string_view extension) {
  constexpr size_t kNameLength = 8;
  // "Vello" leaves 3 digits and so 1000 names; a prefix of eight bytes or more leaves one name.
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

    const FileError error = CreateNewFile(path.View());
    if (error == FileError::kNone) return path;
    // Only a taken name leads on to the next number.
    if (error != FileError::kExists) throw mac_error(MacErrorFromErrno(error));
  }
  throw mac_error(kMacInputOutput);
}

ScratchFile::ScratchFile() : file_(std::make_shared<VELLO_File::Contents>()) {}
// Closes the shared contents, so a copy of the file that outlives this object finds it closed.
ScratchFile::~ScratchFile() { file_.Close(); }

}  // namespace lark
