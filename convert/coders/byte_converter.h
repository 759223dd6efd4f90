#pragma once

#include <memory>

#include "convert/coders/conversion_tables.h"
#include "convert/core/byte_filter.h"
#include "convert/core/byte_table.h"

namespace lark {

// The tables between a charset and the Macintosh set. mac_error -108 for a charset without one; iso-2022-jp
// has filters of its own (japanese_text.h).
const ByteTable& ConversionTableToMac(uint8_t charsetCode);
const ByteTable& ConversionTableFromMac(uint8_t charsetCode);

// What becomes of a byte that the table maps to 0, because the other charset lacks its character.
enum class Unmapped { kWriteNul = 0, kDrop = 1 };

// Translates every byte through a table.
class ByteConverter : public ByteFilter {
 public:
  ByteConverter(std::unique_ptr<ByteStream> source, const ByteTable& table, Unmapped unmapped);

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  const ByteTable table_;
  const Unmapped unmapped_;
};

}  // namespace lark
