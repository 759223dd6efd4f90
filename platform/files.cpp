/*
 * Carries out file operations on a POSIX disk and answers with the numbered codes of FileError. A
 * caller's path becomes a host path, either as written or as HostPath finds it, and ErrorOf turns
 * the errno of a failed call into a code; so no call that may change errno can stand between the
 * two. Sharing rests on flock: an open File holds a shared or an exclusive lock, and deleting,
 * moving and replacing probe for such locks first. Whole contents are replaced through a temporary
 * neighbour that is written, flushed and renamed.
 */
#include "platform/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <memory>
#include <utility>

#include "platform/owned_descriptor.h"
#include "platform/paths.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr int kNoDescriptor = -1;

// Keeps the slash, so that a file in the root has a folder too: "/a/b" gives "/a/", "/b" gives
// "/", and a bare "b" gives ".".
std::string FolderOf(const std::string& hostPath) {
  const size_t slash = hostPath.rfind('/');
  return slash == std::string::npos ? "." : hostPath.substr(0, slash + 1);
}

// The code of the last failed call on a path. `existing` is the code for a name that is taken: there are two.
FileError ErrorOf(const std::string& hostPath, FileError existing = FileError::kAlreadyExists) {
  switch (errno) {
    case ENOENT:
      // ENOENT covers both a missing name and a missing folder, so the folder is looked up to tell
      // them apart: for "/x/b" the code is kNotFound when "/x/" is there, else kPathNotFound.
      return IsThere(FolderOf(hostPath)) ? FileError::kNotFound : FileError::kPathNotFound;
    case ENOTDIR:
      return FileError::kPathNotFound;
    case EACCES:
    case EBADF:  // not opened for this
    case EPERM:
    case EROFS:
    case EISDIR:
    case ENOTEMPTY:
    case ELOOP:
      return FileError::kAccessDenied;
    case EEXIST:
      return existing;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return FileError::kDiskFull;
    case EWOULDBLOCK:
      return FileError::kSharingViolation;
    default:
      return FileError::kOther;
  }
}

FileError ResultOf(int failed, const std::string& hostPath) {
  return failed == 0 ? FileError::kNone : ErrorOf(hostPath);
}

// Follows a link only when the user himself or the administrator laid it.
int OpenThroughOwnLinks(const std::string& hostPath, int flags, unsigned mode) {
  // O_NOFOLLOW lets a link in the last component fail with ELOOP, so an ordinary file costs one
  // call and only a link has its owner checked. O_CLOEXEC keeps the descriptor out of programs
  // that this process starts; a copy there would keep the flock alive after Close.
  int descriptor = open(hostPath.c_str(), flags | O_NOFOLLOW | O_CLOEXEC, mode);
  if (descriptor >= 0 || errno != ELOOP) return descriptor;
  struct stat link;
  if (lstat(hostPath.c_str(), &link) == 0 && link.st_uid != geteuid() && link.st_uid != 0) {
    // Callers learn the reason through errno; EACCES becomes kAccessDenied.
    errno = EACCES;
    return kNoDescriptor;
  }
  return open(hostPath.c_str(), flags | O_CLOEXEC, mode);
}

// Opens what stands at `hostPath`. When nothing does, `hostPath` becomes what HostPath finds, and that is
// opened or created.
int OpenInAnyCase(std::string_view path, std::string& hostPath, int flags, unsigned mode) {
  // Without O_CREAT at first: opening "A.DAT" beside an existing "a.dat" would otherwise create a
  // second file before HostPath could find the first.
  const int descriptor = OpenThroughOwnLinks(hostPath, flags & ~O_CREAT, mode);
  if (descriptor >= 0 || errno != ENOENT) return descriptor;
  hostPath = HostPath(path);
  return OpenThroughOwnLinks(hostPath, flags, mode);
}

// False only when another open holds the file. A disk that knows no locks has nobody who could hold it.
bool TakeShare(int descriptor, int lock) {
  // LOCK_NB answers at once instead of waiting for the holder. The lock belongs to the open, not
  // to the process, so two opens within one program stand against each other as well.
  return flock(descriptor, lock | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

// Whether somebody has the file open and shares it too little for `lock`. Nothing stays locked.
bool IsHeldAgainst(const std::string& hostPath, int lock) {
  // LOCK_EX fails against a shared or an exclusive holder, LOCK_SH only against an exclusive one.
  // A lock gained here goes when `file` closes. O_NONBLOCK keeps the open from waiting at a pipe.
  // What can't be opened counts as not held, and the caller's own operation then tells what is
  // wrong.
  const OwnedDescriptor file(open(hostPath.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
  return file >= 0 && !TakeShare(file, lock);
}

// write may take only a part, say 4096 of 10000 bytes; the loop then goes on with the other 5904.
FileError WriteAll(int descriptor, const void* data, size_t size) {
  auto bytes = static_cast<const uint8_t*>(data);
  while (size > 0) {
    const ssize_t written = write(descriptor, bytes, size);
    if (written < 0 && errno == EINTR) continue;
    // ErrorOf looks at the path only for ENOENT, so calls on a descriptor, which know no path,
    // pass "/".
    if (written < 0) return ErrorOf("/");
    bytes += written;
    size -= static_cast<size_t>(written);
  }
  return FileError::kNone;
}

// A name in the same folder that nobody else uses, and that no search for an extension finds. A process that
// was cut off may have left its file, and process numbers come again.
std::string NameBeside(const std::string& hostPath) {
  // Atomic, so that two threads writing the same file get different names. In process 42 "/h/a"
  // gives "/h/a.~42-0", or "/h/a.~42-1" when the first is taken.
  static std::atomic<unsigned> count = 0;
  std::string name;
  do {
    name = hostPath + ".~" + std::to_string(getpid()) + "-" + std::to_string(count++);
  } while (IsThere(name));
  return name;
}

// Opens for reading only, because a folder can't be opened otherwise, and fsync is content with
// that.
bool FlushToDisk(const std::string& hostPath) {
  const OwnedDescriptor file(open(hostPath.c_str(), O_RDONLY | O_CLOEXEC));
  return file >= 0 && fsync(file) == 0;
}

// A rename is on the disk only when its folder is.
void FlushFolderOf(const std::string& hostPath) { FlushToDisk(FolderOf(hostPath)); }

FileError RenameToFreeName(const std::string& from, const std::string& to) {
  // Check and rename are one step, so a target that appears at the last moment is not overwritten.
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) {
    return FileError::kNone;
  }
  // EINVAL alone leads on to the two-step way below. ENOENT may concern either name: when `from`
  // is there, the folder of `to` must be missing, and ErrorOf has to look at `to` to answer
  // kPathNotFound.
  if (errno != EINVAL) return ErrorOf(errno == ENOENT && IsThere(from) ? to : from);
  // The disk can't do it in one step.
  if (IsThere(to)) return FileError::kAlreadyExists;
  return ResultOf(rename(from.c_str(), to.c_str()), from);
}

// The source is deleted last, after the copy and its new name have been flushed, so a break at an
// earlier step leaves the source whole. The copy grows under a temporary name, and nobody meets a
// half-written target.
FileError MoveToOtherDisk(const std::string& from, const std::string& to) {
  const std::string copy = NameBeside(to);
  std::error_code failure;
  const bool isCopied = std::filesystem::copy_file(from, copy, failure);
  // copy_file reports through `failure`, while ErrorOf reads errno.
  if (!isCopied) errno = failure.value();
  if (!isCopied || !FlushToDisk(copy)) {
    // Taken before unlink, which may change errno.
    const FileError result = ErrorOf(to);
    unlink(copy.c_str());
    return result;
  }
  const FileError result = RenameToFreeName(copy, to);
  if (result != FileError::kNone) {
    unlink(copy.c_str());
    return result;
  }
  FlushFolderOf(to);
  return ResultOf(unlink(from.c_str()), from);
}

FileError DeleteUnlessHeld(const std::string& hostPath) {
  if (IsHeldAgainst(hostPath, LOCK_EX)) return FileError::kSharingViolation;
  return ResultOf(unlink(hostPath.c_str()), hostPath);
}

std::optional<FileInfo> InfoOf(const std::string& hostPath) {
  struct statx info;
  constexpr unsigned kFields = STATX_BASIC_STATS | STATX_BTIME;
  // The first call follows links. For a link that leads nowhere the second describes the link
  // itself, so it still counts as an entry.
  if (statx(AT_FDCWD, hostPath.c_str(), 0, kFields, &info) != 0 &&
      statx(AT_FDCWD, hostPath.c_str(), AT_SYMLINK_NOFOLLOW, kFields, &info) != 0) {
    return std::nullopt;
  }
  FileInfo result;
  const std::string path = PathFromHost(hostPath);
  // Without a backslash rfind gives npos, and npos + 1 is 0: the whole path is the name.
  result.name = path.substr(path.rfind('\\') + 1);
  result.isFolder = S_ISDIR(info.stx_mode);
  result.isReadOnly = (info.stx_mode & S_IWUSR) == 0;
  result.isHidden = result.name.starts_with('.');
  result.size = result.isFolder ? 0 : info.stx_size;
  result.lastWrite = info.stx_mtime.tv_sec;
  result.lastWriteNanosecond = info.stx_mtime.tv_nsec;
  result.lastAccess = info.stx_atime.tv_sec;
  result.created = (info.stx_mask & STATX_BTIME) != 0 ? info.stx_btime.tv_sec : result.lastWrite;
  return result;
}

// Both in upper case. A star that fails to match takes one character more and tries again.
bool MatchesPattern(std::string_view name, std::string_view pattern) {
  size_t n = 0, p = 0;
  size_t star = pattern.npos, starName = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      // The star takes nothing at first. Its place and the place in the name are kept for a later
      // retry.
      star = p++;
      starName = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
      p++, n++;
    } else if (star != pattern.npos) {
      // "AXAB" against "*AB": A matches, X fails against B, so the star takes A and the match
      // restarts at X; that fails too, the star takes X, and AB matches to the end. Only the
      // latest star needs another try, since a longer match for an earlier one could gain nothing.
      p = star + 1;
      n = ++starName;
    } else {
      return false;
    }
  }
  // The name is used up, so what is left of the pattern must be stars: "A" matches "A*" but not
  // "A?".
  return pattern.find_first_not_of('*', p) == pattern.npos;
}

}  // namespace

File::~File() { Close(); }

// The source is left without a descriptor, so its destructor doesn't close the file that has
// moved.
File::File(File&& other) noexcept
    : descriptor_(std::exchange(other.descriptor_, kNoDescriptor)),
      position_(other.position_),
      reached_(other.reached_) {}

// The file held before goes to `other` and is closed when that object is closed or destroyed.
File& File::operator=(File&& other) noexcept {
  std::swap(descriptor_, other.descriptor_);
  std::swap(position_, other.position_);
  std::swap(reached_, other.reached_);
  return *this;
}

FileError File::Open(std::string_view path, FileAccess access, FileShare share, FileCreate create,
                     unsigned hostMode) {
  // Both tables are indexed by the enum values and must keep the order of FileAccess and
  // FileCreate.
  constexpr int kAccessFlags[] = {O_RDONLY, O_WRONLY, O_RDWR};
  constexpr int kCreateFlags[] = {0, O_CREAT | O_EXCL, O_CREAT, O_CREAT};
  const int flags = kAccessFlags[static_cast<size_t>(access)] | kCreateFlags[static_cast<size_t>(create)];

  // Comes first, since the lock of a file still open here would refuse an unshared open of the
  // same path. The old file is closed even when the new open fails.
  Close();
  const bool isNew = create == FileCreate::kCreateNew;
  // A new name is looked up in any case at once, so that kCreateNew for "A.DAT" meets an existing
  // "a.dat" and fails.
  std::string hostPath = isNew ? HostPath(path) : HostPathAsWritten(path);
  if (hostPath.empty()) return FileError::kPathNotFound;
  for (;;) {
    // A local object, so that each failing return, and each new round, closes the descriptor and
    // drops its lock.
    File file;
    file.descriptor_ = isNew ? OpenThroughOwnLinks(hostPath, flags, hostMode)
                             : OpenInAnyCase(path, hostPath, flags, hostMode);
    if (!file.IsOpen()) return ErrorOf(hostPath, FileError::kExists);
    if (!TakeShare(file.descriptor_, share == FileShare::kNone ? LOCK_EX : LOCK_SH)) {
      // Somebody opened the new file before it was held. He finds it empty either way.
      if (isNew) unlink(hostPath.c_str());
      return FileError::kSharingViolation;
    }
    struct stat info;
    if (fstat(file.descriptor_, &info) != 0) return ErrorOf(hostPath);
    // A folder can be opened for reading, so it is refused here; for writing, open itself fails
    // with EISDIR, which gives the same code.
    if (S_ISDIR(info.st_mode)) return FileError::kAccessDenied;
    // Deleted or replaced since the open: what is written here would be lost.
    if (info.st_nlink == 0 && !isNew) continue;
    // Emptied only under the lock. With O_TRUNC in the open, a refused caller would already have
    // wiped the holder's contents.
    if (create == FileCreate::kCreateAlways && info.st_size > 0 && ftruncate(file.descriptor_, 0) != 0) {
      return ErrorOf(hostPath);
    }
    *this = std::move(file);
    return FileError::kNone;
  }
}

FileError File::Close() {
  // Forgotten before it is closed, so a second Close does nothing. After EINTR Linux has released
  // the number already; closing again could hit a file that another thread has just opened.
  const int descriptor = std::exchange(descriptor_, kNoDescriptor);
  if (descriptor < 0 || close(descriptor) == 0 || errno == EINTR) return FileError::kNone;
  return ErrorOf("/");
}

std::optional<size_t> File::Read(void* buffer, size_t size) {
  auto bytes = static_cast<uint8_t*>(buffer);
  size_t done = 0;
  if (!Reach()) return std::nullopt;
  while (done < size) {
    const ssize_t count = read(descriptor_, bytes + done, size - done);
    // The end of the file: the caller gets the bytes gathered so far, perhaps 0.
    if (count == 0) break;
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return std::nullopt;
    done += static_cast<size_t>(count);
    reached_ = position_ += static_cast<uint64_t>(count);
  }
  return done;
}

FileError File::Write(const void* data, size_t size) {
  if (!Reach()) return FileError::kOther;
  const FileError result = WriteAll(descriptor_, data, size);
  const bool isWhole = result == FileError::kNone;
  // A failed write may have stored a part, so lseek asks where the descriptor stands now.
  reached_ = position_ = isWhole ? position_ + size : static_cast<uint64_t>(lseek(descriptor_, 0, SEEK_CUR));
  return result;
}

bool File::Reach() {
  // Reads and writes that follow each other find both positions equal and cost no lseek.
  if (reached_ != position_ && lseek(descriptor_, static_cast<off_t>(position_), SEEK_SET) < 0) return false;
  reached_ = position_;
  return true;
}

FileError File::Seek(uint64_t position) {
  // off_t is signed, and a larger position would turn negative in Reach. A position behind the end
  // is allowed; a write there leaves a gap that reads as zeros.
  if (!IsOpen() || position > std::numeric_limits<off_t>::max()) return FileError::kOther;
  position_ = position;
  return FileError::kNone;
}

uint64_t File::Tell() const { return IsOpen() ? position_ : 0; }

std::optional<uint64_t> File::Size() const {
  struct stat info;
  if (fstat(descriptor_, &info) != 0) return std::nullopt;
  return static_cast<uint64_t>(info.st_size);
}

FileError File::SetSize(uint64_t size) {
  return ResultOf(ftruncate(descriptor_, static_cast<off_t>(size)), "/");
}

FileError File::Flush() { return ResultOf(fsync(descriptor_), "/"); }

FileError CreateNewFile(std::string_view path) {
  constexpr int kFlags = O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC;
  constexpr unsigned kOwnerOnly = 0600;
  std::string hostPath = HostPathAsWritten(path);
  if (hostPath.empty()) return FileError::kPathNotFound;
  // O_EXCL fails for a taken name, be it a file, a folder or a link. The descriptor closes on
  // return, for only the name is wanted.
  OwnedDescriptor file(open(hostPath.c_str(), kFlags, kOwnerOnly));
  if (file < 0 && errno == ENOENT) {
    hostPath = HostPath(path);  // its folder may be spelled otherwise
    file = OwnedDescriptor(open(hostPath.c_str(), kFlags, kOwnerOnly));
  }
  return file >= 0 ? FileError::kNone : ErrorOf(hostPath, FileError::kExists);
}

std::optional<FileInfo> GetFileInfo(std::string_view path) {
  const std::string asWritten = HostPathAsWritten(path);
  if (auto info = InfoOf(asWritten)) return info;
  const std::string hostPath = HostPath(path);
  // A second look is worth its cost only when HostPath has found another spelling.
  return hostPath == asWritten ? std::nullopt : InfoOf(hostPath);
}

bool FileExists(std::string_view path) {
  const std::optional<FileInfo> info = GetFileInfo(path);
  return info && !info->isFolder;
}

bool FolderExists(std::string_view path) {
  const std::optional<FileInfo> info = GetFileInfo(path);
  return info && info->isFolder;
}

bool DoesPathExist(std::string_view path) { return GetFileInfo(path).has_value(); }

std::optional<std::vector<FileInfo>> FindFiles(std::string_view pattern) {
  // "C:\box\*.ADR" splits into "C:\box\" and "*.ADR"; with no separator npos + 1 is 0, and the
  // whole pattern is the name.
  const size_t nameStart = pattern.find_last_of("\\/:") + 1;
  std::string wanted = UpperCase(pattern.substr(nameStart));
  std::string folder = HostPath(pattern.substr(0, nameStart));
  if (folder.empty() && nameStart == 0) folder = "./";
  // Matched literally, "*.*" would leave out names without a dot.
  if (wanted == "*.*") wanted = "*";

  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  if (!entries) return std::nullopt;
  std::vector<FileInfo> found;
  // A plain name needs no walk through the folder. The folder was opened all the same, so a
  // missing folder gives none and a missing name an empty list.
  if (wanted.find_first_of("*?") == wanted.npos) {
    if (auto info = GetFileInfo(pattern); info && !wanted.empty()) found.push_back(*info);
    return found;
  }
  while (const dirent* entry = readdir(entries.get())) {
    const std::string_view name = entry->d_name;
    // No path can spell a name with a backslash.
    if (name == "." || name == ".." || name.find('\\') != name.npos) continue;
    if (!MatchesPattern(UpperCase(Utf8ToWindows(name)), wanted)) continue;
    // An entry deleted since readdir has no info and is left out.
    if (auto info = InfoOf(folder + entry->d_name)) found.push_back(*info);
  }
  std::sort(found.begin(), found.end(), [](const FileInfo& a, const FileInfo& b) {
    // The exact name breaks ties between names that differ in case alone, so the order doesn't
    // depend on the disk.
    return std::pair(UpperCase(a.name), a.name) < std::pair(UpperCase(b.name), b.name);
  });
  return found;
}

FileError DeleteFile(std::string_view path) {
  const FileError result = DeleteUnlessHeld(HostPathAsWritten(path));
  // Only a name that isn't there is looked up in other spellings; a held or protected file is
  // final.
  const bool isThere = result != FileError::kNotFound && result != FileError::kPathNotFound;
  return isThere ? result : DeleteUnlessHeld(HostPath(path));
}

FileError MoveFile(std::string_view from, std::string_view to) {
  const std::string source = HostPath(from);
  const std::string target = HostPath(to);
  if (IsHeldAgainst(source, LOCK_EX)) return FileError::kSharingViolation;
  const FileError result = RenameToFreeName(source, target);
  // errno is still that of the rename, because ErrorOf makes no further call for EXDEV. `result`
  // is tested first, since a success leaves an old errno standing.
  return result != FileError::kNone && errno == EXDEV ? MoveToOtherDisk(source, target) : result;
}

FileError ReplaceFile(std::string_view from, std::string_view to) {
  const std::string source = HostPath(from);
  const std::string target = HostPath(to);
  // LOCK_SH lets shared readers pass: they keep the old file under their descriptors.
  if (IsHeldAgainst(target, LOCK_SH)) return FileError::kSharingViolation;
  return ResultOf(rename(source.c_str(), target.c_str()), source);
}

FileError CreateDirectory(std::string_view path) {
  const std::string hostPath = HostPath(path);
  return ResultOf(mkdir(hostPath.c_str(), 0700), hostPath);
}

FileError SetFileTimes(std::string_view path, int64_t lastAccess, int64_t lastWrite) {
  const std::string hostPath = HostPath(path);
  const timespec times[] = {{lastAccess, 0}, {lastWrite, 0}};
  return ResultOf(utimensat(AT_FDCWD, hostPath.c_str(), times, 0), hostPath);
}

FileError MakeFilePrivate(std::string_view path) {
  const std::string hostPath = HostPath(path);
  return ResultOf(chmod(hostPath.c_str(), 0600), hostPath);
}

std::optional<std::string> ReadWholeFile(std::string_view path) {
  File file;
  if (file.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting) !=
      FileError::kNone) {
    return std::nullopt;
  }
  std::string contents;
  char block[64 * 1024];
  for (;;) {
    const std::optional<size_t> count = file.Read(block, sizeof block);
    if (!count) return std::nullopt;
    contents.append(block, *count);
    // Read gives less than a block only at the end. A file of exactly 65536 bytes takes a second
    // round, which reads 0.
    if (*count < sizeof block) return contents;
  }
}

FileError WriteWholeFile(std::string_view path, std::string_view contents, unsigned hostMode) {
  const std::string target = HostPath(path);
  if (target.empty()) return FileError::kPathNotFound;
  if (IsHeldAgainst(target, LOCK_SH)) return FileError::kSharingViolation;

  const std::string beside = NameBeside(target);
  const OwnedDescriptor file(open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, hostMode));
  if (file < 0) return ErrorOf(beside);
  struct stat old;
  // Done before the contents go in, so they don't stand under another mode first. A missing target
  // leaves `hostMode` in force.
  if (stat(target.c_str(), &old) == 0) fchmod(file, old.st_mode & 0777);

  FileError result = WriteAll(file, contents.data(), contents.size());
  // Flushed before the rename; otherwise a crash could leave the name pointing at a file whose
  // contents never reached the disk.
  if (result == FileError::kNone) result = ResultOf(fsync(file), beside);
  if (result == FileError::kNone) result = ResultOf(rename(beside.c_str(), target.c_str()), target);
  if (result != FileError::kNone) {
    // The target hasn't been touched, so removing the neighbour restores the old state.
    unlink(beside.c_str());
    return result;
  }
  FlushFolderOf(target);
  return FileError::kNone;
}

}  // namespace lark
