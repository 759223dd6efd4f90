#pragma once

#include <cstdint>
#include <string_view>

#include "convert/coders/charset_registry.h"
#include "convert/core/char_ports.h"

namespace lark {

// Writes markup and text to an output port so that HTML shows them as they were meant: of several blanks in a
// row all but the first become no-break spaces, and a line ends after the first blank beyond column 80.
class HtmlWriter {
 public:
  explicit HtmlWriter(ByteOStream& output, uint8_t charsetCode = kCharsetLatin1)
      : output_(output), charsetCode_(charsetCode) {}

  void WriteHtmlString(std::string_view text);
  // One byte of text in the document's charset, as an entity where it needs one.
  void WriteHtmlChar(uint8_t byte);
  // Bytes as they stand, which neither count as columns nor as blanks.
  void WriteUncounted(std::string_view bytes);
  // The next byte stands in column 0.
  void ResetColumn() { column_ = 0; }

 private:
  void WriteNoBreakSpace();

  ByteOStream& output_;
  const uint8_t charsetCode_;
  int column_ = 0;
  bool afterBlank_ = false;
};

// Font sizes of HTML are 1 to 7; others count as the nearest of these.
int PointsFromHtmlSize(int htmlSize);
// The smallest HTML size that is as large.
int HtmlSizeFromPoints(uint8_t points);

}  // namespace lark
