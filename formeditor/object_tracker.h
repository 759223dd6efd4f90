#pragma once

#include <QPainter>
#include <QRect>

namespace lark {

// A place of a selected element that the mouse can take hold of.
enum class Handle : int {
  kNone = -1,
  kTopLeft = 0,
  kTopRight = 1,
  kBottomRight = 2,
  kBottomLeft = 3,
  kTop = 4,
  kRight = 5,
  kBottom = 6,
  kLeft = 7,
  kInside = 8,
};
inline constexpr int kResizeHandles = 8;

// The edges that a handle moves: -1 the left or top one, 1 the right or bottom one, 0 none of the two. The
// inside moves none.
struct HandleSides {
  int across;
  int down;
};
HandleSides SidesOf(Handle handle);

enum class TrackerBorder {
  kDotted,
  kHatched,  // a broad one to drag the element by: clicks inside go to its text or box
};

// The frame around a selected element, with eight handles that lie outside of it. All in form units.
class ObjectTracker {
 public:
  ObjectTracker(const QRect& bounds, TrackerBorder border) : bounds_(bounds), border_(border) {}

  // With border and handles.
  QRect GetTrueRect() const;
  QRect GetHandleRect(Handle handle) const;
  Handle HitTest(const QPoint& point) const;
  void Draw(QPainter& painter) const;

  static Qt::CursorShape GetHandleCursor(Handle handle);

 private:
  QRect bounds_;
  TrackerBorder border_;
};

}  // namespace lark
