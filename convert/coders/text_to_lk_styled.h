#pragma once

#include <cstdint>

#include "convert/core/char_ports.h"

namespace lark {

enum class TextFormat : uint8_t { kHtml = 0, kEnriched = 1, kPlain = 2 };

// Makes one document of the desktop client's styled text from the text parts of a message: Convert is called
// for each part in order, then WriteDocument once.
class TextToLkStyled {
 public:
  virtual ~TextToLkStyled() = default;

  // False when something in the input wasn't understood: the document then holds its text, but the caller
  // should keep the part itself as well.
  virtual bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) = 0;
  virtual void WriteDocument() = 0;
};

}  // namespace lark
