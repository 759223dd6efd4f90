#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "convert/core/char_ports.h"
#include "convert/core/scratch_file.h"

namespace lark {

// "\'e9"
std::string RtfHexEscape(uint8_t byte);

// The text of an RTF document while it grows. It has to wait, because the tables that come before it are
// complete only when it ends. A long text waits in a work file.
class RtfBody {
 public:
  // Text, with the escapes that it needs.
  void PutChar(uint8_t byte);
  void PutString(std::string_view text);

  // Control words as they stand, with the blank that ends the last one.
  void PutControl(std::string_view words);
  // A control word with its number: "\fs" and 24 give "\fs24 ".
  void PutControl(std::string_view word, int number);

  void CopyTo(ByteOStream& output);

 private:
  void WriteIfFull();

  std::optional<ScratchFile> file_;
  std::string buffer_;
};

}  // namespace lark
