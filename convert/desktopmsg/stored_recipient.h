#pragma once

#include <string_view>

#include "convert/core/str255.h"

namespace lark {

struct StoredRecipient {
  Str255 name;  // as it is stored: "Lee|Ann"
  Str255 address;
};

// The last recipient in a run of stored address records. An empty run has one without name and address;
// vello_failure {1, 'StrE'} when the address passes 255 characters.
StoredRecipient ExtractStoredRecipient(std::string_view records);

}  // namespace lark
