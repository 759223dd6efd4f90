#include "mailproto/listing_line.h"

#include <charconv>
#include <istream>
#include <limits>

namespace lark {

ListingLine ReadListingLine(std::istream& stream, std::string& line) {
  if (!std::getline(stream, line)) return ListingLine::kCutOff;
  if (line.ends_with('\r')) line.pop_back();
  return line == "." ? ListingLine::kLast : ListingLine::kEntry;
}

std::optional<int32_t> ParseListingNumber(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  int32_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error == std::errc::invalid_argument || end != text.data() + text.size()) return std::nullopt;
  return error == std::errc::result_out_of_range ? std::numeric_limits<int32_t>::max() : number;
}

}  // namespace lark
