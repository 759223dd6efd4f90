#pragma once

#include <cstdint>

#include "convert/coders/rtf_document.h"
#include "convert/core/char_ports.h"

namespace lark {

// Appends an HTML part to the document. False when it held a tag or a character reference that isn't
// converted; its text still comes through.
bool ConvertHtml(ByteIStream& input, uint8_t charsetCode, bool isFirstPart, RtfDocument& document);

}  // namespace lark
