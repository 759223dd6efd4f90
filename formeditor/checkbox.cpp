/*
 * Draws and stores a tick box with its label. Both rectangles are worked out from the bounds at
 * each call, so nothing has to be adjusted when the element moves. The setters report a change
 * only if the value differs, and Read goes through them. Each reading method must take the state
 * before the label, as its writing counterpart puts them.
 */
#include "formeditor/checkbox.h"

#include <utility>

#include "formeditor/clipboard_values.h"
#include "formeditor/form_file_format.h"
#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/text_object.h"

namespace lark {
namespace {

constexpr QSize kMinSize(14, 16);
constexpr int kBoxSize = 11;
constexpr size_t kMaxStoredLabel = 254;

}  // namespace

CCheckbox::CCheckbox(CLKFormsDoc& document, const QRect& bounds)
    : CBaseObject(document, ObjectType::kCheckbox, kMinSize, TrackerBorder::kHatched),
      label_(LoadString(FormString::kNewText)) {
  SetBounds(bounds);
}

void CCheckbox::SetChecked(bool isChecked) {
  if (isChecked == isChecked_) return;
  isChecked_ = isChecked;
  Changed();
}

void CCheckbox::SetLabel(std::string label) {
  if (label == label_) return;
  label_ = std::move(label);
  Changed();
}

QRect CCheckbox::GetBoxRect() const {
  const QRect& bounds = GetBounds();
  // Centred in height, rounded down: in bounds of (0, 0, 100, 20) the box stands at (1, 4).
  return {bounds.left() + 1, bounds.top() + (bounds.height() - kBoxSize) / 2, kBoxSize, kBoxSize};
}

QRect CCheckbox::GetLabelRect() const {
  const QRect& bounds = GetBounds();
  // In the same bounds the label begins at (18, 1), so it follows the box when the height changes.
  return RectOfEdges(bounds.left() + 18, GetBoxRect().top() - 3, RightEdge(bounds), BottomEdge(bounds));
}

QFont CCheckbox::GetLabelFont() {
  return MakeFormFont(LoadString(FormString::kDefaultFace), kDefaultPointSize);
}

void CCheckbox::Draw(QPainter& painter, DrawTarget target) const {
  const QRect box = GetBoxRect();
  // The white ground keeps the label legible over whatever lies behind it.
  painter.fillRect(GetBounds(), Qt::white);
  DrawBox(painter, box, 1);
  painter.save();
  if (isChecked_ && target == DrawTarget::kScreen) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::black, 1.6));
    const QPointF tick[] = {{2.5, 5.5}, {4.5, 8}, {8.5, 3}};
    // The tick's points count from the corner of the box. The shift is taken back afterwards
    // because the label is placed in form units.
    painter.translate(box.topLeft());
    painter.drawPolyline(tick, std::size(tick));
    painter.translate(-box.topLeft());
  }
  painter.setPen(Qt::black);
  painter.setFont(GetLabelFont());
  painter.drawText(GetLabelRect(), Qt::TextSingleLine, FieldText(label_));
  painter.restore();
}

void CCheckbox::Write(BigEndianWriter& file) {
  CBaseObject::Write(file);
  file.Word(isChecked_ ? 1 : 0);
  WriteFrmText(file, label_, kMaxStoredLabel);
}

void CCheckbox::Read(BigEndianReader& file) {
  SetChecked(file.Word() != 0);
  SetLabel(ReadFrmText(file));
}

void CCheckbox::Serialize(QDataStream& stream) const {
  CBaseObject::Serialize(stream);
  stream << isChecked_;
  WriteClipboardText(stream, label_);
}

void CCheckbox::Deserialize(QDataStream& stream) {
  CBaseObject::Deserialize(stream);
  stream >> isChecked_;
  SetLabel(ReadClipboardText(stream));
}

}  // namespace lark
