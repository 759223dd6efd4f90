#include "foundation/zn_file.h"

#include <algorithm>
#include <iterator>

#include "foundation/disk_helpers.h"
#include "platform/clock.h"

namespace lark {
namespace {

struct OpenMode {
  int bits;  // without kOpenAtEnd and kOpenBinary
  FileAccess access;
  FileCreate create;
};
constexpr OpenMode kOpenModes[] = {
    {kOpenRead, FileAccess::kRead, FileCreate::kOpenExisting},
    {kOpenWrite, FileAccess::kWrite, FileCreate::kCreateAlways},
    {kOpenWrite | kOpenTruncate, FileAccess::kWrite, FileCreate::kCreateAlways},
    {kOpenWrite | kOpenAppend, FileAccess::kWrite, FileCreate::kOpenAlways},
    {kOpenRead | kOpenWrite, FileAccess::kReadWrite, FileCreate::kOpenExisting},
    {kOpenRead | kOpenWrite | kOpenTruncate, FileAccess::kReadWrite, FileCreate::kCreateAlways},
};

bool OpenBuffer(FileBuffer& buffer, std::string_view path, int mode) {
  const int bits = mode & ~(kOpenAtEnd | kOpenBinary);
  const auto* found = std::find_if(std::begin(kOpenModes), std::end(kOpenModes),
                                   [bits](const OpenMode& known) { return known.bits == bits; });
  if (found == std::end(kOpenModes)) return false;
  const bool isText = (mode & kOpenBinary) == 0;
  const bool isAppending = (mode & kOpenAppend) != 0;
  if (!buffer.Open(path, found->access, found->create, isText, isAppending)) return false;
  const bool startsAtEnd = isAppending || (mode & kOpenAtEnd) != 0;
  return !startsAtEnd || buffer.pubseekoff(0, std::ios_base::end) >= 0;
}

}  // namespace

ZnFile::ZnFile() : std::iostream(nullptr) { rdbuf(&buffer_); }

ZnFile::ZnFile(std::string_view path) : FileSpec(path), std::iostream(nullptr) { rdbuf(&buffer_); }

// Whoever must know that the last bytes were written has called Close.
ZnFile::~ZnFile() { buffer_.Close(); }

bool ZnFile::OpenPath(std::string_view path, int mode) {
  const std::string wanted(path);  // the text may be part of this object's own name
  if (IsOpen() && !Close()) return false;
  clear();
  *this = wanted.size() <= kMaxPathLength ? FileSpec(wanted) : FileSpec();
  if (GetFileName().empty() || !OpenBuffer(buffer_, wanted, mode)) setstate(failbit);
  return good();
}

bool ZnFile::Close() {
  if (!IsOpen() || !buffer_.Close()) {
    setstate(failbit);
    return false;
  }
  return true;
}

RemoveResult ZnFile::CloseAndDelete() {
  if (IsOpen()) Close();
  switch (DeleteFile(GetFullPath())) {
    case FileError::kNone:
      return RemoveResult::kRemoved;
    case FileError::kNotFound:
    case FileError::kPathNotFound:
      return RemoveResult::kNotFound;
    default:
      return RemoveResult::kFailed;
  }
}

bool ZnFile::RenameToBackup(FileSpec* backup) {
  FileSpec renamed = *this;
  renamed.SetPath(".BAK");
  if (ReplaceFile(GetFullPath(), renamed.GetFullPath()) != FileError::kNone) return false;
  if (backup) *backup = renamed;
  return true;
}

void ZnFileRead(ZnFile& file, void* buffer, size_t length) {
  file.read(static_cast<char*>(buffer), static_cast<std::streamsize>(length));
}

void ZnFileWrite(ZnFile& file, const void* buffer, size_t length) {
  file.write(static_cast<const char*>(buffer), static_cast<std::streamsize>(length));
}

void ZnFileSeek(ZnFile& file, int64_t offset, ZnSeekFrom from) {
  const auto direction = from == ZnSeekFrom::kBeginning ? std::ios_base::beg
                         : from == ZnSeekFrom::kCurrent ? std::ios_base::cur
                                                        : std::ios_base::end;
  file.seekg(offset, direction);
}

int64_t ZnFileTell(ZnFile& file) {
  return file.fail() ? -1 : static_cast<int64_t>(file.rdbuf()->pubseekoff(0, std::ios_base::cur));
}

bool MakeUniqueFileSpec(FileSpec& out, const FileSpec& folder, std::string_view suffix) {
  constexpr uint32_t kMaxTries = 32767;
  constexpr size_t kNameLength = 8;
  FileSpec candidate = folder;
  if (!suffix.empty()) candidate.SetPath(suffix);
  const auto isTaken = [&](uint32_t count) {
    // Backwards, so that the digit that changes with each count comes first and stays when the name is cut.
    std::string name = std::to_string(static_cast<int32_t>(count));
    std::reverse(name.begin(), name.end());
    candidate.SetPath(name.substr(0, kNameLength));
    return FileSpecExists(candidate);
  };
  const auto now = static_cast<uint32_t>(UnixMilliseconds() + int64_t{LocalOffsetMinutes()} * 60 * 1000);
  uint32_t counter = now;
  // Files that come faster than milliseconds use up the names of the time ahead: the search goes on behind.
  thread_local uint32_t lastAhead = 0;
  if (lastAhead - now < kMaxTries && isTaken(lastAhead)) counter = lastAhead;
  for (uint32_t i = 0; i < kMaxTries; i++) {
    if (isTaken(++counter)) continue;
    if (counter != now + 1) lastAhead = counter;
    out = candidate;
    return true;
  }
  return false;
}

}  // namespace lark
