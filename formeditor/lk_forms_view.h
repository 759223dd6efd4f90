#pragma once

#include <QPainter>
#include <QPrinter>
#include <QScrollArea>
#include <optional>

#include "formeditor/editor_commands.h"
#include "formeditor/forms_doc.h"
#include "formeditor/grid_settings_dlg.h"
#include "formeditor/typed_text.h"

namespace lark {

// Where a form is edited: the page with its grid and elements, of which some may be selected. The drawing
// tools take the mouse, commands come from menus and keys.
//
// Elements paint themselves. Only the text that has the caret lies in a live control: a child window would
// hide whatever stands in front of the element. The first click selects a field, the next one places the
// caret.
class CLKFormsView : public QScrollArea {
  Q_OBJECT

 public:
  explicit CLKFormsView(CLKFormsDoc& document);
  ~CLKFormsView() override;

  CLKFormsDoc& GetDocument() const { return document_; }
  const CSelectedObjectList& GetSelection() const { return selection_; }
  bool IsSelected(const CBaseObject* object) const { return selection_.Contains(object); }

  void Select(CBaseObject* object, bool isAdded);
  void Unselect(CBaseObject* object);
  // All elements that meet the rectangle come to the selection.
  void SelectWithinRect(const QRect& rectangle);

  // Copies the selected elements in place and selects the copies instead. False when the form has no room for
  // all of them; those that fit are selected.
  bool CloneSelection();
  void MoveSelection(const QPoint& delta);
  // While snapping is on, moves to the grid what the handle moves: see FormGrid::Snap.
  void SnapSelectionToGrid(Handle handle);

  // For the drawing tools: whether a press on this page hasn't been released yet.
  bool HasCapture() const { return hasCapture_; }
  void SetCapture(bool hasCapture) { hasCapture_ = hasCapture; }
  void SetCursorShape(Qt::CursorShape shape);
  // The frame by which the user selects; an empty one goes away.
  void ShowFrame(const QRect& frame);
  // What a click on an element does that was selected before, and what a double click does.
  void ClickObject(CBaseObject* object, const QPoint& point);
  void OpenObject(CBaseObject* object, const QPoint& point);

  // To be called when the clipboard has changed. Nobody else asks what it holds before he pastes: the program
  // that it belongs to may hang, and then the answer takes seconds.
  static void UpdateClipboardFormats();
  CommandState GetCommandState(Command command) const;
  void DoCommand(Command command);
  // For all selected texts.
  void SetFaceName(const std::string& face) { selection_.SetFaceName(face); }
  void SetSizeTwips(int twips) { selection_.SetSizeTwips(twips); }

  // The actions' keys count while the page has the focus.
  void AddPageActions(const QList<QAction*>& actions);
  // Gives the keys to the page, or to the text that is being written.
  void TakeFocus();
  // A click that takes the focus from the style bar to the page does nothing else.
  void OnStyleBarFocus(bool isFocused, Qt::FocusReason reason);

  // False when the printer can't be used.
  bool Print(QPrinter& printer);

 signals:
  // Selection, form or grid are not what they were: commands and properties may look different.
  void StateChanged();
  void PropertiesWanted();
  void ContextMenuWanted(const QPoint& globalPoint, bool isOnObject);

 protected:
  // QScrollArea would scroll to the widget that gets the focus, and that may be the whole page.
  bool focusNextPrevChild(bool next) override { return QAbstractScrollArea::focusNextPrevChild(next); }

 private:
  class Page;

  QRect PageRect() const;
  // Where a picture from the clipboard goes: near the corner of what can be seen of the page.
  QPoint GetEmbedPosition() const;
  void UpdatePageSize();
  void InvalidateArea(const QRect& area);
  // The element is painted again, with its handles.
  void InvalidateObject(const CBaseObject& object);
  void InvalidateSelection();
  void DrawPage(QPainter& painter, const QRect& area);
  void DrawGrid(QPainter& painter, const QRect& area) const;

  void OnPress(Qt::KeyboardModifiers keys, const QPoint& point);
  void OnDoubleClick(Qt::KeyboardModifiers keys, const QPoint& point);
  void OnMove(Qt::KeyboardModifiers keys, const QPoint& point);
  void OnRelease(Qt::KeyboardModifiers keys, const QPoint& point);
  void OnContextMenu(const QPoint& point, const QPoint& globalPoint);
  void OnCancel();
  void OnObjectRemoved(CBaseObject* object);

  void OnGridSettings();
  // None when nothing is selected, or something that is no text.
  std::optional<bool> GetCommonStyle(Command command) const;
  void OnToggleStyle(Command command);
  void OnAlign(TextAlignment alignment);

  void OnEditCopy();
  void OnEditCut();
  void OnEditPaste();
  void OnEditClear();
  void OnEditSelectAll();
  bool CanPaste() const;
  void PasteFormItems(const QByteArray& bytes);
  void PasteEmbeddedObject(const QImage& picture);

  // The live control of the text that is being written.
  void OpenText(CEditText& field, const QPoint& point);
  void CloseText();
  void UpdateText();
  bool HasSelectedText() const;

  static inline QStringList clipboardFormats_;

  CLKFormsDoc& document_;
  Page* page_;
  CSelectedObjectList selection_;
  FormGrid grid_;
  QRect frame_;
  bool hasCapture_ = false;
  bool ignoresPress_ = false;
  // How far the next paste lies from what was copied.
  int pasteOffset_ = 0;
  // Ticked by the click that may turn out to be the first half of a double click.
  CBaseObject* lastTicked_ = nullptr;

  CEditText* field_ = nullptr;
  FormTextEdit* text_ = nullptr;
};

}  // namespace lark
