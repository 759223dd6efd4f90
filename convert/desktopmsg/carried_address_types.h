#pragma once

#include <optional>

#include "convert/core/byte_stream.h"
#include "convert/mime/address_list.h"

namespace lark {

// A message that came in the desktop format keeps what its sender's client marked its addresses with, while
// the addresses themselves are taken from the received header.

// Reads a section of addresses; none when it is empty.
std::optional<AddressList> ReadSourceAddresses(ByteStream& source);

// Gives each address the marks of the same address in `source`.
void MergeAddressTypes(const AddressList& source, AddressList& target);
// Gives the first address the marks of the first one in `source`, or those of a desktop user when that is
// empty.
void SetFirstAddressTypes(const AddressList& source, AddressList& target);

}  // namespace lark
