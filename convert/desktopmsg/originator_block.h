#pragma once

#include <cstdint>

#include "convert/core/vello_file.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// Marks of stored addresses: the header field that they belong to.
inline constexpr uint8_t kFromType = 2;
inline constexpr uint8_t kSenderType = 3;
inline constexpr uint8_t kReplyToType = 4;
inline constexpr uint8_t kToType = 5;
inline constexpr uint8_t kCcType = 6;
inline constexpr uint8_t kNotificationType = 8;
inline constexpr uint8_t kResentFromType = 12;

// Writes the section that holds everybody from whom a message comes or who wants answers. Answers to a
// message without a Reply-To address go to the last From address, which then stands there once more.
void WriteEnvelopeAddressBlock(VELLO_File& file, const MessageEnvelope& envelope);

}  // namespace lark
