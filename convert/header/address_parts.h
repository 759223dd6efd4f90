#pragma once

#include <string_view>
#include <vector>

#include "convert/coders/charset_text.h"
#include "convert/core/outbound_options.h"
#include "convert/core/str255.h"

namespace lark {

// One address as a header holds it.
struct AddressParts {
  CharsetString displayName;
  Str255 localPart;
  Str255 domain;
  OutboundOptions options;  // only carried along
};

using HeaderAddress = AddressParts;
using HeaderAddressList = std::vector<AddressParts>;

// The text before the first '@', or all of it; and the text behind that '@'.
std::string_view LocalPartOf(std::string_view address);
std::string_view DomainPartOf(std::string_view address);

}  // namespace lark
