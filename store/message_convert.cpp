/*
 * Hands a mail conversion to the engine in either direction and returns the engine's answer
 * unchanged. Both ways begin with MakeParams, which sets the paths, the work folder, the default
 * charset and the progress callback. The inbound way then adds what is known of the received
 * message, while the outbound way passes flags and options beside the parameters.
 */
#include "store/message_convert.h"

#include <utility>

#include "convert/coders/charset_registry.h"
#include "foundation/message_pump.h"
#include "platform/resources.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Names the charset of texts that don't say theirs.
constexpr uint32_t kInternetCharsetText = 33252;
const StringTable kTexts{{kInternetCharsetText, "iso-8859-1"}};

// The text resource decides: "iso-2022-jp" in any case selects the Japanese charset, and every
// other text falls back to Latin-1.
uint8_t DefaultCharsetCode() {
  return StringEqualsNoCase(LoadString(kInternetCharsetText), "iso-2022-jp") ? kCharsetIso2022Jp
                                                                             : kCharsetLatin1;
}

}  // namespace

LkrMessageConvert::LkrMessageConvert(BackgndStatusHandler& status, ConversionEngine engine)
    : status_(status), engine_(std::move(engine)) {}

int32_t LkrMessageConvert::ConvertInbound(std::string_view supportFolder, std::string_view accountText,
                                          const Pop3Message& message, std::string_view desktopMessagePath,
                                          std::span<uint8_t> indexRecord) {
  // The message's own file is the Internet side here, so its folder also becomes the work folder.
  ConversionParams params = MakeParams(supportFolder, desktopMessagePath, message.file.GetFullPath());
  params.accountText = accountText;
  params.largeMessage = message.headersOnly;
  params.uniqueId = message.uid;
  params.messageSize = static_cast<uint32_t>(message.serverSize);
  params.directoryRecord = indexRecord;
  return engine_.convertInbound(params);
}

int32_t LkrMessageConvert::ConvertOutbound(const OutboundOptions& options, const OutboundFlags& flags,
                                           std::string_view supportFolder,
                                           std::string_view desktopMessagePath,
                                           std::string_view internetMessagePath) {
  // The parameters are a temporary, and flags and options go in as pointers to the caller's
  // objects, so an engine may use them only until it returns.
  return engine_.convertOutbound(MakeParams(supportFolder, desktopMessagePath, internetMessagePath), &flags,
                                 &options);
}

ConversionParams LkrMessageConvert::MakeParams(std::string_view supportFolder,
                                               std::string_view desktopMessagePath,
                                               std::string_view internetMessagePath) {
  ConversionParams params;
  params.desktopMessagePath = desktopMessagePath;
  params.internetMessagePath = internetMessagePath;
  params.workFolder = FileSpec(internetMessagePath).GetDirectory();
  params.supportFolder = supportFolder;
  // The callback holds this object's address, so it must not be called after the object is gone.
  params.progressCallback = [this] { return ProgressCallback(); };
  params.defaultCharset = DefaultCharsetCode();
  return params;
}

// The relay never cancels a conversion: it runs to its end.
bool LkrMessageConvert::ProgressCallback() {
  // Handlers of waiting messages run here, in the middle of a conversion.
  PumpMessages();
  status_.AnimateIcons3040();
  return true;
}

}  // namespace lark
