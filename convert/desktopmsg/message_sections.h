#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/four_char_code.h"
#include "convert/core/vello_file.h"

namespace lark {

// A stored message is its header record, a row of sections that each begin with their 16-bit length, and
// between them some runs without one.
inline constexpr size_t kReservedRunSize = 114;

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

}  // namespace lark
