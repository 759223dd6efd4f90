#pragma once

#include <optional>
#include <string_view>

#include "foundation/zn_file.h"

namespace lark {

// The protocol log "LKPOP.LOG" in the Windows directory. Users who want a log create an empty file of that
// name; the program fills it from its next start on. Each run starts the log anew.
class ZnLogFile : public ZnFile {
 public:
  ZnLogFile();

  // Whether the file was there at the first call.
  bool IsEnabled();

  // One line: date, time, prefix and text, whose line ends become "<CR><LF>". Callers ask IsEnabled before.
  // False when the file could not be opened; the entry is lost then.
  bool WriteEntry(std::string_view prefix, std::string_view text);

 private:
  std::optional<bool> isEnabled_;
  bool hasWritten_ = false;
};

}  // namespace lark
