/*
 * Turns text/enriched into RTF in one pass over the input. Characters come through
 * ReadEnrichedChar, which folds line ends with the help of the previous character; text goes
 * straight to the body, and a "<" starts a tag that becomes a control word. Fonts and colours are
 * first entered in the document's tables, and the body then refers to them by number. An unknown
 * tag only clears the flag that Convert returns, so reading goes on to the end.
 */
#include <algorithm>
#include <string_view>

#include "convert/coders/rtf_document.h"
#include "convert/coders/tag_scanner.h"

namespace lark {
namespace {

constexpr int kSizeStep = 2;
constexpr int kSmallestSize = 8;
constexpr int kLargestSize = 1638;  // RTF counts half-points in 16 bits

struct StyleTag {
  std::string_view name;
  std::string_view control;
};
// An empty control still lets its tag count as understood.
constexpr StyleTag kStyleTags[] = {
    {"EXCERPT", ""},    {"/EXCERPT", ""},     {"BOLD", "\\b "},       {"/BOLD", "\\b0 "},
    {"ITALIC", "\\i "}, {"/ITALIC", "\\i0 "}, {"UNDERLINE", "\\ul "}, {"/UNDERLINE", "\\ulnone "},
};

class EnrichedReader {
 public:
  EnrichedReader(ByteIStream& input, uint8_t charsetCode, RtfDocument& document)
      : input_(input), charsetCode_(charsetCode), tables_(document.tables), body_(document.body) {}

  bool Convert() {
    uint8_t character;
    while (ReadEnrichedChar(input_, character, previous_)) {
      if (character == '<') {
        ReadTag();
      } else if (character == '\r') {
        // A lone line end arrives as a blank, and of several in a row one is dropped: three give
        // two paragraphs.
        body_.PutControl("\\par \r\n");
      } else {
        body_.PutChar(character);
      }
    }
    return understood_;
  }

 private:
  void ReadTag() {
    uint8_t first;
    if (!ReadEnrichedChar(input_, first, previous_)) return;
    if (first == '<') return body_.PutChar(first);  // "<<" stands for the character
    // No tag comes back when the input ends inside it or it grows too long. What follows is then
    // read as text, and the result stays true.
    auto tag = ReadTagText(input_, first);
    if (!tag) return;
    // The tag's bytes bypassed ReadEnrichedChar, so its memory must be set by hand, or a line end
    // after the tag would be judged by an older character.
    previous_ = '>';
    HandleTag(*tag);
  }

  void HandleTag(std::string_view tag) {
    for (const StyleTag& style : kStyleTags) {
      if (MatchKeyword(tag, style.name)) return body_.PutControl(style.control);
    }
    // An end tag steps back from the current size; no stack of sizes is kept.
    if (MatchKeyword(tag, "BIGGER") || MatchKeyword(tag, "/SMALLER")) {
      SetSize(size_ + kSizeStep);
    } else if (MatchKeyword(tag, "SMALLER") || MatchKeyword(tag, "/BIGGER")) {
      SetSize(size_ - kSizeStep);
    } else if (MatchKeyword(tag, "FONTFAMILY")) {
      if (auto face = ReadParam()) body_.PutControl("\\f", tables_.AddFont(*face, charsetCode_));
    } else if (MatchKeyword(tag, "COLOR")) {
      if (auto name = ReadParam()) SetColour(*name);
    } else if (MatchKeyword(tag, "/COLOR")) {
      // Entry 0 of an RTF colour table is the default colour.
      body_.PutControl("\\cf", 0);
    } else {
      // For "<indent><param>left</param>b" the first tag clears the flag, then "param" arrives as
      // a tag of its own and "left" is dropped.
      understood_ = false;
      // The parameter of a tag that wasn't understood is no text.
      if (MatchKeyword(tag, "PARAM") && ReadParamValue(input_)) previous_ = '>';
    }
  }

  std::optional<std::string> ReadParam() {
    if (!ReadParamOpen(input_)) return std::nullopt;
    auto value = ReadParamValue(input_);
    if (value) previous_ = '>';
    return value;
  }

  // RTF wants half-points: from 12 points one step up gives 14, written as \fs28. The clamp holds
  // at 8, so a third "smaller" repeats \fs16.
  void SetSize(int points) {
    size_ = std::clamp(points, kSmallestSize, kLargestSize);
    body_.PutControl("\\fs", 2 * size_);
  }

  void SetColour(std::string_view name) {
    // Here green is the brightest one, unlike in HTML.
    constexpr Colour kGreen = {0x00, 0xFF, 0x00};
    // A colour that can't be parsed, such as "#12", writes nothing, and the current one goes on.
    auto colour = EqualNoCase(name, "green") ? kGreen : ParseColour(name);
    if (colour) body_.PutControl("\\cf", tables_.AddColour(*colour));
  }

  ByteIStream& input_;
  const uint8_t charsetCode_;
  RtfTables& tables_;
  RtfBody& body_;
  uint8_t previous_ = 0;  // for ReadEnrichedChar
  int size_ = FontSpec().pointSize;
  bool understood_ = true;
};

}  // namespace

// Each part gets a new reader, so sizes and line-end state start afresh.
bool ConvertEnriched(ByteIStream& input, uint8_t charsetCode, RtfDocument& document) {
  return EnrichedReader(input, charsetCode, document).Convert();
}

}  // namespace lark
