#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace lark {

// Whether two names stand for one typeface: the letters A to Z may differ in case.
bool AreSameFaces(std::string_view a, std::string_view b);

// Form files name typefaces by numbers.
class CMappedFontManager {
 public:
  // A number that nobody gave is "Arial" when `storedSize` is one of the common sizes.
  static std::optional<std::string_view> FaceNameForNumber(uint16_t number, uint16_t storedSize);

  static std::optional<uint16_t> NumberForFaceName(std::string_view face);
};

}  // namespace lark
