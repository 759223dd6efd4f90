#pragma once

#include <QComboBox>
#include <QToolBar>
#include <optional>

#include "formeditor/selected_object_list.h"

namespace lark {

// A list with a field to type in. What the user types or chooses counts when he leaves the field or presses
// Return; Escape brings back what was there.
class CLocalComboBox : public QComboBox {
  Q_OBJECT

 public:
  explicit CLocalComboBox(int textLimit);

  void SetTheText(const QString& text);

 signals:
  void Entered();
  void Left(Qt::FocusReason reason);
  // The user wants his text to count.
  void Committed();
  // The user is done with the field: the form gets the focus back.
  void Returned();

 protected:
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  bool eventFilter(QObject* list, QEvent* event) override;
  // What Escape does.
  void DropText();

 private:
  bool OnKey(int key, Qt::KeyboardModifiers modifiers);
  void Commit();

  bool isEdited_ = false;
};

// Typefaces that form files have numbers for.
class CFontComboBox : public CLocalComboBox {
 public:
  CFontComboBox();
  // The start of a listed name stands for the whole name. Empty: nothing is to change.
  std::string Face();
};

class CSizeComboBox : public CLocalComboBox {
 public:
  CSizeComboBox();
  void showPopup() override;
  // The sizes on offer depend on the face.
  void SetFace(const QString& face) { face_ = face; }
  // In twentieths of a point; none when nothing is to change. The user is told what is wrong with his text.
  std::optional<int> GetTwipSize() const;

 private:
  QString face_;
};

// The "Styles" bar: face and size of the selected texts. The main frame adds the buttons.
class CStyleBar : public QToolBar {
  Q_OBJECT

 public:
  CStyleBar();

  // Shows what the selected elements have in common; null while no form is open. Leaves a field alone in
  // which the user is typing.
  void SyncToSelection(const CSelectedObjectList* selection);

 signals:
  void FocusChanged(bool isFocused, Qt::FocusReason reason);
  void FaceChosen(const std::string& face);
  void SizeChosen(int twips);
  void Returned();

 protected:
  bool focusNextPrevChild(bool next) override;

 private:
  void OnFace();
  void OnSize();
  void Join(CLocalComboBox* box);

  CFontComboBox* face_;
  CSizeComboBox* size_;
};

}  // namespace lark
