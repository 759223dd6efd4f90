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
constexpr size_t kMoreAddressLength = AddressList::kRecordSize - kMoreAddressAt - 1;

constexpr int kClassShift = 5;  // classes 1 to 4 are stored as 0x20 to 0x80
constexpr uint8_t kHighestClass = 4;

using StoredAddressRecord = std::array<char, AddressList::kRecordSize>;

std::string_view FieldText(std::string_view record, size_t at, size_t capacity) {
  return record.substr(at + 1, std::min<size_t>(static_cast<uint8_t>(record[at]), capacity));
}

void PutFieldText(StoredAddressRecord& record, size_t at, std::string_view text) {
  record[at] = static_cast<char>(text.size());
  std::copy(text.begin(), text.end(), record.begin() + static_cast<ptrdiff_t>(at) + 1);
}

uint8_t ClassFromCode(std::string_view record) {
  uint8_t code = static_cast<uint8_t>(record[kClassAt]);
  uint8_t value = code >> kClassShift;
  bool isClass = record[kClassAt + 1] == 0 && value <= kHighestClass && value << kClassShift == code;
  return isClass ? value : 0;
}

bool IsContinuation(std::string_view block, size_t record) {
  return block.substr(record * AddressList::kRecordSize).starts_with(AddressList::kContinuationMark);
}

AddressEntry ReadRecord(std::string_view record, uint8_t nameCharset) {
  AddressEntry entry;
  entry.displayName.FromMacString(
      Str255(StoredNameToDisplay(FieldText(record, 0, kNameLength), " ", nameCharset)), nameCharset);
  entry.addressText.AssignBytes(FieldText(record, kAddressAt, kNameLength));
  entry.type1 = static_cast<uint8_t>(record[kTypesAt]);
  entry.type2 = static_cast<uint8_t>(record[kTypesAt + 1]);
  entry.type3 = static_cast<uint8_t>(record[kTypesAt + 2]);
  entry.classByte = ClassFromCode(record);
  return entry;
}

// Recipients of the desktop system itself are addressed by their name.
void CompleteDesktopRecipient(AddressEntry& entry, std::string_view record, uint8_t nameCharset) {
  if (entry.addressText.FindChar('@') == 0) {
    entry.addressText.AssignBytes(StoredNameToDisplay(FieldText(record, 0, kNameLength), ".", nameCharset));
  }
  entry.type1 = entry.type2 = 1;
  entry.type3 = 6;
}

// Cut before its halves change places: a long name loses its end and not its first word. A bar of its own
// would turn it around when it is read.
std::string StoredName(const AddressEntry& entry) {
  std::string name = entry.GetNameAsMacString().Text().substr(0, kNameLength);
  for (size_t i = 0; i < name.size(); ++i) {
    const bool isTrail = i > 0 && IsShiftJisLead(static_cast<uint8_t>(name[i - 1]));
    if (name[i] == '|' && !isTrail) name[i] = '/';
  }
  return DisplayNameToStored(name);
}

std::string EntryRecords(const AddressEntry& entry, uint8_t recipientType) {
  StoredAddressRecord record{};
  PutFieldText(record, 0, StoredName(entry));
  record[kMarkAt] = static_cast<char>(kInternetMark);
  record[kTypesAt] = static_cast<char>(entry.type1);
  record[kTypesAt + 1] = static_cast<char>(entry.type2);
  record[kTypesAt + 2] = static_cast<char>(entry.type3);
  record[kRecipientTypeAt] = static_cast<char>(recipientType);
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

std::string StripEnclosingQuotes(std::string_view text) {
  if (!text.starts_with('"')) return std::string(text);
  bool inside = true;
  for (size_t i = 1; i < text.size(); ++i) {
    if (IsQuoteMark(text, i)) inside = !inside;
    if (!inside && i + 1 < text.size()) return std::string(text);
  }
  return std::string(text.substr(1, std::min(std::max<size_t>(text.size(), 2) - 2, kNameLength)));
}

}  // namespace

AddressEntry::AddressEntry(const MailAddress& address) : MailAddress(address), type1(2), type2(7) {
  addressText = localPart;
  if (domain.IsEmpty()) return;
  addressText.AppendChar('@');
  addressText.Append(domain);
}

void AddressList::LoadStored(std::string_view block, uint8_t nameCharset, uint8_t recipientType) {
  const size_t count = block.size() / kRecordSize;
  size_t next = 0;
  for (size_t addresses = 0; next < count && addresses < kMostAddresses; ++addresses) {
    std::string_view record = block.substr(next * kRecordSize, kRecordSize);
    AddressEntry entry = ReadRecord(record, nameCharset);
    for (++next; next < count && IsContinuation(block, next); ++next) {
      std::string_view more = block.substr(next * kRecordSize, kRecordSize);
      entry.addressText.Append(FieldText(more, kMoreAddressAt, kMoreAddressLength));
    }
    if (static_cast<uint8_t>(record[kMarkAt]) != kInternetMark)
      CompleteDesktopRecipient(entry, record, nameCharset);
    bool isWanted = recipientType == 0 || static_cast<uint8_t>(record[kRecipientTypeAt]) == recipientType;
    if (isWanted) push_back(entry);
  }
}

void AddressList::StoreAll(std::string& block, uint8_t recipientType, bool repeatLastAsReplyTo) const {
  std::string replyTo;
  if (repeatLastAsReplyTo) replyTo = EntryRecords(empty() ? AddressEntry() : back(), kReplyToType);
  for (const AddressEntry& entry : *this) {
    std::string records = EntryRecords(entry, recipientType);
    if (block.size() + records.size() + replyTo.size() <= kMaxBlockSize) block += records;
  }
  if (block.size() + replyTo.size() <= kMaxBlockSize) block += replyTo;
}

size_t AddressList::IndexOf(const AddressEntry& entry) const {
  auto same = std::find_if(
      begin(), end(), [&entry](const AddressEntry& other) { return other.addressText == entry.addressText; });
  return same == end() ? 0 : static_cast<size_t>(same - begin()) + 1;
}

AddressList AppendAddressEntries(const HeaderAddressList& addresses, uint8_t type3, uint8_t type1,
                                 uint8_t type2) {
  AddressList entries;
  for (const AddressParts& address : addresses) {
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
  size_t bar = storedName.find('|');
  while (nameCharset == kCharsetIso2022Jp && bar != std::string_view::npos && bar > 0 &&
         IsShiftJisLead(static_cast<uint8_t>(storedName[bar - 1]))) {
    bar = storedName.find('|', bar + 1);
  }
  if (bar == std::string_view::npos) return std::string(storedName);
  std::string_view family = storedName.substr(0, bar);
  std::string display(storedName.substr(bar + 1));
  if (!display.empty() && !family.empty()) display += separator;
  return display.append(family);
}

std::string DisplayNameToStored(std::string_view displayName) {
  bool quoted = false;
  for (size_t i = 0; i < displayName.size(); ++i) {
    if (IsQuoteMark(displayName, i)) quoted = !quoted;
    if (displayName[i] != ' ' || quoted) continue;
    return std::string(displayName.substr(i + 1)).append("|").append(displayName.substr(0, i));
  }
  return StripEnclosingQuotes(displayName);
}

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
  const char length[] = {static_cast<char>(records.size() >> 8), static_cast<char>(records.size())};
  file.Write({length, sizeof length});
  file.Write(records);
}

namespace {

constexpr size_t kNameField = 32;
constexpr size_t kAddressField = 32;
constexpr size_t kContinuationAt = 2;

std::string_view TextAt(std::string_view record, size_t offset, size_t fieldSize) {
  const std::string_view text = BigEndianReader(record.substr(offset)).PascalText(fieldSize);
  return text.substr(0, text.find('\0'));
}

}  // namespace

StoredRecipient ExtractStoredRecipient(std::string_view records) {
  constexpr size_t kSize = AddressList::kRecordSize;
  StoredRecipient recipient;
  for (size_t at = 0; at + kSize <= records.size(); at += kSize) {
    const std::string_view record = records.substr(at, kSize);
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
