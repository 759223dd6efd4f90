#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "convert/core/byte_filter.h"
#include "convert/core/byte_table.h"
#include "platform/resources.h"
#include "platform/text_tables.h"

namespace lark {

// One national variant of ISO 646, seven bits wide: ASCII with up to ten positions of its own. A byte
// without a counterpart maps to 0.
struct Iso646Tables {
  std::array<uint8_t, 256> toMac;
  std::array<uint8_t, 256> fromMac;
};

extern const Iso646Tables kIso646Swedish;  // and Finnish
extern const Iso646Tables kIso646Danish;   // and Norwegian
extern const Iso646Tables kIso646Portuguese;
extern const Iso646Tables kIso646Spanish;
extern const Iso646Tables kIso646Dutch;
extern const Iso646Tables kIso646Italian;
extern const Iso646Tables kIso646French;
extern const Iso646Tables kIso646German;
extern const Iso646Tables kIso646Swiss;
extern const Iso646Tables kIso646Canadian;

// The tables between the Macintosh set and the Internet charsets, under the names by which
// ByteTable::ByteTableFromResource asks for them. Text labelled us-ascii is read and written as Latin-1, and
// Latin-1 text may hold the characters that Windows puts between 0x80 and 0x9F.
inline const ByteBlocks kConversionTables{
    {"BCNV", "USASCIIAPPLE", kWindowsToMac},
    {"BCNV", "APPLEUSASCII", kMacToWindows},
    {"BCNV", "ISO88591APPLE", kWindowsToMac},
    {"BCNV", "APPLEISO88591", kMacToWindows},
    {"BCNV", "ISO646SEAPPLE", kIso646Swedish.toMac},
    {"BCNV", "APPLEISO646SE", kIso646Swedish.fromMac},
    {"BCNV", "ISO646FIAPPLE", kIso646Swedish.toMac},
    {"BCNV", "APPLEISO646FI", kIso646Swedish.fromMac},
    {"BCNV", "ISO646DKAPPLE", kIso646Danish.toMac},
    {"BCNV", "APPLEISO646DK", kIso646Danish.fromMac},
    {"BCNV", "ISO646NOAPPLE", kIso646Danish.toMac},
    {"BCNV", "APPLEISO646NO", kIso646Danish.fromMac},
    {"BCNV", "ISO646PTAPPLE", kIso646Portuguese.toMac},
    {"BCNV", "APPLEISO646PT", kIso646Portuguese.fromMac},
    {"BCNV", "ISO646ESAPPLE", kIso646Spanish.toMac},
    {"BCNV", "APPLEISO646ES", kIso646Spanish.fromMac},
    {"BCNV", "ISO646NLAPPLE", kIso646Dutch.toMac},
    {"BCNV", "APPLEISO646NL", kIso646Dutch.fromMac},
    {"BCNV", "ISO646ITAPPLE", kIso646Italian.toMac},
    {"BCNV", "APPLEISO646IT", kIso646Italian.fromMac},
    {"BCNV", "ISO646FRAPPLE", kIso646French.toMac},
    {"BCNV", "APPLEISO646FR", kIso646French.fromMac},
    {"BCNV", "ISO646DEAPPLE", kIso646German.toMac},
    {"BCNV", "APPLEISO646DE", kIso646German.fromMac},
    {"BCNV", "ISO646CHAPPLE", kIso646Swiss.toMac},
    {"BCNV", "APPLEISO646CH", kIso646Swiss.fromMac},
    {"BCNV", "ISO646CAAPPLE", kIso646Canadian.toMac},
    {"BCNV", "APPLEISO646CA", kIso646Canadian.fromMac},
};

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
  bool keepsAscii_ = true;
};

}  // namespace lark
