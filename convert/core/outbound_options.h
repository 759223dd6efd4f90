#pragma once

#include <cstdint>

namespace lark {

// How one recipient wants a message to be converted. Addresses carry these options along.
struct OutboundOptions {
  uint8_t kind = 11;
  uint8_t formEncodeFlag = 0;
  uint8_t textFormatFlag = 0;
  uint8_t textEncoding = 0;
  uint8_t textCharset = 0;  // charset code
  uint16_t wrapColumn = 0;  // 32767: lines aren't broken
  uint8_t fileFormat = 4;
  uint8_t fileEncoding = 0;

  bool operator==(const OutboundOptions&) const = default;
};

// What else a recipient asks of a message.
struct OutboundFlags {
  uint8_t kind = 3;
  uint8_t enclosureFlag = 0;
  uint8_t dispositionNotificationFlag = 0;
  uint8_t deliveryStatusFlag = 0;

  bool operator==(const OutboundFlags&) const = default;
};

}  // namespace lark
