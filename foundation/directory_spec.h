#pragma once

#include <cstdint>
#include <string>
#include <string_view>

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

}  // namespace lark
