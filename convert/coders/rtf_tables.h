#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "convert/coders/html_text.h"

namespace lark {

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

}  // namespace lark
