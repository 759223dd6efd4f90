/*
 * Fills a mail recipient from one of three sources: a tagged record, a line of tab-separated
 * fields, or the numbers of an address entry. The line form is also written here. Lines and custom
 * address settings end in DerivePlatform, which makes the platform follow from format and
 * encoding, while a tagged record sets conversion options, name and address and leaves those three
 * alone. Within a recipient the name is one string, family name first, with a bar before the given
 * name.
 */
#include "store/mail_user.h"

#include <algorithm>
#include <array>
#include <span>

#include "convert/coders/charset_registry.h"
#include "prefs/mapping_sections.h"
#include "prefs/tagged_address.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

struct NamedCode {
  uint8_t code;
  std::string_view name;
};

// The first name of a code is the one that is written.
constexpr NamedCode kFormats[] = {{kFormatLarkspire, "Larkspire"},
                                  {kFormatPlainMime, "MIME (Plain Text)"},
                                  {kFormatStylizedMime, "MIME (Stylized Text)"},
                                  {kFormatStylizedMime, "MIME"},
                                  {kFormatText, "Text"}};
constexpr NamedCode kEncodings[] = {
    {kEncodingBinHex, "BinHex"}, {kEncodingUuencode, "UUEncode"}, {kEncodingBase64, "Base64"}};
constexpr NamedCode kPlatforms[] = {{kPlatformMacOs, "MacOS"},   {kPlatformWindows, "Windows"},
                                    {kPlatformUnix, "UNIX"},     {kPlatformCompatible, "Compatible"},
                                    {kPlatformCustom, "Custom"}, {kPlatformLarkspire, "Larkspire"}};

// The first row with the code wins, so kFormatStylizedMime gives "MIME (Stylized Text)" and not
// "MIME".
std::string NameOf(std::span<const NamedCode> codes, uint8_t code) {
  for (const NamedCode& known : codes) {
    if (known.code == code) return std::string(known.name);
  }
  return {};
}

uint8_t CodeOf(std::span<const NamedCode> codes, const std::string& name) {
  for (const NamedCode& known : codes) {
    if (known.name == name) return known.code;
  }
  // Codes start at 1 in the tables, which lets callers test the result for 0.
  return 0;
}

constexpr uint16_t kNoWrapping = 32767;
// Room for 1023 characters and the closing null.
constexpr size_t kLineBufferSize = 1024;
// Counts the bar between the two names as well.
constexpr size_t kMaxNameLength = 32;
// Above kMaxNameLength, so a name that ReadLine accepts is not cut when it is split for writing.
constexpr size_t kMaxSplitLength = 34;
// The limit itself is refused: 111 characters are the most an address from a line can have.
constexpr size_t kAddressLimit = 112;

// Settings number encodings and file formats otherwise than the conversion does: at the place of each of
// their numbers stands the conversion's. The last one stands for all higher numbers, too.
constexpr uint8_t kEncodingCodes[] = {2, 4, 5, 6, 3};
constexpr uint8_t kFileFormatCodes[] = {0, 1, 4, 2, 3, 0};

// Limits the index to the last place, so a number from the settings can't read past the table.
// Encoding 1 gives 4; encoding 9 is read at place 4 and gives 3.
template <size_t size>
uint8_t CodeAt(const uint8_t (&codes)[size], uint8_t index) {
  return codes[std::min<size_t>(index, size - 1)];
}

// Names must match exactly, in lower case; one that is not in the table gives kCharsetUsAscii.
uint8_t CharsetCode(std::string_view name) {
  constexpr NamedCode kCharsets[] = {
      {kCharsetLatin1, ""},         {kCharsetLatin1, "iso-8859-1"}, {kCharsetIso2022Jp, "iso-2022-jp"},
      {kCharsetJisEscapes, "jis"},  {kCharsetEucJp, "euc"},         {kCharsetShiftJis, "sjis"},
      {kCharsetJis0208, "jis-0208"}};
  for (const NamedCode& charset : kCharsets) {
    if (charset.name == name) return charset.code;
  }
  return kCharsetUsAscii;
}

// Leaves the target as it is when the text is too long.
bool AssignIfShorter(ZNString& target, const ZNString& text, size_t limit) {
  if (text.size() >= limit) return false;
  target = text;
  return true;
}

// Behind the last line this meets the end of the file, which only the next read is to notice.
void SkipLineFeed(std::istream& stream) {
  if (stream.peek() == '\n') stream.ignore();
  if (stream.eof()) stream.clear();
}

struct Preset {
  uint8_t platform;
  uint8_t format;
  uint8_t encoding;
};
// Searched by platform in ApplyAddressSettings and by format with encoding in DerivePlatform. The
// second search takes the first match, so the order of rows with equal settings matters.
constexpr Preset kPresets[] = {
    {kPlatformWindows, kFormatStylizedMime, kEncodingBase64},
    {kPlatformMacOs, kFormatStylizedMime, kEncodingBase64},  // never derived: Windows comes first
    {kPlatformUnix, kFormatText, kEncodingUuencode},
    {kPlatformCompatible, kFormatPlainMime, kEncodingBase64},
    {kPlatformLarkspire, kFormatLarkspire, kEncodingBinHex},
};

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

void BaseMailUser::ResetToDefaults() {
  const LkInstallableDefaults& defaults = LkInstallableDefaults::Instance();
  platform = defaults.platform;
  format = defaults.messageFormat;
  encoding = defaults.enclosureEncoding;
  addressFlag = 0;
}

// Custom stands unless a preset has both values: kFormatText with kEncodingUuencode gives UNIX,
// but kFormatText with kEncodingBase64 stays Custom.
void BaseMailUser::DerivePlatform() {
  platform = kPlatformCustom;
  for (const Preset& preset : kPresets) {
    if (preset.format != format || preset.encoding != encoding) continue;
    platform = preset.platform;
    return;
  }
}

// A preset platform brings its own format and encoding, and the numbers passed for them are
// ignored. A platform number that is neither a preset nor Custom leaves the defaults.
void BaseMailUser::ApplyAddressSettings(uint8_t newPlatform, uint8_t newFormat, uint8_t newEncoding,
                                        uint8_t flag) {
  ResetToDefaults();
  for (const Preset& preset : kPresets) {
    if (preset.platform != newPlatform) continue;
    platform = preset.platform;
    format = preset.format;
    encoding = preset.encoding;
  }
  if (newPlatform == kPlatformCustom) {
    // Numbers without a name are replaced, since a line could not hold them. Format 0 with
    // encoding 3 becomes plain MIME with Base64, which DerivePlatform then turns from Custom into
    // Compatible.
    format = MessageFormatName(newFormat).empty() ? uint8_t{kFormatPlainMime} : newFormat;
    encoding = EnclosureEncodingName(newEncoding).empty() ? uint8_t{kEncodingBase64} : newEncoding;
    DerivePlatform();
  }
  addressFlag = flag;
}

// "Lee|Ann" gives "Lee" and "Ann"; without a bar the whole text is the family name. Both results
// are set even when it returns false for an empty name.
bool BaseMailUser::SplitName(ZNString& givenName, ZNString& familyName) const {
  const std::string whole = name.substr(0, kMaxSplitLength);
  const size_t bar = whole.find('|');
  familyName = whole.substr(0, bar);
  givenName = bar == std::string::npos ? "" : whole.substr(bar + 1);
  return !whole.empty();
}

void MailUser::ReadRecipientRecord(const TaggedValue& item) {
  EncodingSettings settings;
  ReadEncodingSettings(settings, item.GetField("encd"_tag));
  options.formEncodeFlag = settings.foen == 1;
  options.textFormatFlag = settings.tefo == 1;
  options.textEncoding = CodeAt(kEncodingCodes, settings.teen);
  options.textCharset = CharsetCode(settings.textCharset.View());
  // With wrapping off, the stored column is ignored and kNoWrapping takes its place.
  options.wrapColumn = settings.wrap ? static_cast<uint16_t>(settings.wrapColumn) : kNoWrapping;
  options.fileFormat = CodeAt(kFileFormatCodes, settings.fifo);
  options.fileEncoding = CodeAt(kEncodingCodes, settings.fien);

  outboundFlags.enclosureFlag = ReadTaggedInt8(item.GetField("encl"_tag));
  outboundFlags.deliveryStatusFlag = ReadTaggedInt8(item.GetField("wdsn"_tag));
  outboundFlags.dispositionNotificationFlag = ReadTaggedInt8(item.GetField("wmdn"_tag));

  TaggedAddress recipient;
  GetTaggedAddress(recipient, item.GetField("recp"_tag));
  name = recipient.phrase;
  address = recipient.address;
}

// Starts from the defaults, so fields that are absent or have unknown names keep usable values.
// Reading stops at the first field that fails, and what was taken before it stays in the object.
UserLineResult MailUser::ReadLine(ZnFile& file) {
  ResetToDefaults();
  UserLineResult result = UserLineResult::kDone;
  if (file.good()) {
    std::array<char, kLineBufferSize> buffer;
    // Lines end in "\r\n": getline consumes the "\r", and SkipLineFeed has to take the "\n", or it
    // would begin the next line.
    file.getline(buffer.data(), buffer.size(), '\r');
    if (file.good()) SkipLineFeed(file);
    ZNString line(buffer.data());
    line.StripChar(' ', kStripEnd);
    if (line.empty()) return UserLineResult::kEmptyLine;

    ZNString field, familyName;
    size_t number = 1;
    for (; result == UserLineResult::kDone && line.GetField(field, number, '\t'); number++) {
      field.StripChar(' ', kStripEnd);
      result = TakeField(number, field, familyName);
    }
    // The number has moved past the last field taken: two fields leave it at 3, which is too few,
    // and three leave it at 4.
    const bool hasAddress = number > 3;
    if (result == UserLineResult::kDone && !hasAddress) result = UserLineResult::kTooFewFields;
  }
  // Runs after failures too. With neither format nor encoding given, the defaults match the first
  // preset, so the platform becomes Windows and not the default Compatible.
  DerivePlatform();
  return result;
}

// Field 4, the platform name, is passed over because ReadLine derives the platform. Fields beyond
// 6 are ignored as well.
UserLineResult MailUser::TakeField(size_t number, const ZNString& field, ZNString& familyName) {
  switch (number) {
    case 1:
      familyName = field;
      break;
    case 2:
      // Set before the checks, so the name is changed even when the field is refused.
      name = familyName + '|' + field;
      if (name.size() > kMaxNameLength) return UserLineResult::kTextTooLong;
      if (field.empty()) return UserLineResult::kNoGivenName;
      break;
    case 3:
      if (!AssignIfShorter(address, field, kAddressLimit)) return UserLineResult::kTextTooLong;
      break;
    case 5:
      // An unknown name gives 0 and keeps the default instead of failing the line.
      if (const uint8_t code = FindMessageFormat(field)) format = code;
      break;
    case 6:
      if (const uint8_t code = FindEnclosureEncoding(field)) encoding = code;
      break;
  }
  return UserLineResult::kDone;
}

// Writes the six fields in the order that TakeField numbers them. A recipient without a name is
// refused before anything reaches the file.
UserLineResult MailUser::WriteLine(ZnFile& file) const {
  ZNString givenName, familyName;
  if (!SplitName(givenName, familyName)) return UserLineResult::kNoName;
  file << familyName << '\t' << givenName << '\t' << address << '\t' << RecipientPlatformName(platform)
       << '\t' << MessageFormatName(format) << '\t' << EnclosureEncodingName(encoding) << "\r\n";
  return file.good() ? UserLineResult::kDone : UserLineResult::kWriteFailed;
}

}  // namespace lark
