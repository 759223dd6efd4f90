#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "convert/core/char_ports.h"

namespace lark {

// The small readers that the converters between HTML, text/enriched and RTF share. All of them work on the
// bytes of the message's own charset.

// The one comparison for tags, attributes and control words: `text` begins with the keyword, in letters of
// either case, and ends there or goes on with a blank or an equals sign.
bool MatchKeyword(std::string_view text, std::string_view keyword);

// None for a byte that is no hexadecimal digit.
std::optional<uint8_t> HexDigitValue(uint8_t digit);
// The number that the text begins with: 0 when it begins with no digit, and the largest int when it would
// pass that.
int ParseDecimal(std::string_view text);

// Scanners over the text of a tag. Each takes what it read from the front of `rest`.

inline constexpr std::string_view kWhiteSpace = "\t\n\v\f\r ";

void SkipWhiteSpace(std::string_view& rest);
void SkipWord(std::string_view& rest);
// White space, an equals sign if there is one, and white space again.
void SkipToValue(std::string_view& rest);
// Everything before the first of the stop characters, at most `limit` bytes.
std::string_view TakeUntil(std::string_view& rest, std::string_view stops,
                           size_t limit = std::string_view::npos);
std::string ReadAttributeName(std::string_view& rest);
// Empty when no equals sign comes next. Quotes keep blanks inside the value and aren't part of it.
std::string ReadAttributeValue(std::string_view& rest);

// The target of a link; empty for targets inside the page.
std::string ReadHref(std::string_view attributes);

// Readers of running text. They answer false at the end of the input.

// `character` holds the character read last and gets the next one. Line feeds are dropped. Unless the text is
// preformatted, tabs are blanks, and of several blanks only the first comes through.
bool ReadHtmlChar(ByteIStream& input, uint8_t& character, bool preformatted);

// The line ends of text/enriched: a single one is a blank, of several in a row all but the first come through
// as CR. `previous` is the memory for that, 0 at the start.
bool ReadEnrichedChar(ByteIStream& input, uint8_t& character, uint8_t& previous);

// The rest of a text/enriched tag whose first character was read already. None when it isn't closed within 61
// characters.
std::optional<std::string> ReadTagText(ByteIStream& input, uint8_t first);
// True when "<param>" comes next. What was read stays consumed either way.
bool ReadParamOpen(ByteIStream& input);
// The text up to "</param>", without white space before it. None when another tag comes first or the text
// passes 80 characters.
std::optional<std::string> ReadParamValue(ByteIStream& input);

}  // namespace lark
