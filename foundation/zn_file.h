#pragma once

#include <cstdint>
#include <streambuf>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/file_spec.h"
#include "foundation/lk_timer.h"
#include "platform/files.h"

namespace lark {

// The buffer between a stream and a file that others may read and write meanwhile. Reading and writing share
// one position. A text file has CR LF on the disk where the stream has LF; positions are those on the disk.
class FileBuffer : public std::streambuf {
 public:
  FileBuffer() = default;

  // `isAppending` puts every write at the end, wherever it is by then.
  bool Open(std::string_view path, FileAccess access, FileCreate create, bool isText, bool isAppending);
  bool IsOpen() const { return file_.IsOpen(); }
  // False when any bytes since the open could not be written.
  bool Close();
  bool FlushToDisk() { return file_.Flush() == FileError::kNone; }

 protected:
  int_type underflow() override;
  int_type overflow(int_type c) override;
  std::streamsize xsputn(const char* bytes, std::streamsize size) override;
  int sync() override;
  pos_type seekoff(off_type offset, std::ios_base::seekdir from, std::ios_base::openmode which) override;
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

 private:
  bool WritePending();
  bool WriteToDisk(std::string_view bytes);
  void ForgetRead();
  uint64_t ReadPosition() const;

  File file_;
  bool isText_ = false;
  bool isAppending_ = false;
  bool hasLostBytes_ = false;
  std::string raw_;            // what was last read from the disk
  uint64_t rawStart_ = 0;      // and where
  std::string text_;           // the same as the stream sees it
  std::vector<char> pending_;  // room for what is not yet written
};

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

  // Returns when the contents of the open file are on the disk, whoever wrote them. False when the disk
  // refused them.
  bool FlushContents() { return flush().good() && buffer_.FlushToDisk(); }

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
// The same, and makes the file, empty: nobody else gets the name, and whoever opens it needn't look for it.
bool MakeUniqueFile(FileSpec& out, const FileSpec& folder, std::string_view suffix);

// A file that other programs may hold for a moment. OpenPath tries again every half second, about 30 seconds
// long, and serves the program's messages meanwhile: any command may run inside it. Open makes one attempt,
// as with every ZnFile. A file that doesn't exist is not waited for.
class ZnFileRetryOpen : public ZnFile {
 public:
  using ZnFile::ZnFile;
  ~ZnFileRetryOpen() override;

  // Without the process's LkTimer there is one attempt. A pending quit ends the wait.
  bool OpenPath(std::string_view path, int mode) override;

 private:
  void RemoveTimerItem();

  LkTimerItem* timerItem_ = nullptr;
};

}  // namespace lark
