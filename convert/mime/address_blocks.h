#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "convert/core/vello_file.h"
#include "convert/mime/address_list.h"

namespace lark {

// Blanks the links and classes of stored address records. They mean something only while a message is in the
// desktop client's memory.
void ClearStoredAddressLinks(std::string& records);

// The records without the blind copies among them, which nobody else may see.
std::string WithoutBlindCopies(std::string_view records);

// Writes the records of one list, with their length in front, at the file's present position.
void WriteAddressListBlock(VELLO_File& file, const AddressList& list, uint8_t recipientType);

}  // namespace lark
