/*
 * Finds the last recipient in a run of fixed-size address records by walking it from the front: a
 * record that starts an address replaces what was held, and continuation records lengthen it.
 */
#include "convert/desktopmsg/stored_recipient.h"

#include <algorithm>

#include "convert/mime/address_list.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

constexpr size_t kNameField = 32;
constexpr size_t kAddressAt = 46;
constexpr size_t kAddressField = 32;
constexpr size_t kContinuationAt = 2;

std::string_view TextAt(std::string_view record, size_t offset, size_t fieldSize) {
  // The first byte is the length, so a field of 32 holds at most 31 characters.
  const std::string_view text = BigEndianReader(record.substr(offset)).PascalText(fieldSize);
  return text.substr(0, text.find('\0'));
}

}  // namespace

StoredRecipient ExtractStoredRecipient(std::string_view records) {
  constexpr size_t kSize = AddressList::kRecordSize;
  StoredRecipient recipient;
  // An incomplete record at the end is left out.
  for (size_t at = 0; at + kSize <= records.size(); at += kSize) {
    const std::string_view record = records.substr(at, kSize);
    // The first record has nothing to continue, so it is read as a start whatever it begins with.
    if (at > 0 && record.starts_with(AddressList::kContinuationMark)) {
      recipient.address.Append(TextAt(record, kContinuationAt, kSize - kContinuationAt));
      continue;
    }
    recipient.name.AssignBytes(TextAt(record, 0, kNameField));
    recipient.address.AssignBytes(TextAt(record, kAddressAt, kAddressField));
  }
  return recipient;
}

}  // namespace lark
