#pragma once

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>

namespace lark {

// The files that hold a server's listings as they came: one line for each message and a last line ".".
enum class ListingLine { kEntry, kLast, kCutOff };

// The next line without its end, which may be CR LF or LF. kCutOff when the file ends before its last line,
// or can't be read.
ListingLine ReadListingLine(std::istream& stream, std::string& line);

// Takes a decimal number from the start of the text; blanks and a sign may stand in front. None, and the text
// stays, when there is no number. Larger ones than fit give the largest.
std::optional<int32_t> TakeListingNumber(std::string_view& text);

}  // namespace lark
