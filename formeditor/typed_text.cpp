#include "formeditor/typed_text.h"

#include <QScrollBar>
#include <QValidator>
#include <algorithm>

#include "formeditor/text_object.h"
#include "platform/desktop/display_text.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

bool CanBeInForms(QChar character) {
  return !character.isSurrogate() &&
         DisplayText(Utf8ToWindows(QString(character).toStdString())) == character;
}

// The start of the text that forms can hold, in at most `room` bytes.
QString Fitting(const QString& text, size_t room) {
  QString fitting;
  for (const QChar character : text) {
    if (!CanBeInForms(character)) continue;
    const size_t size = character == '\n' ? 2 : 1;
    if (size > room) break;
    room -= size;
    fitting += character;
  }
  return fitting;
}

class FormTextValidator : public QValidator {
 public:
  using QValidator::QValidator;

  State validate(QString& text, int&) const override {
    text.replace('\n', ' ');  // as the field shows it
    return std::ranges::all_of(text, CanBeInForms) ? Acceptable : Invalid;
  }
};

}  // namespace

std::string FormText(const QString& typed) {
  QString text = typed;
  return Utf8ToWindows(text.replace("\n", "\r\n").toStdString());
}

void TakeFormTextOnly(QLineEdit& field) { field.setValidator(new FormTextValidator(&field)); }

FormTextEdit::FormTextEdit(QWidget* parent) : QPlainTextEdit(parent) {
  setTabChangesFocus(true);
  connect(this, &QPlainTextEdit::textChanged, [this] { OnTextChanged(); });
  // The blank that ends a line may lie beyond the field's edge: Qt would scroll the whole text to show it.
  connect(horizontalScrollBar(), &QScrollBar::valueChanged, [this] { horizontalScrollBar()->setValue(0); });
}

void FormTextEdit::SetText(std::string_view formText) {
  if (Text() == formText) return;
  isSetting_ = true;
  setPlainText(FieldText(formText));
  before_ = toPlainText();
  isSetting_ = false;
}

void FormTextEdit::TakeFocus() {
  setFocus();
  selectAll();
}

// What came ends at the caret. Qt's own report of a change may include text that was there before.
QTextCursor FormTextEdit::SelectWhatCame() const {
  const QString text = toPlainText();
  const QStringView behind = QStringView(text).mid(textCursor().position());
  const auto kept =
      std::mismatch(behind.rbegin(), behind.rend(), before_.rbegin(), before_.rend()).first - behind.rbegin();
  const auto end = text.end() - kept;
  const auto start = std::mismatch(text.begin(), end, before_.begin(), before_.end() - kept).first;
  QTextCursor cursor(document());
  cursor.setPosition(static_cast<int>(start - text.begin()));
  cursor.setPosition(static_cast<int>(end - text.begin()), QTextCursor::KeepAnchor);
  return cursor;
}

// However the characters came (keys, an input method, the clipboard, the mouse): of what came, the form keeps
// what it can hold.
void FormTextEdit::OnTextChanged() {
  if (isSetting_) return;
  isSetting_ = true;
  QTextCursor cursor = SelectWhatCame();
  const QString typed = cursor.selectedText().replace(QChar::ParagraphSeparator, '\n');
  const size_t others = Text().size() - FormText(typed).size();
  const QString kept =
      Fitting(typed, TextObject::kMaxTextLength - std::min(TextObject::kMaxTextLength, others));
  if (kept != typed) {
    cursor.joinPreviousEditBlock();
    cursor.insertText(kept);
    cursor.endEditBlock();
  }
  before_ = toPlainText();
  isSetting_ = false;
  if (onEdit) onEdit();
}

}  // namespace lark
