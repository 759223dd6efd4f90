#include "formeditor/typed_text.h"

#include <QScrollBar>
#include <QTextCursor>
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
  connect(document(), &QTextDocument::contentsChange, [this](int position, int, int added) {
    changedAt_ = position;
    added_ = added;
  });
  connect(this, &QPlainTextEdit::textChanged, [this] { OnTextChanged(); });
  // Lines end at the field's edge, but for the blank behind them: Qt would move the whole text to show it.
  connect(horizontalScrollBar(), &QScrollBar::valueChanged, [this] { horizontalScrollBar()->setValue(0); });
}

void FormTextEdit::SetText(std::string_view formText) {
  if (Text() == formText) return;
  isSetting_ = true;
  setPlainText(FieldText(formText));
  isSetting_ = false;
}

void FormTextEdit::TakeFocus() {
  setFocus();
  selectAll();
}

// However the characters came (keys, an input method, the clipboard, the mouse): of what came, the form keeps
// what it can hold.
void FormTextEdit::OnTextChanged() {
  if (isSetting_) return;
  isSetting_ = true;
  QTextCursor cursor(document());
  cursor.setPosition(changedAt_);
  cursor.setPosition(std::min(changedAt_ + added_, document()->characterCount() - 1),
                     QTextCursor::KeepAnchor);
  const QString typed = cursor.selectedText().replace(QChar::ParagraphSeparator, '\n');
  const size_t others = Text().size() - FormText(typed).size();
  const QString kept =
      Fitting(typed, TextObject::kMaxTextLength - std::min(TextObject::kMaxTextLength, others));
  if (kept != typed) {
    cursor.joinPreviousEditBlock();
    cursor.insertText(kept);
    cursor.endEditBlock();
  }
  isSetting_ = false;
  if (onEdit) onEdit();
}

}  // namespace lark
