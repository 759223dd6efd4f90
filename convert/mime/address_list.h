#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "convert/core/conversion_params.h"
#include "convert/core/str255.h"
#include "convert/header/mail_header.h"

namespace lark {

using MailAddress = AddressParts;

// One originator or recipient of a stored message.
struct AddressEntry : MailAddress {
  AddressEntry() = default;
  // vello_failure {1, 'StrE'} when the address passes 255 characters.
  explicit AddressEntry(const MailAddress& address);

  Str255 GetNameAsMacString() const { return displayName.Text().ToMacString(); }

  Str255 addressText;  // the whole address
  // The desktop client's marks of the address. They are only carried along.
  uint8_t classByte = 0;
  uint8_t type1 = kFormatText;
  uint8_t type2 = kEncodingUuencode;
  uint8_t type3 = kPlatformCompatible;
  uint8_t kind = 2;  // never stored
};

// The addresses of one header field. Stored messages keep them in blocks of records, each marked with the
// number of the field that it belongs to.
class AddressList : public std::vector<AddressEntry> {
 public:
  using std::vector<AddressEntry>::vector;

  static constexpr size_t kRecordSize = 114;
  // Begins a record that carries on an address too long for one: a name of a single plus sign.
  static constexpr std::string_view kContinuationMark = "\x01+";
  // The length of a block is read as a signed 16-bit number.
  static constexpr size_t kMaxBlockSize = 287 * kRecordSize;

  // Appends the entries of one recipient type; 0 stands for all. At most 201 addresses of a block are read,
  // and a text never reaches beyond its field, whatever length it claims.
  void LoadStored(std::string_view block, uint8_t nameCharset, uint8_t recipientType = 0);

  // Appends the records of all entries to a block. With `repeatLastAsReplyTo` another record follows, which
  // makes the last entry the Reply-To address too. Entries that the block has no room for are left out whole.
  void StoreAll(std::string& block, uint8_t recipientType, bool repeatLastAsReplyTo = false) const;

  // Position of the first entry with the same address text, counted from 1; 0 when there is none. Case
  // counts.
  size_t IndexOf(const AddressEntry& entry) const;
};

// The addresses of a header, each marked with the given types. One without a name is called after its local
// part.
AddressList AppendAddressEntries(const HeaderAddressList& addresses, uint8_t type3, uint8_t type1,
                                 uint8_t type2);

// Stored names have the family name first, behind a bar follows the rest: "Lee|Ann" is "Ann Lee". In a
// Japanese name the bar may also be half of a character.
std::string StoredNameToDisplay(std::string_view storedName, std::string_view separator, uint8_t nameCharset);
std::string DisplayNameToStored(std::string_view displayName);
// The name of an address as its record holds it.
std::string StoredName(const AddressEntry& entry);

// Blanks the links and classes of stored address records. They mean something only while a message is in the
// desktop client's memory.
void ClearStoredAddressLinks(std::string& records);

// The records without the blind copies among them, which nobody else may see.
std::string WithoutBlindCopies(std::string_view records);

struct StoredRecipient {
  Str255 name;  // as it is stored: "Lee|Ann"
  Str255 address;
};

// The last recipient in a run of stored address records. An empty run has one without name and address;
// vello_failure {1, 'StrE'} when the address passes 255 characters.
StoredRecipient ExtractStoredRecipient(std::string_view records);

}  // namespace lark
