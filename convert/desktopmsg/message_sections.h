#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/four_char_code.h"
#include "convert/core/str255.h"
#include "convert/core/vello_file.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// A stored message is its header record, a row of sections that each begin with their 16-bit length, and
// between them some runs without one.
inline constexpr size_t kReservedRunSize = 114;  // nobody reads it: zeros, or the record's first bytes again

// vello_failure {-1, 'Strm'} when the stream holds less.
std::string ReadExactly(ByteStream& stream, size_t size);
std::string ReadSection(ByteStream& stream);
// The end of the stream ends the section too.
void SkipSection(ByteStream& stream);

// At most 65535 bytes.
void WriteSection(VELLO_File& file, std::string_view bytes);

// Opens the section of the styled text, which follows it.
struct StyledTextRecord {
  static constexpr size_t kSize = 14;
  static constexpr uint32_t kLengthOverhead = 10;  // of the record's own bytes that `length` counts
  static constexpr FourCharCode kRtfTag = FourChars("_FTR");

  static StyledTextRecord FromBytes(std::string_view bytes);
  std::string ToBytes() const;

  bool HasRtfTag() const { return tag == kRtfTag; }

  uint32_t length = 0;
  FourCharCode tag = 0;
  uint16_t editText = 0;  // which one holds the same as plain text, counted from 0
  uint32_t editTextSize = 0;
};

// The most that one message can hold.
inline constexpr size_t kMaxEnclosures = 64;

// Stands before the two forks of an enclosed file.
struct EnclosureRecord {
  static constexpr size_t kSize = 90;
  static constexpr size_t kMaxName = 63;

  static EnclosureRecord FromBytes(std::string_view bytes);
  std::string ToBytes() const;

  Str255 name;
  FourCharCode fileType = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  uint16_t finderFlags = 0;
  uint32_t dataForkLength = 0;
  uint32_t resourceForkLength = 0;
  uint32_t creationDate = 0;  // seconds since 1904
  uint32_t modificationDate = 0;
};

// One for each enclosure, at the very end of the message file. It tells where the enclosure's record lies.
struct EnclosureDirectoryEntry {
  static constexpr size_t kSize = 48;
  static constexpr size_t kMaxName = 33;

  static EnclosureDirectoryEntry FromBytes(std::string_view bytes);
  std::string ToBytes() const;

  uint32_t recordPosition = 0;
  Str255 name;
  FourCharCode fileType = kUnknownCode;

 private:
  static constexpr size_t kFileTypeAt = 44;
};

// Stored dates are seconds since 1904 on the local wall clock.
uint32_t StoredDateFromUnix(int64_t unixSeconds);
int64_t UnixFromStoredDate(uint32_t date);

// Marks of stored addresses: the header field that they belong to.
inline constexpr uint8_t kFromType = 2;
inline constexpr uint8_t kSenderType = 3;
inline constexpr uint8_t kReplyToType = 4;
inline constexpr uint8_t kToType = 5;
inline constexpr uint8_t kCcType = 6;
inline constexpr uint8_t kNotificationType = 8;
inline constexpr uint8_t kResentFromType = 12;

// Writes the section of one list of recipients.
void WriteAddressListBlock(VELLO_File& file, const AddressList& list, uint8_t recipientType);

// Writes the section that holds everybody from whom a message comes or who wants answers. Answers to a
// message without a Reply-To address go to the last From address, which then stands there once more.
void WriteEnvelopeAddressBlock(VELLO_File& file, const MessageEnvelope& envelope);

}  // namespace lark
