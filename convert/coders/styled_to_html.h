#pragma once

#include <cstdint>

#include "convert/core/char_ports.h"

namespace lark {

// Writes styled text, an RTF document, as an HTML document. Bytes of text become entities as their charset
// allows. False when the input is no RTF: then only the head was written.
bool WriteStyledTextAsHtml(ByteIStream& input, ByteOStream& output, uint8_t charsetCode);

}  // namespace lark
