#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "convert/coders/charset_text.h"

namespace lark {

// Header texts carry other charsets in encoded words, =?charset?encoding?text?=. Here they become runs of
// their charset, or of Latin-1 where the engine reads them as that; all other text becomes us-ascii runs,
// whatever bytes it holds, unless it is plain UTF-8.
//
// The blanks between two encoded words belong to neither and go. Text that outgrows its buffer is cut.

CharsetString DecodeEncodedWords(std::string_view text);

// Nearly all charsets have the letters of ASCII in common: text in one that no table reads becomes us-ascii,
// and "?" stands for its other letters.
void ReadForeignText(std::string& text, uint8_t& charsetCode);

// The text of a comment with its parentheses: folds and blanks become one blank, quoted characters
// themselves. Its encoded words are left for DecodeEncodedWords, which reads the whole header text at once.
std::string DecodeCommentText(std::string_view comment);

}  // namespace lark
