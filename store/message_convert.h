#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>

#include "convert/engine.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/incoming_mail.h"

namespace lark {

// The two ways into the conversion engine. Tests put others in their place.
struct ConversionEngine {
  std::function<int32_t(const ConversionParams&)> convertInbound = ConvertInbound;
  std::function<int32_t(const ConversionParams&, const OutboundFlags*, const OutboundOptions*)>
      convertOutbound = ConvertOutbound;
};

// Calls the conversion engine for the mail store. Both operations answer what the engine does: 0 when the
// conversion finished. They serve messages meanwhile and show the tray's animation; a conversion that is
// asked for inside another one fails.
class LkrMessageConvert {
 public:
  explicit LkrMessageConvert(BackgndStatusHandler& status, ConversionEngine engine = {});

  // From the message's work file to a new stored message. `accountText` is handed on as it is. The 316 bytes
  // of `indexRecord` get the record for the mailbox index; none are needed.
  int32_t ConvertInbound(std::string_view supportFolder, std::string_view accountText,
                         const Pop3Message& message, std::string_view desktopMessagePath,
                         std::span<uint8_t> indexRecord = {});

  // From a stored message to a new file that can be sent.
  int32_t ConvertOutbound(const OutboundOptions& options, const OutboundFlags& flags,
                          std::string_view supportFolder, std::string_view desktopMessagePath,
                          std::string_view internetMessagePath);

 private:
  ConversionParams MakeParams(std::string_view supportFolder, std::string_view desktopMessagePath,
                              std::string_view internetMessagePath);
  bool ProgressCallback();

  BackgndStatusHandler& status_;
  ConversionEngine engine_;
};

}  // namespace lark
