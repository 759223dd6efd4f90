#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/directory_spec.h"
#include "platform/files.h"

namespace lark {

// A file by its folder and name. Every failure is thrown: assert_error for a broken rule, such as reading a
// closed file or past the end, win_error for what the system refuses.
class DiskFile {
 public:
  // 1 to 254 characters; win_error 111 for a longer name.
  DiskFile(const DirectorySpec& folder, std::string_view name);

  // Opens the existing file. Mode 1 reads, 2 and 3 read and write, and others can't open the file meanwhile;
  // from 4 on they can. Mode 0 only holds the file.
  void Open(int mode);
  void Close();

  uint32_t GetLength() const;
  // Needs a mode that writes. The position moves back to the new end when it lay behind it.
  void SetLength(uint32_t length);

  void Read(int32_t count, void* buffer);
  void Write(int32_t count, const void* buffer);
  // Mode 2 counts from the end, 3 from the current position, any other from the start.
  void Seek(int mode, int32_t offset);

  bool Exists() const;
  // Makes a new, empty file and leaves it closed.
  void Create();

 private:
  std::string Path() const { return folder_.Path() + name_; }
  void RequireOpen() const;

  DirectorySpec folder_;
  std::string name_;
  int mode_ = 0;
  File file_;
};

}  // namespace lark
