#pragma once

#include <cstdint>
#include <string>

#include "prefs/tagged_value.h"

namespace lark {

// One address of a message or an address list, as a tagged record keeps it.
struct TaggedAddress {
  int32_t itemId = -1;  // -1 when it has none
  uint8_t addressType = 0;
  std::string phrase;
  std::string address;
  int32_t encoding = -6;
  bool watt = true;
  bool wnot = true;

  // Takes every field from the record. Missing ones become 0 or empty, a missing item id -1.
  void ReadFrom(const TaggedValue& record);
};

inline void GetTaggedAddress(TaggedAddress& address, const TaggedValue& record) { address.ReadFrom(record); }

}  // namespace lark
