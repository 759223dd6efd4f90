#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/zn_string.h"

namespace lark {

// One line of a server's list of identifiers: "17 xyz" is message 17 with the identifier "xyz". Letter case
// makes a difference.
class LkPopUniqueMsgID {
 public:
  bool IsEqual(const LkPopUniqueMsgID& other) const { return id.Equals(other.id); }
  // The order of sorted lists.
  bool IsLess(const LkPopUniqueMsgID& other) const { return id.LessThan(other.id); }

  // The identifier is all that follows the first blank. False, and the entry stays as it was, for a line that
  // is no such entry.
  bool ParseLine(std::string_view line);

  ZNString id;
  int32_t number = 0;
};

}  // namespace lark
