/*
 * Holds an element's text and its style, and carries both into painting, the style record of a
 * form file and the clipboard stream. WriteStyle and ReadStyle go through the same eight bytes:
 * three words, a byte of flags and a zero. Serialize and Deserialize both begin with the base
 * class, then text, then style, and must keep that order. SetText reports a change only if the
 * text differs.
 */
#include "formeditor/text_object.h"

#include <utility>

#include "formeditor/clipboard_values.h"
#include "formeditor/form_units.h"

namespace lark {
namespace {

constexpr int kTabStopDistance = 80;  // as in Qt's own text fields

enum StyleBits : uint8_t { kBold = 1, kItalic = 2, kUnderline = 4 };

// Files hold the size in form units: rounded down when written and up when read, it comes back unchanged.
int ToStoredSize(int points) { return points * kFormUnitsPerInch / kPointsPerInch; }
// Adding the divisor less one makes the whole-number division round up. The round trip holds as
// long as an inch has at least as many form units as points.
int FromStoredSize(int size) { return (size * kPointsPerInch + kFormUnitsPerInch - 1) / kFormUnitsPerInch; }

}  // namespace

TextObject::TextObject(CLKFormsDoc& document, ObjectType type, const QSize& minSize,
                       TrackerBorder trackerBorder, std::string text)
    : CBaseObject(document, type, minSize, trackerBorder), text_(std::move(text)), style_(*this) {}

// The style is bound to the new element, so that changes to the copy are reported for the copy and
// not for its source.
TextObject::TextObject(const TextObject& source)
    : CBaseObject(source), text_(source.text_), style_(*this, source.style_) {}

void TextObject::SetText(std::string text) {
  if (text == text_) return;
  text_ = std::move(text);
  Changed();
}

void TextObject::DrawText(QPainter& painter, DrawTarget target, QTextOption::WrapMode wrapMode) const {
  QTextOption option(target == DrawTarget::kScreen ? style_.GetQtAlignment() : Qt::AlignLeft);
  option.setWrapMode(wrapMode);
  option.setTabStopDistance(kTabStopDistance);
  // Pen and font are put back by restore, so that whatever is painted next doesn't inherit them.
  painter.save();
  painter.setPen(Qt::black);
  painter.setFont(style_.GetFont());
  painter.drawText(QRectF(GetTextRect()), FieldText(text_), option);
  painter.restore();
}

void TextObject::WriteStyle(BigEndianWriter& file) const {
  file.Word(static_cast<uint16_t>(style_.GetAlignment()));
  file.Word(style_.GetFontNumber());
  file.Word(static_cast<uint16_t>(ToStoredSize(style_.GetPointSize())));
  file.Byte((style_.IsBold() ? kBold : 0) | (style_.IsItalic() ? kItalic : 0) |
            (style_.IsUnderline() ? kUnderline : 0));
  file.Byte(0);
}

void TextObject::ReadStyle(BigEndianReader& file) {
  // kRight is -1 and is written as 0xFFFF; the low byte 0xFF becomes -1 again in the enum's
  // int8_t.
  style_.SetAlignment(static_cast<TextAlignment>(file.Word() & 0xFF));
  const uint16_t fontNumber = file.Word();
  const uint16_t size = file.Word();
  style_.SetFontByNumber(fontNumber, size);
  // 0 leaves the size to the reader.
  if (size != 0) style_.SetPointSize(FromStoredSize(size));
  const uint8_t bits = file.Byte();
  style_.SetBold(bits & kBold);
  style_.SetItalic(bits & kItalic);
  style_.SetUnderline(bits & kUnderline);
  file.Skip(1);
}

void TextObject::Serialize(QDataStream& stream) const {
  CBaseObject::Serialize(stream);
  WriteClipboardText(stream, text_);
  style_.Serialize(stream);
}

void TextObject::Deserialize(QDataStream& stream) {
  CBaseObject::Deserialize(stream);
  // SetText is virtual: a derived class that overrides it also gets the text that comes from the
  // clipboard.
  SetText(ReadClipboardText(stream));
  style_.Deserialize(stream);
}

}  // namespace lark
