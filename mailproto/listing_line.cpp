/*
 * Reads a listing line by line and takes the number off an entry's front, leaving the rest in the
 * caller's view.
 */
#include "mailproto/listing_line.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <limits>

namespace lark {

ListingLine ReadListingLine(std::istream& stream, std::string& line) {
  if (!std::getline(stream, line)) return ListingLine::kCutOff;
  if (line.ends_with('\r')) line.pop_back();
  return line == "." ? ListingLine::kLast : ListingLine::kEntry;
}

std::optional<int32_t> TakeListingNumber(std::string_view& text) {
  // For blanks alone the search gives npos, at which substr would throw; the minimum makes it an
  // empty text.
  std::string_view digits = text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
  // from_chars takes no plus sign.
  if (digits.starts_with('+')) digits.remove_prefix(1);
  int32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error == std::errc::invalid_argument) return std::nullopt;
  // Also after an overflow, `end` lies behind all the digits.
  text = {end, static_cast<size_t>(text.data() + text.size() - end)};
  return error == std::errc::result_out_of_range ? std::numeric_limits<int32_t>::max() : number;
}

}  // namespace lark
