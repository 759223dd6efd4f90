#pragma once

#include <QRect>
#include <cstdint>

namespace lark {

// Forms are measured in pixels of a screen with 96 of them to the inch, whatever the screen is; x grows to
// the right and y downward from the page's corner. Form files hold the same numbers.
inline constexpr int kFormUnitsPerInch = 96;
inline constexpr int kPointsPerInch = 72;  // of type

// A rectangle covers its left and top edge, but not its right and bottom edge: these are the operations to
// use, as QRect::right() and bottom() answer the last covered pixel. Edges may stand in the wrong order.
inline QRect RectOfEdges(int left, int top, int right, int bottom) {
  return {left, top, right - left, bottom - top};
}
inline int RightEdge(const QRect& rectangle) { return rectangle.x() + rectangle.width(); }
inline int BottomEdge(const QRect& rectangle) { return rectangle.y() + rectangle.height(); }

// value * numerator / denominator, rounded to the nearest. For positive denominators.
inline int MulDiv(int value, int numerator, int denominator) {
  const int64_t product = int64_t{value} * numerator;
  const int64_t half = product < 0 ? -denominator / 2 : denominator / 2;
  return static_cast<int>((product + half) / denominator);
}

}  // namespace lark
