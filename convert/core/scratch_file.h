#pragma once

#include <string_view>

#include "convert/core/str255.h"
#include "convert/core/vello_file.h"

namespace lark {

// Makes an empty file with a free name in the work folder of the running conversion, readable for its owner
// only, and returns its path. The name is the prefix filled up to eight characters with a number ("Vello" and
// "tmp" give "Vello000.tmp"). mac_error -36 when all numbers are taken. The caller deletes the file.
Str255 MakeUniqueWorkFileName(std::string_view prefix, std::string_view extension);

// A work file that is open for writing and reading, and is deleted together with this object.
class ScratchFile {
 public:
  explicit ScratchFile(std::string_view prefix = "Vello", std::string_view extension = "tmp");
  ~ScratchFile();
  ScratchFile(const ScratchFile&) = delete;
  ScratchFile& operator=(const ScratchFile&) = delete;

  VELLO_File& GetFile() { return file_; }

 private:
  VELLO_File file_;
};

}  // namespace lark
