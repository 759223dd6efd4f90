#pragma once

#include <cstdint>
#include <iostream>
#include <string_view>

#include "foundation/file_buffer.h"
#include "foundation/file_spec.h"

namespace lark {

// Bits of an open mode. Without kOpenBinary a file is a text file: LF in the stream is CR LF on the disk.
// kOpenAtEnd moves to the end after the open, but an open for writing alone empties the file before: to add
// to a file, use kOpenWrite | kOpenAppend.
constexpr int kOpenAppend = 1;
constexpr int kOpenAtEnd = 2;
constexpr int kOpenBinary = 4;
constexpr int kOpenRead = 8;
constexpr int kOpenWrite = 16;  // creates or empties; with kOpenRead it needs an existing file and keeps it
constexpr int kOpenTruncate = 32;

enum class RemoveResult { kRemoved = 1, kNotFound = 254, kFailed = 255 };

// A file of the program: the FileSpec that names it and a standard stream on it, with one position for
// reading and writing. Failures show in the stream's state. Other programs may open the file meanwhile,
// unless they want it for themselves; while one has it for itself, the open fails.
class ZnFile : public FileSpec, public std::iostream {
 public:
  ZnFile();
  explicit ZnFile(std::string_view path);
  ~ZnFile() override;
  using FileSpec::operator=;

  // Names the object after the path and opens it, closing what was open. True when the stream is good. A path
  // that can't be used leaves the object without a name.
  virtual bool OpenPath(std::string_view path, int mode);
  // Opens the object's own path, in one attempt whatever the class.
  bool Open(int mode) { return ZnFile::OpenPath(GetFullPath(), mode); }
  bool IsOpen() const { return buffer_.IsOpen(); }

  // False, and the fail state, when anything that was written is not in the file.
  bool Close();

  // Closes the file and deletes it.
  RemoveResult Delete() { return Remove(); }
  virtual RemoveResult Remove() { return CloseAndDelete(); }
  RemoveResult CloseAndDelete();

  // Renames the file on the disk to ".BAK", in the place of an older backup.
  bool RenameToBackup(FileSpec* backup = nullptr);

 private:
  FileBuffer buffer_;
};

enum class ZnSeekFrom { kBeginning = 1, kCurrent = 2, kEnd = 4 };

// Blocks of bytes at the file's position. As with every stream, nothing happens while the state isn't good,
// and file.gcount() tells how much was read.
void ZnFileRead(ZnFile& file, void* buffer, size_t length);
void ZnFileWrite(ZnFile& file, const void* buffer, size_t length);
void ZnFileSeek(ZnFile& file, int64_t offset, ZnSeekFrom from = ZnSeekFrom::kBeginning);
// -1 when the stream has failed.
int64_t ZnFileTell(ZnFile& file);

// Gives `out` a name in `folder` that no file has yet: up to 8 digits from the clock, then the suffix, such
// as ".EML". Both may be the same object. False when no free name was found.
bool MakeUniqueFileSpec(FileSpec& out, const FileSpec& folder, std::string_view suffix = {});

}  // namespace lark
