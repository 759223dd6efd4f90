/*
 * Implements a field that can show date or time and can have the form's one scroll bar. The bar is
 * no flag of the field: the document's scrollBarField_ points to its owner, so moving the bar and
 * destroying a field must keep that pointer right. The kind can lag behind the text until
 * UpdateFieldKind compares them. Form files hold a short code for date and time fields, while the
 * clipboard holds the kind itself.
 */
#include "formeditor/edit_text.h"

#include <utility>

#include "formeditor/form_file_format.h"
#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/forms_doc.h"
#include "platform/message_box.h"

namespace lark {
namespace {

constexpr QSize kMinSize(16, 16);
constexpr QSize kMinSizeWithScrollBar(32, 28);
constexpr int kScrollBarWidth = 18;

// What date and time fields show, and what form files hold for them.
struct SpecialField {
  FieldKind kind;
  FormString text;
  std::string_view code;
};
constexpr SpecialField kSpecialFields[] = {{FieldKind::kDate, FormString::kDateField, "^D"},
                                           {FieldKind::kTime, FormString::kTimeField, "^T"}};

bool AskToMoveScrollBar() {
  return MessageBox(kNoWindow, LoadString(FormString::kAskMoveScrollBar),
                    LoadString(FormString::kMaximumCaption), kBoxYesNo | kBoxIconQuestion) == kAnswerYes;
}

}  // namespace

CEditText::CEditText(CLKFormsDoc& document, const QRect& bounds)
    : TextObject(document, ObjectType::kEditText, kMinSize, TrackerBorder::kHatched, {}) {
  SetBounds(bounds);
}

CEditText::CEditText(const CEditText& source) : TextObject(source), kind_(source.kind_) {
  UpdateFieldKind();
  // The source may have had the larger minimum of a field with a scroll bar, which the copy lacks.
  SetMinSize(kMinSize);
}

CEditText::~CEditText() {
  // Otherwise the document would go on pointing to a field that is gone.
  if (HasScrollBar()) GetDocument().scrollBarField_ = nullptr;
}

void CEditText::SetText(std::string text) {
  if (text.size() > kMaxTextLength) text.resize(kMaxTextLength);
  TextObject::SetText(std::move(text));
}

FieldKind CEditText::UpdateFieldKind() {
  for (const SpecialField& field : kSpecialFields) {
    // Works in one direction only: a plain field matches no row, so typing "<Date>" into it
    // doesn't make it a date field.
    if (kind_ == field.kind && GetText() != LoadString(field.text)) kind_ = FieldKind::kPlain;
  }
  return kind_;
}

void CEditText::SetFieldKind(FieldKind kind) {
  if (kind == kind_) return;
  kind_ = kind;
  Changed();
}

bool CEditText::HasScrollBar() const { return GetDocument().scrollBarField_ == this; }

void CEditText::SetScrollBar(bool hasScrollBar, bool isQuiet) {
  if (hasScrollBar == HasScrollBar()) return;
  // A reference to the document's own pointer: the call on the old owner below sets it to null,
  // and then this field is entered.
  CEditText*& owner = GetDocument().scrollBarField_;
  if (hasScrollBar && owner) {
    // The other field keeps the bar, and this one stays as it was.
    if (isQuiet || !AskToMoveScrollBar()) return;
    owner->SetScrollBar(false, true);
  }
  owner = hasScrollBar ? this : nullptr;
  SetMinSize(hasScrollBar ? kMinSizeWithScrollBar : kMinSize);
  Changed();
}

QRect CEditText::GetTextRect() const {
  // Of a width of 100 the text gets 92 units, or 74 beside a scroll bar.
  return GetBounds().adjusted(6, 2, HasScrollBar() ? -2 - kScrollBarWidth : -2, 0);
}

void CEditText::Draw(QPainter& painter, DrawTarget target) const {
  const QRect& bounds = GetBounds();
  DrawBox(painter, bounds, 1);
  if (HasScrollBar()) {
    painter.fillRect(RightEdge(bounds) - kScrollBarWidth, bounds.top(), 1, bounds.height(), Qt::black);
  }
  // As the text stands while it is written: a word that is longer than the line goes on in the next one.
  DrawText(painter, target, QTextOption::WrapAtWordBoundaryOrAnywhere);
}

void CEditText::Write(BigEndianWriter& file) {
  TextObject::Write(file);
  WriteStyle(file);
  file.Word(HasScrollBar() ? 1 : 0);
  std::string_view text = GetText();
  // Settled at the time of writing, so a date field whose text was changed is stored with that
  // text and not as a code.
  const FieldKind kind = UpdateFieldKind();
  for (const SpecialField& field : kSpecialFields) {
    if (kind == field.kind) text = field.code;
  }
  WriteFrmText(file, text, kMaxTextLength);
}

void CEditText::Read(BigEndianReader& file) {
  ReadStyle(file);
  // Quiet, so that reading a file asks nothing; if several records claim the bar, the field that
  // has it already keeps it.
  SetScrollBar(file.Word() != 0, true);
  std::string text = ReadFrmText(file);
  for (const SpecialField& field : kSpecialFields) {
    if (text != field.code) continue;
    kind_ = field.kind;
    text = LoadString(field.text);
    break;
  }
  SetText(std::move(text));
}

void CEditText::Serialize(QDataStream& stream) const {
  TextObject::Serialize(stream);
  stream << static_cast<quint8>(kind_) << HasScrollBar();
}

void CEditText::Deserialize(QDataStream& stream) {
  TextObject::Deserialize(stream);
  quint8 kind = 0;
  bool hasScrollBar = false;
  stream >> kind >> hasScrollBar;
  if (kind > static_cast<quint8>(FieldKind::kPlain)) stream.setStatus(QDataStream::ReadCorruptData);
  kind_ = static_cast<FieldKind>(kind);
  // A pasted field gets the bar only if no other field of the form has it.
  SetScrollBar(hasScrollBar, true);
}

}  // namespace lark
