#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files.h"

namespace lark {

// Codes of special folders: four characters each.
constexpr uint32_t kProgramFolder = 0x50524F47;    // 'PROG': the program's current folder
constexpr uint32_t kRootFolder = 0x524F4F54;       // 'ROOT'
constexpr uint32_t kSystemFolder = 0x6D616373;     // 'macs'
constexpr uint32_t kTemporaryFolder = 0x74656D70;  // 'temp'

// A folder by its path, which ends in a backslash. The root specification stands above the drives: its path
// is empty, and its children are drives or full paths ("C:\home\ann").
class DirectorySpec {
 public:
  DirectorySpec() = default;

  // Any code but the four throws win_error -1.
  static DirectorySpec DirectorySpecSpecial(uint32_t code);

  // A folder below `parent`, made when `create` is set. An empty name or "\" gives the parent itself. Throws
  // assert_error for a name below the root that starts with no letter, win_error -1 when it can't be made.
  static DirectorySpec DirectorySpecChild(const DirectorySpec& parent, std::string_view name,
                                          bool create = false);

  // Throw win_error when the folder can't be read.
  int CountSubdirectories() const;
  // Counts from 1; past the last it throws win_error too.
  DirectorySpec GetSubdirectory(int n) const;

  const std::string& Path() const { return path_; }
  bool IsRoot() const { return isRoot_; }

 private:
  std::string path_;
  bool isRoot_ = true;
};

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
