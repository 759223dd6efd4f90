/*
 * Turns the format, encoding and platform numbers of recipients into names, and names of formats
 * and encodings back into numbers; it also hands out the values a new recipient starts with. A
 * name takes two steps: the table for its kind gives a text id, and LoadString gives the text.
 * Both directions search from the top, so row order decides which name of a code is written.
 */
#include "store/lk_installable_defaults.h"

#include <span>

#include "platform/resources.h"

namespace lark {
namespace {

struct NamedCode {
  uint8_t code;
  uint32_t textId;
};

// The first name of a code is the one that is written.
constexpr NamedCode kFormats[] = {{kFormatLarkspire, 35713},
                                  {kFormatPlainMime, 35714},
                                  {kFormatStylizedMime, 35715},
                                  {kFormatStylizedMime, 35712},
                                  {kFormatText, 35716}};
constexpr NamedCode kEncodings[] = {
    {kEncodingBinHex, 35718}, {kEncodingUuencode, 35719}, {kEncodingBase64, 35725}};
constexpr NamedCode kPlatforms[] = {{kPlatformMacOs, 35720},  {kPlatformWindows, 35721},
                                    {kPlatformUnix, 35722},   {kPlatformCompatible, 35723},
                                    {kPlatformCustom, 35724}, {kPlatformLarkspire, 35726}};

// Has a text for each id of the three tables above. "Larkspire" has two ids, one as a format and
// one as a platform.
const StringTable kNames{
    {35712, "MIME"},    {35713, "Larkspire"}, {35714, "MIME (Plain Text)"}, {35715, "MIME (Stylized Text)"},
    {35716, "Text"},    {35718, "BinHex"},    {35719, "UUEncode"},          {35720, "MacOS"},
    {35721, "Windows"}, {35722, "UNIX"},      {35723, "Compatible"},        {35724, "Custom"},
    {35725, "Base64"},  {35726, "Larkspire"}};

std::string NameOf(std::span<const NamedCode> codes, uint8_t code) {
  for (const NamedCode& known : codes) {
    // kFormatStylizedMime stops at 35715, so its second id, 35712, serves CodeOf alone.
    if (known.code == code) return LoadString(known.textId);
  }
  return {};
}

uint8_t CodeOf(std::span<const NamedCode> codes, const std::string& name) {
  for (const NamedCode& known : codes) {
    if (LoadString(known.textId) == name) return known.code;
  }
  // No table uses 0 as a code, so it can't be mistaken for a match.
  return 0;
}

}  // namespace

const LkInstallableDefaults& LkInstallableDefaults::Instance() {
  static const LkInstallableDefaults defaults;
  return defaults;
}

std::string MessageFormatName(uint8_t format) { return NameOf(kFormats, format); }
std::string EnclosureEncodingName(uint8_t encoding) { return NameOf(kEncodings, encoding); }
std::string RecipientPlatformName(uint8_t platform) { return NameOf(kPlatforms, platform); }

uint8_t FindMessageFormat(const std::string& name) { return CodeOf(kFormats, name); }
uint8_t FindEnclosureEncoding(const std::string& name) { return CodeOf(kEncodings, name); }

}  // namespace lark
