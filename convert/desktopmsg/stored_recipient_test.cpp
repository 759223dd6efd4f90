/*
 * Checks that the last recipient comes back whole from stored records, and that damaged or cut
 * ones give no more than their fields hold.
 */
#include "convert/desktopmsg/stored_recipient.h"

#include <gtest/gtest.h>

#include "convert/desktopmsg/message_test_support.h"

namespace lark {
namespace {

TEST(ExtractStoredRecipient, GivesTheLastOne) {
  std::string records;
  EXPECT_EQ(ExtractStoredRecipient(records).name, "");
  // 31 characters still fit the address field of one record; 32 need a continuation.
  for (size_t length : {10, 31, 32, 142, 143, 255}) {
    SCOPED_TRACE(length);
    const std::string address(length, 'a');
    AddressList{MakeAddress("Bob", "bob@x.org"), MakeAddress("Ann Lee", address)}.StoreAll(records, 2);
    EXPECT_EQ(ExtractStoredRecipient(records).name, "Lee|Ann");
    EXPECT_EQ(ExtractStoredRecipient(records).address, address);
  }
}

TEST(ExtractStoredRecipient, KeepsInsideTheRecords) {
  const std::string damaged(AddressList::kRecordSize, '\xFF');
  // The length byte says 255, but only 31 characters follow it in the field.
  EXPECT_EQ(ExtractStoredRecipient(damaged).name.Length(), 31u);
  EXPECT_EQ(ExtractStoredRecipient(damaged).address.Length(), 31u);
  // One byte short of a record, so nothing is read.
  EXPECT_EQ(ExtractStoredRecipient(damaged.substr(1)).name.Length(), 0u);
}

}  // namespace
}  // namespace lark
