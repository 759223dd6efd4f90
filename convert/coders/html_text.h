#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "convert/coders/charset_registry.h"
#include "convert/core/char_ports.h"

namespace lark {

// What stands in HTML for one byte of text in the given charset: the byte itself, or an entity such as
// "&eacute" or "&#150", without its closing semicolon. Empty for NUL. Bytes of iso-2022-jp text have entities
// only where HTML demands them.
std::string_view HtmlCharText(uint8_t byte, uint8_t charsetCode);

// The text of a character reference without its ampersand and semicolon, "eacute" or "#233". Text keeps the
// bytes of its own charset, so numbers below 256 stand for themselves; characters above that give way to
// similar ones of Latin-1, and invisible ones to nothing. None when there is no such thing.
std::optional<std::string> HtmlReferenceText(std::string_view reference);

// Windows-1252 text for a charset that has nothing but ASCII in common with it: letters lose their accents,
// signs become similar ones.
std::string AsciiLikeness(std::string_view text);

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
