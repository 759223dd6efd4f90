#pragma once

#include <string_view>
#include <vector>

#include "foundation/zn_file.h"
#include "mailproto/lk_pop_unique_msg_id.h"

namespace lark {

// A file with the server's list of identifiers, as the server sent it.
class LkPopMsgIDStore {
 public:
  explicit LkPopMsgIDStore(std::string_view path) : file_(path) {}

  // Reads the file anew. True only for a whole listing: one that ends with the server's last line. A file
  // that is missing or cut off says nothing about what the server still has.
  bool Load();

  const std::vector<LkPopUniqueMsgID>& Entries() const { return entries_; }

  // The file that the next Load reads. Its name may change.
  ZnFile& File() { return file_; }

 private:
  ZnFile file_;
  std::vector<LkPopUniqueMsgID> entries_;  // in the file's order
};

}  // namespace lark
