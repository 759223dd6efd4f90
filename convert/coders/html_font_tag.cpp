#include "convert/coders/html_font_tag.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "convert/coders/html_text.h"
#include "convert/coders/tag_scanner.h"
#include "convert/core/conversion_params.h"

namespace lark {
namespace {

constexpr size_t kLongestValue = 256;
constexpr int kNormalSize = 3;  // to which "+1" adds

// The value of an attribute, in double quotes or up to the next white space.
std::string_view TakeValue(std::string_view& rest) {
  SkipToValue(rest);
  const bool quoted = rest.starts_with('"');
  if (quoted) rest.remove_prefix(1);
  std::string_view value = TakeUntil(rest, quoted ? "\"" : "\"\t\n\v\f\r ", kLongestValue);
  if (rest.starts_with('"')) rest.remove_prefix(1);
  return value;
}

// "+1" and "-1" count from the normal size. "2.5" becomes 3, but "-1.5" counts as "-1". None for a text
// without digits.
std::optional<int> ParseHtmlSize(std::string_view text) {
  const char sign = text.starts_with('+') || text.starts_with('-') ? text[0] : '\0';
  if (sign) text.remove_prefix(1);
  if (text.empty() || !IsAsciiDigit(text[0])) return std::nullopt;
  const int whole = std::min(ParseDecimal(text), 100);
  if (sign == '-') return kNormalSize - whole;
  TakeUntil(text, ".");
  const bool hasFraction = text.find_first_of("123456789") != std::string_view::npos;
  return (sign ? kNormalSize : 0) + whole + hasFraction;
}

// The faces of a FACE list, in order. Their characters may be written as "&#233;".
std::vector<std::string> ParseFaces(std::string_view list) {
  std::vector<std::string> faces(1);
  while (!list.empty()) {
    if (list.starts_with("&#") && list.size() > 2 && IsAsciiDigit(list[2])) {
      list.remove_prefix(2);
      std::string_view digits = list.substr(0, std::min<size_t>(list.find_first_not_of("0123456789"), 3));
      list.remove_prefix(digits.size());
      if (list.starts_with(';')) list.remove_prefix(1);
      if (int byte = ParseDecimal(digits) & 0xFF) faces.back().push_back(static_cast<char>(byte));
      continue;
    }
    if (list[0] == ',') {
      faces.emplace_back();
    } else if (list[0] != ' ' || !faces.back().empty()) {
      faces.back().push_back(list[0]);
    }
    list.remove_prefix(1);
  }
  return faces;
}

// The first face of the list that is installed, or else the last one.
int ChooseFace(std::string_view list, uint8_t charsetCode, RtfTables& tables) {
  int number = 0;
  for (const std::string& face : ParseFaces(list)) {
    number = tables.AddFont(face, charsetCode);
    if (FontAvailable(face)) break;
  }
  return number;
}

}  // namespace

void ParseFontTag(std::string_view attributes, uint8_t charsetCode, RtfTables& tables, FontSpec& font) {
  auto takeKeyword = [&](std::string_view keyword) {
    if (!MatchKeyword(attributes, keyword)) return false;
    attributes.remove_prefix(keyword.size());
    return true;
  };
  for (SkipWhiteSpace(attributes); !attributes.empty(); SkipWhiteSpace(attributes)) {
    if (takeKeyword("COLOR")) {
      if (auto colour = ParseColour(TakeValue(attributes))) font.colourIndex = tables.AddColour(*colour);
    } else if (takeKeyword("SIZE")) {
      if (auto size = ParseHtmlSize(TakeValue(attributes))) font.pointSize = PointsFromHtmlSize(*size);
    } else if (takeKeyword("FACE")) {
      font.fontIndex = ChooseFace(TakeValue(attributes), charsetCode, tables);
    } else {
      SkipWord(attributes);
    }
  }
}

}  // namespace lark
