#pragma once

#include <string_view>

#include "foundation/zn_file.h"

namespace lark {

// The file of refused recipients beside a message of the outbox: a line for each, its address, a tab and the
// server's reply. While it exists, the message isn't sent again.
class LkBadAddressFile {
 public:
  // With an extension, the file that has it and otherwise this path.
  explicit LkBadAddressFile(std::string_view path, std::string_view extension = {});

  bool Exists() const;

  // Makes the file when there is none. A line end inside the texts becomes a blank, so a server can't add
  // lines of its own.
  static bool AppendEntry(ZnFile& file, std::string_view address, std::string_view reply);

 private:
  FileSpec file_;
};

}  // namespace lark
