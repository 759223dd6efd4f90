/*
 * Checks how address lists are written to blocks of 114-byte records and read back, mostly by
 * round trips: Entry builds an entry, Stored turns a list into a block, and Loaded reads a block
 * into a fresh list. Where the layout itself matters, the tests look at single bytes of a record
 * or overwrite them. Damaged input consists of records filled with 0xFF, whose length bytes claim
 * more than their fields can hold.
 */
#include "convert/mime/address_list.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"

namespace lark {
namespace {

AddressEntry Entry(std::string_view name, std::string_view addressText) {
  AddressEntry entry;
  entry.displayName.FromMacString(Str255(name), kCharsetUsAscii);
  entry.addressText.AssignBytes(addressText);
  return entry;
}

std::string Stored(const AddressList& list, uint8_t recipientType = 5) {
  std::string block;
  list.StoreAll(block, recipientType);
  return block;
}

AddressList Loaded(std::string_view block, uint8_t recipientType = 0) {
  AddressList list;
  list.LoadStored(block, kCharsetLatin1, recipientType);
  return list;
}

TEST(AddressList, TurnsNamesAroundForStorage) {
  struct Case {
    const char* display;
    const char* stored;
  };
  // The first space outside quotes parts the first name from the rest. A space at the end or the
  // start leaves one side of the bar empty, and a name that is quoted as a whole loses its quotes
  // and isn't turned.
  const Case cases[] = {
      {"Ann Lee Moss", "Lee Moss|Ann"},
      {"Ann", "Ann"},
      {"\"Lee, Ann\"", "Lee, Ann"},
      {"\"Lee Ann\" Jr", "Jr|\"Lee Ann\""},
      {"Ann ", "|Ann"},
      {" Ann", "Ann|"},
      {"\"", ""},
      {"\"Ann", "Ann"},
      {"", ""},
  };
  for (const Case& c : cases) EXPECT_EQ(DisplayNameToStored(c.display), c.stored) << c.display;
  EXPECT_EQ(StoredNameToDisplay("Lee|Ann", " ", kCharsetLatin1), "Ann Lee");
  EXPECT_EQ(StoredNameToDisplay("Lee|", " ", kCharsetLatin1), "Lee");
  EXPECT_EQ(StoredNameToDisplay("|Ann", " ", kCharsetLatin1), "Ann");
  EXPECT_EQ(StoredNameToDisplay("Dupr\x8E|Ann", " ", kCharsetLatin1), "Ann Dupr\x8E");
  // 0x83 begins a two-byte character and the bar is its second half, so the name is split at the
  // second bar. In the next case 0x92 is already a second half, so the bar behind it is a real
  // one.
  EXPECT_EQ(StoredNameToDisplay("\x83|x|Ann", " ", kCharsetIso2022Jp), "Ann \x83|x");
  EXPECT_EQ(StoredNameToDisplay("\x8C\x92|x", " ", kCharsetIso2022Jp), "x \x8C\x92");
}

TEST(AddressList, KeepsTheOrderOfNamesThatDontFit) {
  // The first name is longer than the 31 characters of its field and is cut without being turned.
  // In the second the bar becomes a slash, as it would otherwise be read as the separator.
  const AddressList back = Loaded(
      Stored({Entry("Notifications about your order at Example", "a@b"), Entry("Anna | Firma", "a@b")}));
  EXPECT_EQ(back.at(0).GetNameAsMacString(), "Notifications about your order");
  EXPECT_EQ(back.at(1).GetNameAsMacString(), "Anna / Firma");
}

TEST(AddressList, SplitsNoJapaneseLetterOfANameThatDoesntFit) {
  std::string name = "ab \x8C\x92 ";
  for (int i = 0; i < 15; ++i) name += "\x8C\x92";
  // "|ab" takes 3 of the 31 bytes and leaves 28. One letter, the space and twelve more letters
  // fill 27; the 28th byte would be half a letter, so it stays unused.
  EXPECT_EQ(StoredName(Entry(name, "a@b")), name.substr(3, 27) + "|ab");
}

TEST(AddressList, StoresARecordAsTheClientReadsIt) {
  AddressEntry entry = Entry("Ann Lee", "abcdefghijklmnopqrst@mail.example.org.uk");
  entry.classByte = 3;
  std::string block = Stored({entry});
  ASSERT_EQ(block.size(), 2 * AddressList::kRecordSize);
  EXPECT_EQ(block.substr(0, 8), "\x07Lee|Ann");
  EXPECT_EQ(block.substr(32, 5), "\xFF\x03\x02\x04\x05");
  // The address has 40 characters. The first record holds 31 of them behind the length 0x1F, the
  // second record the other 9 behind the continuation mark and a length of their own.
  EXPECT_EQ(block.substr(46, 34),
            "\x1F"
            "abcdefghijklmnopqrst@mail.examp"
            "\x60" +
                std::string(1, '\0'));
  EXPECT_EQ(block.substr(114, 12), "\x01+\x09le.org.uk");
}

TEST(AddressList, GivesBackWhatItStored) {
  AddressList list;
  // The lengths lie around the record limits: 31 characters fit in the first record and 111 in
  // each one that carries on, so 32, 143 and 254 each need one record more. 255 is the most that a
  // Str255 holds.
  for (size_t length : {0, 31, 32, 142, 143, 254, 255}) {
    list.push_back(Entry("Ann Lee", std::string(length, 'a')));
    list.back().classByte = 4;
    list.back().type2 = 9;
  }
  AddressList back = Loaded(Stored(list, 6), 6);
  ASSERT_EQ(back.size(), list.size());
  for (size_t i = 0; i < list.size(); ++i) {
    EXPECT_EQ(back[i].addressText, list[i].addressText);
    EXPECT_EQ(back[i].GetNameAsMacString(), "Ann Lee");
    EXPECT_EQ(back[i].classByte, 4);
    EXPECT_EQ(back[i].type2, 9);
  }
  EXPECT_EQ(Loaded(Stored(list, 6), 5).size(), 0u);
}

TEST(AddressList, RepeatsTheLastEntryAsReplyTo) {
  std::string block;
  AddressList{Entry("", "a@b"), Entry("", "c@d")}.StoreAll(block, 2, true);
  // The two entries are stored as type 2, so reading type 4 finds just the additional record.
  AddressList replyTo = Loaded(block, 4);
  ASSERT_EQ(replyTo.size(), 1u);
  EXPECT_EQ(replyTo[0].addressText, "c@d");
  EXPECT_EQ(block.size(), 3 * AddressList::kRecordSize);
}

TEST(AddressList, AddressesDesktopRecipientsByTheirName) {
  std::string block = Stored({Entry("Ann Lee", ""), Entry("Ann Lee", "a@b")});
  // A zero in this byte marks a desktop recipient. Without an address it gets its display name
  // with a dot for the space; an address that is there stays.
  block[32] = block[114 + 32] = 0;
  AddressList list = Loaded(block);
  EXPECT_EQ(list.at(0).addressText, "Ann.Lee");
  EXPECT_EQ(list.at(1).addressText, "a@b");
  EXPECT_EQ(list.at(0).type1, 1);
  EXPECT_EQ(list.at(0).type3, 6);
}

TEST(AddressList, ReadsDamagedBlocksInsideTheirFields) {
  std::string record(AddressList::kRecordSize, '\xFF');
  EXPECT_EQ(Loaded(record).at(0).addressText.Length(), 31u);
  // Two bytes don't make a whole record and are ignored. With 112 more they do, and its text ends
  // after the 111 bytes behind mark and length: 31 + 111 = 142.
  EXPECT_EQ(Loaded(record + "\x01+").size(), 1u);
  EXPECT_EQ(Loaded(record + "\x01+" + std::string(112, '\xFF')).at(0).addressText.Length(), 142u);

  std::string many;
  for (int i = 0; i < 230; ++i) many += record;
  EXPECT_EQ(Loaded(many).size(), 201u);
  // 140 addresses of 40 characters take 280 records, which is more than 201 but still below the
  // 287 of a full block.
  const AddressList longOnes(140, Entry("", std::string(40, 'a')));
  EXPECT_EQ(Loaded(Stored(longOnes)).size(), 140u) << "addresses count, not records";
}

TEST(AddressList, FindsAddressesByTheirExactText) {
  AddressList list{Entry("", "a@b"), Entry("", "A@b"), Entry("", "A@b")};
  // The name plays no part in the comparison, and of two equal addresses the first one counts.
  EXPECT_EQ(list.IndexOf(Entry("x", "A@b")), 2u);
  EXPECT_EQ(list.IndexOf(Entry("x", "a@B")), 0u);
}

TEST(AddressList, TakesAddressesFromAHeader) {
  AddressParts address;
  address.localPart.AssignBytes(std::string(40, 'a'));
  address.domain.AssignBytes("x.org");
  HeaderAddressList source(250, address);
  // This address would have 40 + 1 + 250 = 291 characters and is left out. It doesn't count
  // towards the limit of 200 either, since the list still gets that many from the others.
  source[0].domain.AssignBytes(std::string(250, 'b'));
  AddressList list = AppendAddressEntries(source, 1, 2, 3);
  ASSERT_EQ(list.size(), 200u);
  EXPECT_EQ(list[0].addressText, std::string(40, 'a') + "@x.org");
  EXPECT_EQ(list[0].GetNameAsMacString(), std::string(31, 'a'));
  EXPECT_EQ(list[0].type3, 1);
  EXPECT_EQ(list[0].type1, 2);
  EXPECT_EQ(list[0].type2, 3);
}

TEST(AddressBlocks, ShowNobodyTheBlindCopies) {
  constexpr uint8_t kCopy = 6, kBlindCopy = 7;
  std::string block = Stored({Entry("", "a@b")}, kCopy);
  const std::string open = block;
  // The 40 characters need a second record, which has to disappear together with the first.
  AddressList{Entry("", std::string(40, 'x'))}.StoreAll(block, kBlindCopy);
  EXPECT_EQ(WithoutBlindCopies(block + open), open + open);
}

TEST(AddressBlocks, StopAtTheSizeThatReadersTake) {
  AddressList list(300, Entry("", std::string(40, 'a')));
  // Each entry takes two records, so 143 entries fill 286. The one record left of 287 can't hold
  // another entry whole.
  EXPECT_EQ(Stored(list).size(), 286 * AddressList::kRecordSize);
}

TEST(ExtractStoredRecipient, GivesTheLastOne) {
  std::string records;
  EXPECT_EQ(ExtractStoredRecipient(records).name, "");
  for (size_t length : {10, 31, 32, 142, 143, 255}) {
    SCOPED_TRACE(length);
    const std::string address(length, 'a');
    // StoreAll appends, so the run grows with each length and the last recipient has ever more
    // records before it.
    AddressList{Entry("Bob", "bob@x.org"), Entry("Ann Lee", address)}.StoreAll(records, 2);
    EXPECT_EQ(ExtractStoredRecipient(records).name, "Lee|Ann");
    EXPECT_EQ(ExtractStoredRecipient(records).address, address);
  }
}

TEST(ExtractStoredRecipient, KeepsInsideTheRecords) {
  const std::string damaged(AddressList::kRecordSize, '\xFF');
  EXPECT_EQ(ExtractStoredRecipient(damaged).name.Length(), 31u);
  EXPECT_EQ(ExtractStoredRecipient(damaged).address.Length(), 31u);
  // One byte short of a record counts as an empty run.
  EXPECT_EQ(ExtractStoredRecipient(damaged.substr(1)).name.Length(), 0u);
}

}  // namespace
}  // namespace lark
