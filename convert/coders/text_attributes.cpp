/*
 * Normalizes a wished font name: empty or any casing of the default becomes "Arial".
 */
#include "convert/coders/text_attributes.h"

#include "convert/coders/tag_scanner.h"

namespace lark {

void TextAttributes::SetFontName(std::string_view name) {
  const bool isDefault = name.empty() || EqualNoCase(name, kDefaultFont);
  fontName_ = isDefault ? kDefaultFont : name;
}

}  // namespace lark
