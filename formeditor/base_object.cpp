/*
 * Keeps the rectangle and type of an object on a form, moves and resizes it, and stores it.
 * Changes of the rectangle go through SetBounds, which enforces the minimum size and tells the
 * document which area is affected; MoveTo also marks the document as modified. Deserialize calls
 * SetBounds directly and so leaves out that step.
 */
#include "formeditor/base_object.h"

#include <algorithm>

#include "formeditor/form_file_format.h"
#include "formeditor/form_units.h"
#include "formeditor/forms_doc.h"

namespace lark {

CBaseObject::CBaseObject(CLKFormsDoc& document, ObjectType type, const QSize& minSize,
                         TrackerBorder trackerBorder)
    : document_(document), type_(type), trackerBorder_(trackerBorder), minSize_(minSize) {}

void CBaseObject::SetBounds(const QRect& bounds) {
  const QRect grown(bounds.topLeft(), bounds.size().expandedTo(minSize_));
  if (grown == bounds_) return;
  // Taken before bounds_ changes, because the document is told of the old and the new place
  // together.
  const QRect before = GetTracker().GetTrueRect();
  bounds_ = grown;
  document_.OnObjectChange(*this, before | GetTracker().GetTrueRect());
}

void CBaseObject::MoveTo(const QRect& bounds) {
  if (bounds == bounds_) return;
  SetBounds(bounds);
  document_.SetModifiedFlag();
}

void CBaseObject::MoveHandleTo(Handle handle, const QPoint& point) {
  int left = bounds_.left();
  int top = bounds_.top();
  int right = RightEdge(bounds_);
  int bottom = BottomEdge(bounds_);
  const HandleSides sides = SidesOf(handle);
  // The dragged side stops at the minimum size and the opposite one stays: with right at 50 and a
  // minimum width of 20, a drag to 45 gives min(45, 30) = 30.
  if (sides.across < 0) left = std::min(point.x(), right - minSize_.width());
  if (sides.across > 0) right = std::max(point.x(), left + minSize_.width());
  if (sides.down < 0) top = std::min(point.y(), bottom - minSize_.height());
  if (sides.down > 0) bottom = std::max(point.y(), top + minSize_.height());
  MoveTo(RectOfEdges(left, top, right, bottom));
}

bool CBaseObject::Intersects(const QRect& rectangle, bool isSelected) const {
  const QRect own = isSelected ? GetTracker().GetTrueRect() : bounds_;
  // The rectangle may have been drawn upwards or to the left, so it is normalized before the test.
  return own.intersects(rectangle.normalized());
}

void CBaseObject::Write(BigEndianWriter& file) {
  WriteFrmRect(file, bounds_.translated(0, kFrmTopOffset));
  file.Word(static_cast<uint16_t>(type_));
}

void CBaseObject::Serialize(QDataStream& stream) const {
  // The order and the 16 bits for each edge must match Deserialize.
  for (int edge : {bounds_.left(), bounds_.top(), RightEdge(bounds_), BottomEdge(bounds_)}) {
    stream << static_cast<qint16>(edge);
  }
}

void CBaseObject::Deserialize(QDataStream& stream) {
  qint16 left, top, right, bottom;
  stream >> left >> top >> right >> bottom;
  SetBounds(RectOfEdges(left, top, right, bottom));
}

void CBaseObject::DrawBox(QPainter& painter, const QRect& box, int lineWidth) {
  // White on black would be shorter, but where a printed page is shown small, it covers some of the sides.
  painter.fillRect(box, Qt::white);
  const int across = box.width() - lineWidth;
  const int down = box.height() - lineWidth;
  const QRect sides[] = {box.adjusted(0, 0, 0, -down), box.adjusted(0, down, 0, 0),
                         box.adjusted(0, 0, -across, 0), box.adjusted(across, 0, 0, 0)};
  // With a line thicker than the box, across or down is negative and a side would reach outside,
  // so each is cut to the box.
  for (const QRect& side : sides) painter.fillRect(side & box, Qt::black);
}

void CBaseObject::Changed() { document_.OnObjectChange(*this, GetTracker().GetTrueRect()); }

}  // namespace lark
