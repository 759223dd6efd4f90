#pragma once

#include <string_view>

#include "platform/owned_descriptor.h"

namespace lark {

// Holds a folder while one program reads, changes and writes a file in there, so that no change of another
// gets lost. Others wait.
class FolderLock {
 public:
  explicit FolderLock(std::string_view folder);

  // False when the folder isn't there or can't be written to.
  bool IsHeld() const { return file_ >= 0; }

 private:
  OwnedDescriptor file_;
};

}  // namespace lark
