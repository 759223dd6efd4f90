/*
 * Carries the type marks of stored addresses over to another list of the same message. The stored
 * list is read from a section first, then either matched address by address or used for the first
 * address alone.
 */
#include "convert/desktopmsg/carried_address_types.h"

#include "convert/coders/charset_registry.h"
#include "convert/desktopmsg/message_sections.h"

namespace lark {
namespace {

void SetTypes(AddressEntry& entry, uint8_t type1, uint8_t type2, uint8_t type3) {
  entry.type1 = type1;
  entry.type2 = type2;
  entry.type3 = type3;
}

void CopyTypes(const AddressEntry& from, AddressEntry& to) {
  SetTypes(to, from.type1, from.type2, from.type3);
}

}  // namespace

std::optional<AddressList> ReadSourceAddresses(ByteStream& source) {
  const std::string block = ReadSection(source);
  if (block.empty()) return std::nullopt;
  AddressList list;
  list.LoadStored(block, kCharsetLatin1);
  return list;
}

void MergeAddressTypes(const AddressList& source, AddressList& target) {
  for (AddressEntry& entry : target) {
    // IndexOf counts from 1 and answers 0 for an address it doesn't find; such an entry keeps the
    // types it has.
    if (const size_t position = source.IndexOf(entry)) CopyTypes(source[position - 1], entry);
  }
}

void SetFirstAddressTypes(const AddressList& source, AddressList& target) {
  if (target.empty()) return;
  if (source.empty()) {
    SetTypes(target.front(), 1, 1, 6);
  } else {
    CopyTypes(source.front(), target.front());
  }
}

}  // namespace lark
