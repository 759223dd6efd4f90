#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Codes that failed file operations leave; the numbers are those that callers compare and show.
enum class FileError : uint32_t {
  kNone = 0,
  kNotFound = 2,
  kPathNotFound = 3,
  kAccessDenied = 5,
  kNoMoreFiles = 18,
  kSharingViolation = 32,
  kExists = 80,
  kDiskFull = 112,
  kAlreadyExists = 183,
  kOther = 31,
};

enum class FileAccess { kRead, kWrite, kReadWrite };

// What other opens of the same file may do meanwhile. It holds between all programs of the system, and ends
// with the process that holds the file.
enum class FileShare { kNone, kReadWrite };

enum class FileCreate {
  kOpenExisting,
  kCreateNew,     // fails when the name exists, in one step
  kOpenAlways,    // opens, or creates an empty file
  kCreateAlways,  // empties an existing file, but only after its share mode allowed the open
};

// An open file. Reads and writes are complete or fail; interrupted calls go on. Closing happens in the
// destructor too, but only Close tells of a failure. Nothing here goes through a link that another user laid.
class File {
 public:
  File() = default;
  ~File();
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;

  FileError Open(std::string_view path, FileAccess access, FileShare share, FileCreate create,
                 unsigned hostMode = 0600);
  bool IsOpen() const { return descriptor_ >= 0; }
  FileError Close();

  // Bytes read: fewer than asked only at the end of the file; none on a failure.
  std::optional<size_t> Read(void* buffer, size_t size);
  FileError Write(const void* data, size_t size);

  // 64-bit positions from the start. They cost nothing: the disk hears of them with the next read or write.
  FileError Seek(uint64_t position);
  uint64_t Tell() const;
  std::optional<uint64_t> Size() const;
  FileError SetSize(uint64_t size);

  // Returns when the contents are on the disk.
  FileError Flush();

 private:
  // Makes `position_` the place where the next read or write begins.
  bool Reach();

  int descriptor_ = -1;
  uint64_t position_ = 0;
  uint64_t reached_ = 0;  // where it would begin now
};

// Makes an empty file for a name that was just made up, in one step: kExists when it is taken already. A file
// whose name differs in case alone is another file here.
FileError CreateNewFile(std::string_view path);

struct FileInfo {
  std::string name;
  bool isFolder = false;
  bool isReadOnly = false;
  bool isHidden = false;
  uint64_t size = 0;
  int64_t created = 0;     // Unix seconds; the last write where the disk doesn't know
  int64_t lastWrite = 0;   // Unix seconds
  int64_t lastAccess = 0;  // Unix seconds
  // Within the second of the last write.
  uint32_t lastWriteNanosecond = 0;
};

std::optional<FileInfo> GetFileInfo(std::string_view path);
bool FileExists(std::string_view path);     // a file, not a folder
bool FolderExists(std::string_view path);   // a folder
bool DoesPathExist(std::string_view path);  // either

// All entries whose names match the last component of `pattern` ("*", "*.ADR", "?.txt", a plain name) without
// regard to case, in the order of their names; "*.*" is "*". "." and ".." are left out. None when the folder
// can't be read.
std::optional<std::vector<FileInfo>> FindFiles(std::string_view pattern);

// A file that anybody has open is neither deleted nor moved: kSharingViolation.
FileError DeleteFile(std::string_view path);
// Fails with kAlreadyExists when the target is there. A folder moves only within its disk.
FileError MoveFile(std::string_view from, std::string_view to);
// Puts `from` in the place of `to` in one step; `to` may be missing. Who has the old file open keeps the old
// contents; a file that is held unshared is not replaced.
FileError ReplaceFile(std::string_view from, std::string_view to);
// One level; kAlreadyExists when it is there.
FileError CreateDirectory(std::string_view path);
FileError SetFileTimes(std::string_view path, int64_t lastAccess, int64_t lastWrite);
// Only the owner may read and write it from now on.
FileError MakeFilePrivate(std::string_view path);

// Reads a whole file; none when it can't be opened or read.
std::optional<std::string> ReadWholeFile(std::string_view path);
// Writes a new file beside the old one, flushes it and renames it over the old one: readers meet the old
// contents or the new, never half of each. An existing file keeps its mode.
FileError WriteWholeFile(std::string_view path, std::string_view contents, unsigned hostMode = 0600);

}  // namespace lark
