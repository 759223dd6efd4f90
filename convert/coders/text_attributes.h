#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// The style that a caller wishes for converted text. The converters take only the font from it: size and
// colour follow the format of the text.
class TextAttributes {
 public:
  // An empty name stands for the default font.
  void SetFontName(std::string_view name);
  const std::string& GetFontName() const { return fontName_; }

  uint8_t style = 0;
  uint8_t size = 10;  // points
  uint16_t red = 0, green = 0, blue = 0;

 private:
  static constexpr std::string_view kDefaultFont = "Arial";

  std::string fontName_{kDefaultFont};
};

// The format of a run of converted text; font and colour are numbers of the document's tables.
struct FontSpec {
  int fontIndex = 0;
  int pointSize = 12;  // HTML size 3
  int colourIndex = 0;

  bool operator==(const FontSpec&) const = default;
};

}  // namespace lark
