#pragma once

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextCursor>
#include <functional>
#include <string>

namespace lark {

// What people type into the editor's fields. Forms hold texts of Windows-1252: the fields take no other
// characters, so that nobody finds question marks in a form that he opens again.

// The text of a field as a form holds it: lines end in CR LF.
std::string FormText(const QString& typed);

// Makes a field of one line refuse such characters.
void TakeFormTextOnly(QLineEdit& field);

// A field of several lines that holds no more than a form's text does.
class FormTextEdit : public QPlainTextEdit {
 public:
  explicit FormTextEdit(QWidget* parent = nullptr);

  // The text in the form's own terms. Setting it is no change by the user.
  std::string Text() const { return FormText(toPlainText()); }
  void SetText(std::string_view formText);
  // What is typed next replaces all that stands here.
  void TakeFocus();

  // Called when the user has changed the text.
  std::function<void()> onEdit;

 private:
  void OnTextChanged();
  QTextCursor SelectWhatCame() const;

  QString before_;  // the text before the last change
  bool isSetting_ = false;
};

}  // namespace lark
