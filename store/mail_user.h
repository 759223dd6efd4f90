#pragma once

#include <cstdint>
#include <string>

#include "convert/core/conversion_params.h"
#include "foundation/zn_file.h"
#include "foundation/zn_string.h"
#include "prefs/tagged_value.h"

namespace lark {

// What a new recipient starts with.
struct LkInstallableDefaults {
  uint8_t messageFormat = kFormatStylizedMime;
  uint8_t enclosureEncoding = kEncodingBase64;
  uint8_t platform = kPlatformCompatible;

  static const LkInstallableDefaults& Instance();
};

// The names that users see and that recipient lines hold; empty for a number without one.
std::string MessageFormatName(uint8_t format);
std::string EnclosureEncodingName(uint8_t encoding);
std::string RecipientPlatformName(uint8_t platform);

// The numbers behind such names, 0 for an unknown one. Case counts. "MIME" is another name for
// kFormatStylizedMime.
uint8_t FindMessageFormat(const std::string& name);
uint8_t FindEnclosureEncoding(const std::string& name);

// A person who gets mail, and how mail for him is made. A new one has the installation's defaults.
class BaseMailUser {
 public:
  BaseMailUser() { ResetToDefaults(); }

  void ResetToDefaults();
  // Sets the platform that stands for the format and the encoding.
  void DerivePlatform();
  // Takes the settings of a platform; those of kPlatformCustom are the given format and encoding.
  void ApplyAddressSettings(uint8_t newPlatform, uint8_t newFormat, uint8_t newEncoding, uint8_t flag);

  // The name's two parts, "Lee|Ann" being family name and given name. False when there is no name.
  bool SplitName(ZNString& givenName, ZNString& familyName) const;

  uint8_t format;       // MessageFormat
  uint8_t encoding;     // EnclosureEncoding
  uint8_t platform;     // RecipientPlatform
  uint8_t addressFlag;  // only carried along
  OutboundOptions options;
  OutboundFlags outboundFlags;
  ZNString name;
  ZNString address;
};

enum class UserLineResult : uint8_t {
  kDone = 0,
  kNoName = 1,
  kWriteFailed = 2,
  kTooFewFields = 3,
  kTextTooLong = 4,
  kNoGivenName = 6,
  kEmptyLine = 7,
};

// A recipient as files of the desktop client keep him: as an item of an address file, or as a text line.
class MailUser : public BaseMailUser {
 public:
  // Takes name, address and conversion options. A damaged item throws what its readers throw.
  void ReadRecipientRecord(const TaggedValue& item);

  // A line has six fields between tabs: family name, given name, address, and the names of platform, format
  // and encoding. The platform isn't taken from its field but derived. At the end of the file the user
  // becomes a new one.
  UserLineResult ReadLine(ZnFile& file);
  UserLineResult WriteLine(ZnFile& file) const;

 private:
  UserLineResult TakeField(size_t number, const ZNString& field, ZNString& familyName);
};

}  // namespace lark
