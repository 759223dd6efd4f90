/*
 * Converts addresses between parsed header addresses, AddressEntry values and the fixed-size
 * records of a stored block. AppendAddressEntries makes entries from a header, StoreAll turns
 * entries into records, and LoadStored reads them back. A record holds the name and the first 31
 * bytes of the address; continuation records take the rest, so readers fetch all records of one
 * address together through TakeAddressRecords. A stored name has its first word last, behind a
 * bar, and StoredNameToDisplay restores the order.
 */
#include "convert/mime/address_list.h"

#include <algorithm>
#include <array>

#include "convert/coders/charset_registry.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

constexpr size_t kNameLength = 31;
constexpr size_t kMostAddresses = 201;
constexpr uint8_t kReplyToType = 4;
constexpr uint8_t kInternetMark = 0xFF;

// Places in a record.
constexpr size_t kMarkAt = 32;
constexpr size_t kTypesAt = 33;
constexpr size_t kRecipientTypeAt = 36;
constexpr size_t kAddressAt = 46;
constexpr size_t kClassAt = 78;
constexpr size_t kMoreAddressAt = 2;
// What a continuation record has left behind the place of its mark and the length byte of the
// text.
constexpr size_t kMoreAddressLength = AddressList::kRecordSize - kMoreAddressAt - 1;

constexpr int kClassShift = 5;  // classes 1 to 4 are stored as 0x20 to 0x80
constexpr uint8_t kHighestClass = 4;

using StoredAddressRecord = std::array<char, AddressList::kRecordSize>;

// Whatever length the text claims, it ends with its field or at a NUL.
std::string_view FieldText(std::string_view record, size_t at, size_t capacity) {
  const std::string_view text = BigEndianReader(record.substr(at)).PascalText(capacity + 1);
  return text.substr(0, text.find('\0'));
}

// Doesn't check the length. Callers pass at most what the field holds, 31 bytes or
// kMoreAddressLength.
void PutFieldText(StoredAddressRecord& record, size_t at, std::string_view text) {
  record[at] = static_cast<char>(text.size());
  std::copy(text.begin(), text.end(), record.begin() + static_cast<ptrdiff_t>(at) + 1);
}

uint8_t ClassFromCode(std::string_view record) {
  uint8_t code = static_cast<uint8_t>(record[kClassAt]);
  uint8_t value = code >> kClassShift;
  // Shifting back rejects codes with stray low bits. 0x60 gives class 3, but 0x61 also shifts down
  // to 3, comes back as 0x60 and so counts as no class.
  bool isClass = record[kClassAt + 1] == 0 && value <= kHighestClass && value << kClassShift == code;
  return isClass ? value : 0;
}

// The records of one address: the first one and those that carry it on.
std::string_view TakeAddressRecords(std::string_view& block) {
  size_t size = AddressList::kRecordSize;
  while (block.size() >= size + AddressList::kRecordSize &&
         block.substr(size).starts_with(AddressList::kContinuationMark)) {
    size += AddressList::kRecordSize;
  }
  const std::string_view records = block.substr(0, size);
  block.remove_prefix(size);
  return records;
}

AddressEntry ReadEntry(std::string_view records, uint8_t nameCharset) {
  const auto [storedName, address] = ExtractStoredRecipient(records);
  auto displayName = [&, &name = storedName](std::string_view separator) {
    return Str255(StoredNameToDisplay(name.View(), separator, nameCharset));
  };
  AddressEntry entry;
  entry.displayName.FromMacString(displayName(" "), nameCharset);
  entry.addressText = address;
  entry.classByte = ClassFromCode(records);
  entry.type1 = static_cast<uint8_t>(records[kTypesAt]);
  entry.type2 = static_cast<uint8_t>(records[kTypesAt + 1]);
  entry.type3 = static_cast<uint8_t>(records[kTypesAt + 2]);
  if (static_cast<uint8_t>(records[kMarkAt]) == kInternetMark) return entry;

  // Recipients of the desktop system itself are addressed by their name.
  if (address.FindChar('@') == 0) entry.addressText = displayName(".");
  entry.type1 = kFormatLarkspire;
  entry.type2 = kEncodingBinHex;
  entry.type3 = kPlatformLarkspire;
  return entry;
}

std::string EntryRecords(const AddressEntry& entry, uint8_t recipientType) {
  StoredAddressRecord record{};
  PutFieldText(record, 0, StoredName(entry));
  record[kMarkAt] = static_cast<char>(kInternetMark);
  record[kTypesAt] = static_cast<char>(entry.type1);
  record[kTypesAt + 1] = static_cast<char>(entry.type2);
  record[kTypesAt + 2] = static_cast<char>(entry.type3);
  record[kRecipientTypeAt] = static_cast<char>(recipientType);
  // A higher class stays 0, since ClassFromCode wouldn't accept its code.
  if (entry.classByte <= kHighestClass) record[kClassAt] = static_cast<char>(entry.classByte << kClassShift);

  std::string_view address = entry.addressText.View();
  PutFieldText(record, kAddressAt, address.substr(0, kNameLength));
  std::string records(record.begin(), record.end());
  for (size_t done = kNameLength; done < address.size(); done += kMoreAddressLength) {
    std::copy(AddressList::kContinuationMark.begin(), AddressList::kContinuationMark.end(), record.begin());
    PutFieldText(record, kMoreAddressAt, address.substr(done, kMoreAddressLength));
    records.append(record.begin(), record.end());
  }
  return records;
}

// A quote changes between text inside and outside of quotes, unless a backslash stands before it.
bool IsQuoteMark(std::string_view text, size_t at) {
  return text[at] == '"' && (at == 0 || text[at - 1] != '\\');
}

// The first bar. Where letters may be Shift-JIS pairs, half of one is none.
size_t FindBar(std::string_view name, bool hasPairs) {
  for (size_t i = 0; i < name.size(); ++i) {
    if (name[i] == '|') return i;
    // The second byte of a pair can be 7C, the code of the bar, so it is skipped along with its
    // lead byte.
    if (hasPairs && IsShiftJisLead(static_cast<uint8_t>(name[i]))) ++i;
  }
  return std::string_view::npos;
}

// Takes the quotes off only if the first one closes at the very end: "Ann" becomes Ann, but
// "Ann"Lee stays as it is. A quote that never closes just loses its opening mark.
std::string StripEnclosingQuotes(std::string_view text) {
  if (!text.starts_with('"')) return std::string(text);
  bool inside = true;
  for (size_t i = 1; i < text.size(); ++i) {
    if (IsQuoteMark(text, i)) inside = !inside;
    if (!inside && i + 1 < text.size()) return std::string(text);
  }
  text.remove_prefix(1);
  if (!inside) text.remove_suffix(1);
  return std::string(text.substr(0, kNameLength));
}

}  // namespace

AddressEntry::AddressEntry(const MailAddress& address)
    : MailAddress(address), type1(kFormatStylizedMime), type2(kEncodingBase64) {
  addressText = localPart;
  if (domain.IsEmpty()) return;
  addressText.AppendChar('@');
  addressText.Append(domain);
}

void AddressList::LoadStored(std::string_view block, uint8_t nameCharset, uint8_t recipientType) {
  // The limit counts the addresses read, including those of an unwanted type. Type 0 asks for all
  // types.
  for (size_t read = 0; block.size() >= kRecordSize && read < kMostAddresses; ++read) {
    const std::string_view records = TakeAddressRecords(block);
    const AddressEntry entry = ReadEntry(records, nameCharset);
    const bool isWanted =
        recipientType == 0 || static_cast<uint8_t>(records[kRecipientTypeAt]) == recipientType;
    if (isWanted) push_back(entry);
  }
}

void AddressList::StoreAll(std::string& block, uint8_t recipientType, bool repeatLastAsReplyTo) const {
  std::string replyTo;
  // Made first, so that each check below keeps room for it. An entry that doesn't fit is left out
  // whole, and a shorter one behind it may still get in. An empty list repeats a blank entry.
  if (repeatLastAsReplyTo) replyTo = EntryRecords(empty() ? AddressEntry() : back(), kReplyToType);
  for (const AddressEntry& entry : *this) {
    std::string records = EntryRecords(entry, recipientType);
    if (block.size() + records.size() + replyTo.size() <= kMaxBlockSize) block += records;
  }
  if (block.size() + replyTo.size() <= kMaxBlockSize) block += replyTo;
}

// Counts from 1, so that 0 can mean not found. Only the address text is compared, not the name.
size_t AddressList::IndexOf(const AddressEntry& entry) const {
  auto same = std::find_if(
      begin(), end(), [&entry](const AddressEntry& other) { return other.addressText == entry.addressText; });
  return same == end() ? 0 : static_cast<size_t>(same - begin()) + 1;
}

AddressList AppendAddressEntries(const HeaderAddressList& addresses, uint8_t type3, uint8_t type1,
                                 uint8_t type2) {
  AddressList entries;
  for (const AddressParts& address : addresses) {
    // Counts the entries taken, so addresses skipped below for their length don't use up the
    // limit.
    if (entries.size() == MailHeader::kMaxAddresses) break;
    // No message can hold an address that long, and the others are good.
    if (address.localPart.Length() + 1 + address.domain.Length() > Str255::kCapacity) continue;
    AddressEntry entry(address);
    entry.type1 = type1;
    entry.type2 = type2;
    entry.type3 = type3;
    if (entry.displayName.Text().IsEmpty()) {
      entry.displayName.FromMacString(Str255(entry.localPart.View().substr(0, kNameLength)), kCharsetUsAscii);
    }
    entries.push_back(entry);
  }
  return entries;
}

std::string StoredNameToDisplay(std::string_view storedName, std::string_view separator,
                                uint8_t nameCharset) {
  const size_t bar = FindBar(storedName, nameCharset == kCharsetIso2022Jp);
  if (bar == std::string_view::npos) return std::string(storedName);
  std::string_view family = storedName.substr(0, bar);
  std::string display(storedName.substr(bar + 1));
  // The separator is left out when a half is empty: Lee| gives just Lee.
  if (!display.empty() && !family.empty()) display += separator;
  return display.append(family);
}

// Splits at the first blank outside of quotes: Anna Maria Lee becomes Maria Lee|Anna. The length
// stays the same, as the bar takes the place of the blank.
std::string DisplayNameToStored(std::string_view displayName) {
  bool quoted = false;
  for (size_t i = 0; i < displayName.size(); ++i) {
    if (IsQuoteMark(displayName, i)) quoted = !quoted;
    if (displayName[i] != ' ' || quoted) continue;
    return std::string(displayName.substr(i + 1)).append("|").append(displayName.substr(0, i));
  }
  return StripEnclosingQuotes(displayName);
}

// A long name is cut before its halves change places, so that it loses its end and not its first word. A bar
// in the name itself would be taken for the one between the halves.
std::string StoredName(const AddressEntry& entry) {
  std::string name = entry.GetNameAsMacString().Text();
  if (name.size() > kNameLength) {
    name.resize(ShiftJisCut(name, kNameLength));
    // Notifications about your order at Example is cut behind the blank that is its 31st byte.
    // Without that blank 30 bytes remain, and they are stored as about your order|Notifications.
    name.resize(name.find_last_not_of(' ') + 1);
  }
  // Pairs are heeded whatever the charset, so that no half of a Japanese letter is overwritten.
  for (size_t bar; (bar = FindBar(name, true)) != name.npos;) name[bar] = '/';
  return DisplayNameToStored(name);
}

StoredRecipient ExtractStoredRecipient(std::string_view records) {
  StoredRecipient recipient;
  // With several addresses in the records, the last one wins, since each turn assigns anew.
  // ReadEntry passes those of a single address.
  while (records.size() >= AddressList::kRecordSize) {
    std::string_view ofOne = TakeAddressRecords(records);
    recipient.name.AssignBytes(FieldText(ofOne, 0, kNameLength));
    recipient.address.AssignBytes(FieldText(ofOne, kAddressAt, kNameLength));
    // Drops the first record before the first test, so the loop sees the continuations alone.
    while (ofOne.remove_prefix(AddressList::kRecordSize), !ofOne.empty()) {
      recipient.address.Append(FieldText(ofOne, kMoreAddressAt, kMoreAddressLength));
    }
  }
  return recipient;
}

void ClearStoredAddressLinks(std::string& records) {
  constexpr size_t kLinksSize = 4;  // the class is the first of them
  for (size_t record = 0; record + AddressList::kRecordSize <= records.size();
       record += AddressList::kRecordSize) {
    // In a continuation record these bytes belong to the address text, and clearing them would
    // damage it.
    if (std::string_view(records).substr(record).starts_with(AddressList::kContinuationMark)) continue;
    records.replace(record + kClassAt, kLinksSize, kLinksSize, '\0');
  }
}

std::string WithoutBlindCopies(std::string_view records) {
  constexpr char kBlindCopy = 7;
  std::string kept;
  while (records.size() >= AddressList::kRecordSize) {
    const std::string_view ofOne = TakeAddressRecords(records);
    // The type stands in the first record and decides about the continuations as well.
    if (ofOne[kRecipientTypeAt] != kBlindCopy) kept += ofOne;
  }
  return kept;
}

}  // namespace lark
