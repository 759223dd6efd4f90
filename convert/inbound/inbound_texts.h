/*
 * Ties the numbers by which the inbound conversion asks for its notices to their English texts; a
 * new number needs a row in the table as well.
 */
#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

inline constexpr uint32_t kUndecodableSubject = 3;
inline constexpr uint32_t kUnknownSender = 4;
inline constexpr uint32_t kBodyOverflowNotice = 7;

inline const StringTable kInboundTexts{
    {kUndecodableSubject, "Problems decoding this message"},
    {kUnknownSender, "Unknown user"},
    {kBodyOverflowNotice,
     "This message contains more text than Larkspire can display. The complete text has been enclosed in a "
     "file."},
};

}  // namespace lark
