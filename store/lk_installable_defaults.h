#pragma once

#include <cstdint>
#include <string>

namespace lark {

// How mail is made for a recipient. The numbers stand in recipients' settings; 3 to 6 are encodings that have
// no name.
enum MessageFormat : uint8_t {
  kFormatLarkspire = 1,
  kFormatStylizedMime = 2,
  kFormatText = 3,
  kFormatPlainMime = 4,
};
enum EnclosureEncoding : uint8_t {
  kEncodingBinHex = 1,
  kEncodingUuencode = 2,
  kEncodingBase64 = 7,
};
// Sums up a format and an encoding.
enum RecipientPlatform : uint8_t {
  kPlatformMacOs = 1,
  kPlatformWindows = 2,
  kPlatformUnix = 3,
  kPlatformCompatible = 4,
  kPlatformCustom = 5,
  kPlatformLarkspire = 6,
};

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

}  // namespace lark
