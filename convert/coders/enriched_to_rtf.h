#pragma once

#include <cstdint>

#include "convert/coders/rtf_document.h"
#include "convert/core/char_ports.h"

namespace lark {

// Appends a text/enriched part to the document. False when it held a tag that isn't converted; text in such
// tags still comes through.
bool ConvertEnriched(ByteIStream& input, uint8_t charsetCode, RtfDocument& document);

}  // namespace lark
