/*
 * Cuts an address in two at its first '@'.
 */
#include "convert/header/address_parts.h"

#include <algorithm>

namespace lark {

std::string_view LocalPartOf(std::string_view address) { return address.substr(0, address.find('@')); }

std::string_view DomainPartOf(std::string_view address) {
  // Without an '@', as in "ann", min(3, 4) keeps substr in range and the domain is empty.
  return address.substr(std::min(address.size(), LocalPartOf(address).size() + 1));
}

}  // namespace lark
