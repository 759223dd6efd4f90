#pragma once

#include <streambuf>
#include <string>
#include <string_view>
#include <vector>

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

 protected:
  int_type underflow() override;
  int_type overflow(int_type c) override;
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

}  // namespace lark
