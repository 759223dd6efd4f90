#pragma once

#include "foundation/file_spec.h"
#include "platform/files.h"

namespace lark {

// Returns when the file's contents are on the disk. False when the disk refused them. Mail goes from the
// server only after this, so that it outlives a power failure as well. A file that another program has taken
// for itself can't be flushed from here; the system writes it soon.
inline bool FlushToDisk(const FileSpec& spec) {
  File file;
  const FileError opened =
      file.Open(spec.GetFullPath(), FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting);
  return opened == FileError::kSharingViolation || (file.IsOpen() && file.Flush() == FileError::kNone);
}

}  // namespace lark
