/*
 * Keeps one set of style tags open in the HTML output and replaces it when the style changes.
 * SwitchStyleTags writes nothing for the style that is already open; otherwise it closes the old
 * tags, opens the new ones and records the style in written_. ForgetStyle closes by that record,
 * so text after the last run needs a call of it.
 */
#include "convert/coders/html_style_tags.h"

#include <algorithm>

#include "convert/coders/charset_registry.h"
#include "convert/coders/html_entities.h"

namespace lark {
namespace {

std::string QuotedText(std::string_view text) {
  std::string quoted = "\"";
  for (uint8_t byte : text) {
    std::string_view character = HtmlCharText(byte, kCharsetUnknown);
    quoted += character;
    // Entities come without their semicolon; a byte that stands for itself has size 1, and NUL
    // adds nothing.
    if (character.size() > 1) quoted += ';';
  }
  return quoted + '"';
}

std::string ColourText(Colour colour) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text = "#";
  for (uint8_t component : {colour.red, colour.green, colour.blue}) {
    text += kDigits[component >> 4];
    text += kDigits[component & 15];
  }
  return text;
}

}  // namespace

void HtmlStyleTags::ForgetStyle() {
  if (written_) CloseStyleTags(*written_);
  written_.reset();
}

void HtmlStyleTags::SwitchStyleTags(const HtmlRunStyle& style) {
  if (written_ == style) return;
  ForgetStyle();
  OpenStyleTags(style);
  written_ = style;
}

void HtmlStyleTags::OpenStyleTags(const HtmlRunStyle& style) {
  WriteFontTag(style);
  if (style.bold) output_.WriteHtmlString("<B>");
  if (style.italic) output_.WriteHtmlString("<I>");
  if (style.underline) output_.WriteHtmlString("<U>");
}

// The reverse of the opening order, so that the tags nest.
void HtmlStyleTags::CloseStyleTags(const HtmlRunStyle& style) {
  if (style.underline) output_.WriteHtmlString("</U>");
  if (style.italic) output_.WriteHtmlString("</I>");
  if (style.bold) output_.WriteHtmlString("</B>");
  output_.WriteHtmlString("</FONT>");
}

void HtmlStyleTags::WriteFontTag(const HtmlRunStyle& style) {
  std::string tag = "<FONT";
  if (auto face = faces_.find(style.font); face != faces_.end()) tag += " FACE=" + QuotedText(face->second);
  // Without the limit a size of 256 would wrap to 0 and come out as the smallest.
  tag += " SIZE=" + std::to_string(HtmlSizeFromPoints(static_cast<uint8_t>(std::min(style.size, 255))));
  const auto colour = static_cast<size_t>(style.colour);
  if (colour < colours_.size()) tag += " COLOR=\"" + ColourText(colours_[colour]) + '"';
  output_.WriteHtmlString(tag + '>');
}

}  // namespace lark
