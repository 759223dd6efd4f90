/*
 * Draws a label as wrapped text on a white ground, and stores it as the common part, the style and
 * the text, in that order.
 */
#include "formeditor/static_text.h"

#include "formeditor/form_file_format.h"
#include "formeditor/form_texts.h"

namespace lark {
namespace {

constexpr QSize kMinSize(16, 16);
// The limit that Write passes on for the text in the file; the element itself isn't held to it
// here.
constexpr size_t kMaxStoredText = 254;

}  // namespace

CStaticText::CStaticText(CLKFormsDoc& document, const QRect& bounds)
    : TextObject(document, ObjectType::kStaticText, kMinSize, TrackerBorder::kDotted,
                 LoadString(FormString::kNewText)) {
  SetBounds(bounds);
}

void CStaticText::Draw(QPainter& painter, DrawTarget target) const {
  painter.fillRect(GetBounds(), Qt::white);
  DrawText(painter, target, QTextOption::WordWrap);
}

void CStaticText::Write(BigEndianWriter& file) {
  TextObject::Write(file);
  WriteStyle(file);
  WriteFrmText(file, GetText(), kMaxStoredText);
}

void CStaticText::Read(BigEndianReader& file) {
  // The common part must have been read already, so that the style comes next.
  ReadStyle(file);
  SetText(ReadFrmText(file));
}

}  // namespace lark
