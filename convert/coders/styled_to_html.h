#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "convert/coders/html_text.h"
#include "convert/coders/rtf_document.h"
#include "convert/core/char_ports.h"

namespace lark {

// The character attributes of styled text; font and colour are numbers of the document's tables.
struct HtmlRunStyle {
  int font = 0;
  int colour = 0;
  int size = 12;  // points
  bool bold = false, italic = false, underline = false;

  bool operator==(const HtmlRunStyle&) const = default;
};

// Writes the tags that give HTML text its style.
class HtmlStyleTags {
 public:
  explicit HtmlStyleTags(HtmlWriter& output) : output_(output) {}

  // The tables of the document. The first face for a number counts. ForgetStyle goes before a change: what
  // was written means another style then.
  void ForgetStyle();
  void AddFace(int number, std::string_view face) { faces_.emplace(number, face); }
  void AddColour(Colour colour) { colours_.push_back(colour); }

  // Closes the tags of another style and opens those of this one, unless it is written already.
  void SwitchStyleTags(const HtmlRunStyle& style);

  void OpenStyleTags(const HtmlRunStyle& style);
  void CloseStyleTags(const HtmlRunStyle& style);

 private:
  void WriteFontTag(const HtmlRunStyle& style);

  HtmlWriter& output_;
  std::optional<HtmlRunStyle> written_;
  std::unordered_map<int, std::string> faces_;
  std::vector<Colour> colours_;
};

// Writes styled text, an RTF document, as an HTML document. Bytes of text become entities as their charset
// allows. False when the input is no RTF: then only the head was written.
bool WriteStyledTextAsHtml(ByteIStream& input, ByteOStream& output, uint8_t charsetCode);

}  // namespace lark
