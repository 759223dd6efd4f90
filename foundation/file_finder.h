#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"

namespace lark {

constexpr uint32_t kAttributeReadOnly = 0x01;
constexpr uint32_t kAttributeHidden = 0x02;
constexpr uint32_t kAttributeDirectory = 0x10;
constexpr uint32_t kAttributeArchive = 0x20;  // a plain file

struct FileEntry {
  uint32_t size = 0;  // the low 32 bits
  uint32_t attributes = 0;
  uint16_t time = 0;  // DOS time and date of the last write, in local time
  uint16_t date = 0;
  std::string name;
};

// Finds the files and folders that match a path whose last component may hold "*" and "?". They are those
// that were there at FindFirst.
class FileFinder {
 public:
  bool FindFirst(std::string_view pattern, FileEntry& entry);
  bool FindNext(FileEntry& entry);
  void Close();

 private:
  std::vector<FileInfo> found_;
  size_t next_ = 0;
};

}  // namespace lark
