#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace lark {

// What the caller of the engine hands over for one conversion.
struct ConversionParams {
  std::string desktopMessagePath;   // read by the outbound conversion, written by the inbound one
  std::string internetMessagePath;  // the other way round
  std::string workFolder;           // for work files
  std::string supportFolder;        // holds "Content.map" and form files
  std::string accountText;          // names a form; received mail gets "Standard.scf" all the same
  // Called every quarter of a second or so while files are read and written; false cancels the conversion.
  std::function<bool()> progressCallback;
  // Whether a font is installed. None where nothing can be shown: then no font is.
  std::function<bool(std::string_view face)> fontAvailable;
  uint16_t conversionMode = 0;  // kWriteUndecoded skips the parsing
  bool largeMessage = false;    // only the start of the message was fetched
  std::string uniqueId;         // of the message on its POP3 server; empty for none
  uint8_t defaultCharset = 0;   // charset code: 2 (iso-8859-1) or 25 (iso-2022-jp)
  uint32_t messageSize = 0;     // on the server
  // 316 bytes that the inbound conversion fills for the mailbox index; or none.
  std::span<uint8_t> directoryRecord;
  std::string extraText;  // nothing uses it

  static constexpr uint16_t kWriteUndecoded = 0x8000;
};

// The conversion that is running. The entry points make one for the length of their call; everything below
// reaches it through the functions further down, which answer as for empty parameters while none is running.
//
// Only one conversion runs at a time: its progress callback serves messages, and one of those may ask for
// another. Making a second one throws mac_error -1 and leaves the first alone.
class Conversion {
 public:
  explicit Conversion(ConversionParams params);
  ~Conversion();
  Conversion(const Conversion&) = delete;
  Conversion& operator=(const Conversion&) = delete;

  const ConversionParams& Params() const { return params_; }

  // False when the caller cancelled. The first poll calls the callback at once, later ones only when more
  // than 250 ms have passed since it returned. Polls from inside the callback answer true.
  bool Poll();

 private:
  ConversionParams params_;
  std::optional<uint32_t> lastCallback_;  // tick count
  bool inCallback_ = false;
};

std::string GetWorkFolder();
std::string GetSupportFolder();
bool GetLargeMessageFlag();
uint32_t GetMessageSize();
std::string GetUniqueId();
bool FontAvailable(std::string_view face);

// False when the running conversion was cancelled. Files poll after every read and write; long work without
// files may too.
bool PollProgress();

// How mail is made for a recipient. The numbers stand in recipients' settings and beside stored addresses.
// The encodings 3 to 6 exist, but nothing here names them.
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
// Names a usual pair of format and encoding. kPlatformCustom stands for every other.
enum RecipientPlatform : uint8_t {
  kPlatformMacOs = 1,
  kPlatformWindows = 2,
  kPlatformUnix = 3,
  kPlatformCompatible = 4,
  kPlatformCustom = 5,
  kPlatformLarkspire = 6,
};

// How one recipient wants a message to be converted. Addresses carry these options along.
struct OutboundOptions {
  uint8_t kind = 11;           // nothing reads it
  uint8_t formEncodeFlag = 0;  // the stored message goes along, for another desktop client
  uint8_t textFormatFlag = 0;  // styled text goes along as HTML
  uint8_t textEncoding = 0;    // a TransferEncoding
  uint8_t textCharset = 0;     // charset code
  uint16_t wrapColumn = 0;     // 0 and 32767: lines aren't broken
  uint8_t fileFormat = 4;      // an EnclosureFormat
  uint8_t fileEncoding = 0;    // a TransferEncoding

  bool operator==(const OutboundOptions&) const = default;
};

// What else a recipient asks of a message.
struct OutboundFlags {
  uint8_t kind = 3;           // nothing reads it
  uint8_t enclosureFlag = 0;  // the enclosed files go along
  uint8_t dispositionNotificationFlag = 0;
  uint8_t deliveryStatusFlag = 0;

  bool operator==(const OutboundFlags&) const = default;
};

}  // namespace lark
