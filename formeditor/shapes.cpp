/*
 * Draws lines, rectangles, rounded rectangles and ellipses, and turns them into file records and
 * back. A line keeps its direction in the proportions of its bounds, which SetBounds brings to a
 * fixed thickness. For closed shapes the class itself is the form: Write stores its corner value,
 * and FromRecord picks the class by that value. Line widths are kept as they were set and are
 * limited when drawing.
 */
#include "formeditor/shapes.h"

#include <algorithm>

#include "formeditor/form_units.h"

namespace lark {
namespace {

constexpr QSize kMinSize(4, 4);
constexpr int kLineThickness = 8;  // of a line's bounds
constexpr int kCornerRadius = 8;
// Corner value 0 is a rectangle, 100 and more an ellipse, anything else a rounded rectangle. The
// values 0, 16 and 100 that the classes write thus lead back to the same class.
constexpr int kSmallestEllipseCorner = 100;

// Prepares an outline that lies inside the bounds, and answers where its middle runs.
QRectF SetOutline(QPainter& painter, const QRect& bounds, int lineWidth) {
  // A pen paints half its width to either side of its path, so the path is moved inwards by that
  // half. The width is held to half the shorter side: in bounds of 100 by 10, a width of 8 becomes
  // 5 and the path moves by 2.5.
  const double width = std::min(lineWidth, std::min(bounds.width(), bounds.height()) / 2);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(Qt::black, width));
  painter.setBrush(Qt::white);
  return QRectF(bounds).adjusted(width / 2, width / 2, -width / 2, -width / 2);
}

}  // namespace

CShape::CShape(CLKFormsDoc& document, ObjectType type)
    : CBaseObject(document, type, kMinSize, TrackerBorder::kDotted) {}

void CShape::SetLineWidth(int width) {
  if (width == lineWidth_) return;
  lineWidth_ = width;
  Changed();
}

void CShape::Serialize(QDataStream& stream) const {
  CBaseObject::Serialize(stream);
  stream << static_cast<qint16>(lineWidth_);
}

void CShape::Deserialize(QDataStream& stream) {
  CBaseObject::Deserialize(stream);
  qint16 width = 0;
  stream >> width;
  SetLineWidth(width);
}

CLineShape::CLineShape(CLKFormsDoc& document, const QRect& bounds) : CShape(document, ObjectType::kLine) {
  SetBounds(bounds);
}

bool CLineShape::IsVertical() const { return GetBounds().height() > GetBounds().width(); }

void CLineShape::SetBounds(const QRect& bounds) {
  // Bounds drawn upwards or to the left have negative sizes, which would spoil the comparison.
  // Then 100 by 30 becomes 100 by 8, and 30 by 100 becomes 8 by 100; a square becomes horizontal.
  QRect line = bounds.normalized();
  if (line.height() <= line.width()) {
    line.setHeight(kLineThickness);
  } else {
    line.setWidth(kLineThickness);
  }
  CShape::SetBounds(line);
}

void CLineShape::Draw(QPainter& painter, DrawTarget) const {
  QRect line = GetBounds();
  if (IsVertical()) {
    line.setWidth(DrawnLineWidth());
  } else {
    line.setHeight(DrawnLineWidth());
  }
  painter.fillRect(line, Qt::black);
}

void CLineShape::Write(BigEndianWriter& file) {
  CShape::Write(file);
  file.Word(static_cast<uint16_t>(GetLineWidth()));
  file.Word(IsVertical() ? 1 : 0);
}

// The bounds are in place before this is called; the record goes on with the line width and the
// direction, as Write puts them.
void CLineShape::Read(BigEndianReader& file) {
  SetLineWidth(static_cast<int16_t>(file.Word()));
  const int orientation = file.Word() & 0xFF;
  QRect line = GetBounds();
  // A height just below the width makes SetBounds see a horizontal line: 8 by 100 becomes 8 by 7,
  // then 8 by 8, which isn't vertical.
  if (orientation == 0 && IsVertical()) line.setHeight(line.width() - 1);
  if (orientation == 1 && !IsVertical()) line.setWidth(line.height() - 1);
  SetBounds(line);
}

CClosedShape::CClosedShape(CLKFormsDoc& document, const QRect& bounds)
    : CShape(document, ObjectType::kShape) {
  SetBounds(bounds);
}

std::unique_ptr<CClosedShape> CClosedShape::FromRecord(CLKFormsDoc& document, const QRect& bounds,
                                                       BigEndianReader& file) {
  // Both words are read first, since the corner value decides which class to create.
  const auto lineWidth = static_cast<int16_t>(file.Word());
  const auto corner = static_cast<int16_t>(file.Word());
  std::unique_ptr<CClosedShape> shape;
  if (corner == 0) {
    shape = std::make_unique<CRectangleShape>(document, bounds);
  } else if (corner >= kSmallestEllipseCorner) {
    shape = std::make_unique<CEllipseShape>(document, bounds);
  } else {
    shape = std::make_unique<CRoundRectangleShape>(document, bounds);
  }
  shape->SetLineWidth(lineWidth);
  return shape;
}

void CClosedShape::Write(BigEndianWriter& file) {
  CShape::Write(file);
  file.Word(static_cast<uint16_t>(GetLineWidth()));
  file.Word(GetCornerValue());
}

void CRectangleShape::Draw(QPainter& painter, DrawTarget) const {
  DrawBox(painter, GetBounds(), DrawnLineWidth());
}

void CRoundRectangleShape::Draw(QPainter& painter, DrawTarget) const {
  // SetOutline changes pen, brush and render hint, which mustn't reach the next element.
  painter.save();
  const QRectF outline = SetOutline(painter, GetBounds(), DrawnLineWidth());
  // The radius of 8 is meant for the outer edge, and the path runs half a pen further in: a pen of
  // 2 gives 7. From 16 on the corners of the path are square.
  const double radius = std::max(kCornerRadius - painter.pen().widthF() / 2, 0.0);
  painter.drawRoundedRect(outline, radius, radius);
  painter.restore();
}

void CEllipseShape::Draw(QPainter& painter, DrawTarget) const {
  painter.save();
  painter.drawEllipse(SetOutline(painter, GetBounds(), DrawnLineWidth()));
  painter.restore();
}

}  // namespace lark
