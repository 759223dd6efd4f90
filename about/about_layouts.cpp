/*
 * Holds the fixed arrangements of the box, finds one by its number and scales rectangles to the
 * font. The table is static, so a pointer to a layout stays valid after the search.
 */
#include "about/about_layouts.h"

#include <algorithm>

namespace lark {
namespace {

// Each version row must be wider than the 36 units that AddVersion takes from it for the label.
const AboutLayout kLayouts[] = {
    {.number = 102,
     .size = {294, 189},
     .banner = {0, 0, 294, 45},
     .emblem = {234, 53, 52, 48},
     .versionLabel = "Version",
     .version = {10, 55, 214, 10},
     .about = {10, 69, 214, 30},
     .notes = {8, 105, 278, 59},
     .ok = {236, 170, 50, 14}},
    {.number = 103,
     .size = {260, 205},
     .banner = {0, 165, 260, 40},
     .emblem = {10, 8, 52, 48},
     .versionLabel = "Version",
     .version = {72, 10, 120, 10},
     .about = {72, 24, 180, 30},
     .notes = {8, 62, 244, 78},
     .ok = {202, 145, 50, 14}},
    {.number = 104,
     .size = {279, 193},
     .banner = {0, 0, 279, 43},
     .emblem = {10, 51, 52, 48},
     .versionLabel = "Version:",
     .version = {72, 53, 199, 10},
     .about = {72, 67, 199, 30},
     .notes = {8, 105, 263, 63},
     .ok = {221, 174, 50, 14}},
};

}  // namespace

const AboutLayout* FindAboutLayout(uint32_t number) {
  const auto layout = std::find_if(std::begin(kLayouts), std::end(kLayouts),
                                   [number](const AboutLayout& one) { return one.number == number; });
  return layout == std::end(kLayouts) ? nullptr : layout;
}

QRect ToScreen(const QRect& units, int lineHeight) {
  // A line height of 16 gives 2 points down and about 1.85 across, so the 279 by 193 units of
  // layout 104 become 515 by 386 points. An emblem of 52 by 48 comes out square, as 52 * 12 / 13
  // is 48.
  const qreal down = lineHeight / 8.0;
  const qreal across = down * 12 / 13;
  return QRectF(units.x() * across, units.y() * down, units.width() * across, units.height() * down).toRect();
}

}  // namespace lark
