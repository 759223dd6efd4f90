/*
 * Loads the program's own texts for stored messages and joins three of them around a size into the
 * notice for a partly downloaded one.
 */
#include "convert/desktopmsg/notice_texts.h"

#include <algorithm>

#include "convert/coders/byte_converter.h"
#include "convert/coders/charset_registry.h"
#include "convert/core/str255.h"

namespace lark {

std::string LoadNoticeText(uint32_t id, uint8_t charset) {
  Str255 text;
  text.LoadResourceString(id);
  if (charset != kCharsetIso2022Jp) text.Translate(ConversionTableToMac(kCharsetLatin1), false);
  return text.Text();
}

// The size is rounded down to whole units, but not below 1: 51300 bytes give 50, and 500 bytes
// give 1.
std::string LargeMessageNotice(uint32_t messageSize, uint8_t charset) {
  constexpr uint32_t kUnit = 1024;
  return LoadNoticeText(kLargeMessageText, charset) + std::to_string(std::max(messageSize / kUnit, 1u)) +
         LoadNoticeText(kLargeMessageSizeUnit, charset) + LoadNoticeText(kLargeMessageWarning, charset);
}

}  // namespace lark
