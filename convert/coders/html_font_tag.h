#pragma once

#include <cstdint>
#include <string_view>

#include "convert/coders/rtf_document.h"

namespace lark {

// Applies the COLOR, SIZE and FACE of an HTML FONT tag to the present format. Faces and colours enter the
// tables; values that mean nothing change nothing.
void ParseFontTag(std::string_view attributes, uint8_t charsetCode, RtfTables& tables, FontSpec& font);

}  // namespace lark
