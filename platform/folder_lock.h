#pragma once

#include <string_view>

namespace lark {

// Holds a folder while one program reads, changes and writes a file in there, so that no change of another
// gets lost. Others wait.
class FolderLock {
 public:
  explicit FolderLock(std::string_view folder);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;
  FolderLock& operator=(const FolderLock&) = delete;

  // False when the folder isn't there or can't be written to.
  bool IsHeld() const { return descriptor_ >= 0; }

 private:
  int descriptor_;
};

}  // namespace lark
