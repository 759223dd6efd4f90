/*
 * Filters, clears and writes address records in their stored form, where one address may run on
 * through continuation records. WriteAddressListBlock lets the list store itself, clears the links
 * and puts the length in front.
 */
#include "convert/mime/address_blocks.h"

namespace lark {

void ClearStoredAddressLinks(std::string& records) {
  constexpr size_t kLinksAt = 78;
  constexpr size_t kLinksSize = 4;
  for (size_t record = 0; record + AddressList::kRecordSize <= records.size();
       record += AddressList::kRecordSize) {
    if (std::string_view(records).substr(record).starts_with(AddressList::kContinuationMark)) continue;
    records.replace(record + kLinksAt, kLinksSize, kLinksSize, '\0');
  }
}

std::string WithoutBlindCopies(std::string_view records) {
  constexpr size_t kRecipientTypeAt = 36;
  constexpr char kBlindCopy = 7;
  std::string kept;
  bool isBlind = false;
  for (; records.size() >= AddressList::kRecordSize; records.remove_prefix(AddressList::kRecordSize)) {
    // A continuation record has no type of its own and shares the fate of the address that it
    // carries on.
    if (!records.starts_with(AddressList::kContinuationMark))
      isBlind = records[kRecipientTypeAt] == kBlindCopy;
    if (!isBlind) kept += records.substr(0, AddressList::kRecordSize);
  }
  return kept;
}

void WriteAddressListBlock(VELLO_File& file, const AddressList& list, uint8_t recipientType) {
  std::string records;
  list.StoreAll(records, recipientType);
  ClearStoredAddressLinks(records);
  // Two bytes, the high one first: 300 bytes of records are announced as 01 2C.
  const char length[] = {static_cast<char>(records.size() >> 8), static_cast<char>(records.size())};
  file.Write({length, sizeof length});
  file.Write(records);
}

}  // namespace lark
