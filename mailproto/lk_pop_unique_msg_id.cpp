#include "mailproto/lk_pop_unique_msg_id.h"

#include "mailproto/listing_line.h"

namespace lark {

bool LkPopUniqueMsgID::ParseLine(std::string_view line) {
  const size_t blank = line.find(' ');
  if (blank == line.npos) return false;
  std::string_view beginning = line.substr(0, blank);
  const std::optional<int32_t> parsed = TakeListingNumber(beginning);
  if (!parsed) return false;
  number = *parsed;
  id = line.substr(blank + 1);
  return true;
}

}  // namespace lark
