#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "convert/coders/html_text.h"
#include "convert/core/char_ports.h"

namespace lark {

// The byte of Windows-1252 for the control words that stand for one character, such as "lquote" or "endash".
std::optional<uint8_t> RtfCharacter(std::string_view controlWord);

// The text of an RTF document while it grows. It has to wait, because the tables that come before it are
// complete only when it ends.
class RtfBody {
 public:
  // Text, with the escapes that it needs; plain text needs none.
  void PutChar(uint8_t byte);
  void PutPlainText(std::string_view text) { text_.Write(text); }
  void PutString(std::string_view text);

  // Control words as they stand, with the blank that ends the last one.
  void PutControl(std::string_view words) { text_.Write(words); }
  // A control word with its number: "\fs" and 24 give "\fs24 ".
  void PutControl(std::string_view word, int number);

  void CopyTo(ByteOStream& output);

 private:
  ScratchText text_;
};

struct Colour {
  uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const Colour&) const = default;
};

// Reads "#rrggbb", "rrrr,gggg,bbbb" or one of the names that HTML and text/enriched know.
std::optional<Colour> ParseColour(std::string_view text);

// The font and colour tables of an RTF document. Text refers to their entries by number, in the order in
// which they were added. Colour 0 is black.
class RtfTables {
 public:
  // The number of the entry for this face, added when it is new. A Macintosh face that isn't installed gives
  // way to its Windows counterpart. Japanese text (iso-2022-jp) has entries of its own.
  int AddFont(std::string_view face, uint8_t charsetCode);
  int AddColour(Colour colour);

  void Write(HtmlWriter& output) const;

 private:
  struct FontEntry {
    std::string faceName;
    bool isJapanese;
  };

  void WriteFontTable(HtmlWriter& output) const;
  void WriteColourTable(HtmlWriter& output) const;

  std::vector<FontEntry> fonts_;
  std::vector<Colour> colours_{Colour{}};
  // Where the entries are; received text may name any number of them.
  std::unordered_map<std::string, int> fontNumbers_;
  std::unordered_map<uint32_t, int> colourNumbers_{{0, 0}};
};

// The format of a run of converted text; font and colour are numbers of the document's tables.
struct FontSpec {
  int fontIndex = 0;
  int pointSize = 12;  // HTML size 3
  int colourIndex = 0;

  bool operator==(const FontSpec&) const = default;
};

// What the readers of the text formats add to.
struct RtfDocument {
  RtfTables tables;
  RtfBody body;
};

// Appends an HTML part to the document. False when it held a tag or a character reference that isn't
// converted; its text still comes through.
bool ConvertHtml(ByteIStream& input, uint8_t charsetCode, bool isFirstPart, RtfDocument& document);

// Whether an HTML part has words, or shows anything else. It is read up to the first of these.
bool HasHtmlWords(ByteIStream& input, uint8_t charsetCode);

// Appends a text/enriched part to the document. False when it held a tag that isn't converted; text in such
// tags still comes through.
bool ConvertEnriched(ByteIStream& input, uint8_t charsetCode, RtfDocument& document);

}  // namespace lark
