/*
 * Works out the frame around a selected element, paints it and tells which part of it lies under a
 * point. The handles' places are computed from the bounds and a table of sides on each call, so
 * painting and hit testing can't disagree. The bounds are fixed on construction: an element that
 * has moved needs a new tracker.
 */
#include "formeditor/object_tracker.h"

#include "formeditor/form_units.h"

namespace lark {
namespace {

constexpr int kHandleSize = 6;
constexpr QColor kTrackerColor(0x1F, 0x5F, 0xBF);

// Indexed by the value of Handle, so the rows must keep its order: four corners clockwise from the
// top left, then the middles of the edges.
constexpr HandleSides kHandleSides[kResizeHandles] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1},
                                                      {0, -1},  {1, 0},  {0, 1}, {-1, 0}};

// For start 100 and length 50 the handle begins at 94 for side -1, at 122 for side 0 and at 150
// for side 1.
int PlaceHandle(int start, int length, int side) {
  if (side < 0) return start - kHandleSize;
  return side > 0 ? start + length : start + (length - kHandleSize) / 2;
}

}  // namespace

HandleSides SidesOf(Handle handle) {
  const int index = static_cast<int>(handle);
  // kNone (-1) and kInside (8) lie outside the table and move no edge.
  return index >= 0 && index < kResizeHandles ? kHandleSides[index] : HandleSides{0, 0};
}

QRect ObjectTracker::GetTrueRect() const {
  return bounds_.adjusted(-kHandleSize, -kHandleSize, kHandleSize, kHandleSize);
}

QRect ObjectTracker::GetHandleRect(Handle handle) const {
  const HandleSides sides = SidesOf(handle);
  return {PlaceHandle(bounds_.x(), bounds_.width(), sides.across),
          PlaceHandle(bounds_.y(), bounds_.height(), sides.down), kHandleSize, kHandleSize};
}

Handle ObjectTracker::HitTest(const QPoint& point) const {
  // Handles go first, because the hatched frame contains them and would answer kInside. On an
  // element 4 units wide the top handle overlaps the top left one by a column: the corner wins, as
  // it has the lower number.
  for (int i = 0; i < kResizeHandles; ++i) {
    if (GetHandleRect(Handle(i)).contains(point)) return Handle(i);
  }
  // With a dotted border the gaps between the handles are a miss; with a hatched one they belong
  // to the inside.
  const QRect inside = border_ == TrackerBorder::kHatched ? GetTrueRect() : bounds_;
  return inside.contains(point) ? Handle::kInside : Handle::kNone;
}

void ObjectTracker::Draw(QPainter& painter) const {
  painter.save();
  if (border_ == TrackerBorder::kHatched) {
    const QRegion border = QRegion(GetTrueRect()) - bounds_;
    // In pixels of the screen: enlarging the pattern would take longer than all else.
    const QTransform& device = painter.deviceTransform();
    QBrush hatching(kTrackerColor, Qt::BDiagPattern);
    // Undoes the painter's scale: at a zoom of 2 the brush shrinks to 0.5. This counts on a
    // painter that isn't rotated.
    hatching.setTransform(QTransform::fromScale(1 / device.m11(), 1 / device.m22()));
    for (const QRect& side : border) painter.fillRect(side, hatching);
  } else {
    // Width 0 is a cosmetic pen, one pixel wide at any zoom.
    painter.setPen(QPen(kTrackerColor, 0, Qt::DotLine));
    painter.setBrush(Qt::NoBrush);
    // drawRect() strokes one unit past the width: for bounds from 10 to 29 the lines fall on 9 and
    // 30, just outside the element.
    painter.drawRect(bounds_.adjusted(-1, -1, 0, 0));
  }
  for (int i = 0; i < kResizeHandles; ++i) {
    const QRect handle = GetHandleRect(Handle(i));
    painter.fillRect(handle, kTrackerColor);
    painter.fillRect(handle.adjusted(1, 1, -1, -1), Qt::white);
  }
  painter.restore();
}

Qt::CursorShape ObjectTracker::GetHandleCursor(Handle handle) {
  switch (handle) {
    case Handle::kTopLeft:
    case Handle::kBottomRight:
      return Qt::SizeFDiagCursor;
    case Handle::kTopRight:
    case Handle::kBottomLeft:
      return Qt::SizeBDiagCursor;
    case Handle::kTop:
    case Handle::kBottom:
      return Qt::SizeVerCursor;
    case Handle::kLeft:
    case Handle::kRight:
      return Qt::SizeHorCursor;
    case Handle::kInside:
      return Qt::SizeAllCursor;
    default:
      return Qt::ArrowCursor;
  }
}

}  // namespace lark
