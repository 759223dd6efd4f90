#pragma once

#include <cstdint>
#include <string>

#include "platform/resources.h"

namespace lark {

inline constexpr uint32_t kUndecodableSubject = 3;
inline constexpr uint32_t kUnknownSender = 4;
inline constexpr uint32_t kBodyOverflowNotice = 7;
inline constexpr uint32_t kLargeMessageText = 25;
inline constexpr uint32_t kLargeMessageSizeUnit = 26;
inline constexpr uint32_t kLargeMessageWarning = 27;

inline const StringTable kNoticeTexts{
    {kUndecodableSubject, "Problems decoding this message"},
    {kUnknownSender, "Unknown user"},
    {kBodyOverflowNotice,
     "This message contains more text than Larkspire can display. The complete text has been enclosed in a "
     "file."},
    {kLargeMessageText,
     "This message is larger than the size limit set in the \"Don't download messages larger than\" "
     "checkbox in your Sending & Receiving Preferences.\n\nSize of Message: "},
    {kLargeMessageSizeUnit,
     "K\n\nGo to the Message menu and select the \"Mark Large Message for Retrieval\" menu item.\n\n"},
    {kLargeMessageWarning,
     "WARNING: If you delete this message fragment, the original message will be deleted from the POP "
     "server."},
};

// A text of the program as it is written into a stored message of that charset: in the Macintosh set, or
// unchanged for iso-2022-jp.
std::string LoadNoticeText(uint32_t id, uint8_t charset);

// Stands in for the body of a message whose start alone was downloaded.
std::string LargeMessageNotice(uint32_t messageSize, uint8_t charset);

}  // namespace lark
