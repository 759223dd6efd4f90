/*
 * Shows a form on a scrolling page and turns mouse and keys into work on its elements. The inner
 * Page widget subtracts the margin from each point and calls the view's On... methods, which pass
 * it to the current CFormTool; the tool calls back to select, move, clone or open elements.
 * Changes go to the document, whose signals bring the repainting. While one edit field is being
 * typed in, field_ and text_ are both set, otherwise both are null; OpenText and CloseText keep
 * them together.
 */
#include "formeditor/lk_forms_view.h"

#include <QMouseEvent>
#include <QPaintEvent>
#include <algorithm>
#include <utility>

#include "formeditor/checkbox.h"
#include "formeditor/form_tool.h"
#include "formeditor/form_units.h"

namespace lark {
namespace {

// Around the page, so that handles at its edges can be seen and taken.
constexpr int kMargin = 16;
// The form's point (0, 0) lies here on the page widget. Points from the mouse have this
// subtracted; what is placed or repainted on the widget has it added.
constexpr QPoint kOrigin(kMargin, kMargin);

// Multiplies before dividing: 850 / 100 in whole numbers would lose half an inch.
int UnitsOfPage(int hundredthsOfInch) { return MulDiv(hundredthsOfInch, kFormUnitsPerInch, 100); }

}  // namespace

// The window that scrolls: it turns what happens on it into form units.
class CLKFormsView::Page : public QWidget {
 public:
  // Tracking delivers moves without a pressed button too. The opaque attribute keeps Qt from
  // clearing the background, so DrawPage has to fill the whole area it is given.
  explicit Page(CLKFormsView& view) : view_(view) {
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_OpaquePaintEvent);
  }

 protected:
  void paintEvent(QPaintEvent* event) override {
    QPainter painter(this);
    painter.translate(kOrigin);
    view_.DrawPage(painter, event->rect().translated(-kOrigin));
  }

  void mousePressEvent(QMouseEvent* event) override {
    // A press of any button uses up the flag, so no more than one press is dropped.
    const bool isIgnored = std::exchange(view_.ignoresPress_, false);
    if (event->button() == Qt::LeftButton && !isIgnored) view_.OnPress(event->modifiers(), PointOf(event));
  }
  // Qt sends this in place of the second press. OnPress doesn't run in between, so lastTicked_
  // still names the checkbox that the first click ticked.
  void mouseDoubleClickEvent(QMouseEvent* event) override {
    if (event->button() == Qt::LeftButton) view_.OnDoubleClick(event->modifiers(), PointOf(event));
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    // A message box that opened during the drag may have got the release.
    if (!(event->buttons() & Qt::LeftButton)) view_.OnRelease(event->modifiers(), PointOf(event));
    view_.OnMove(event->modifiers(), PointOf(event));
  }
  void mouseReleaseEvent(QMouseEvent* event) override {
    if (event->button() == Qt::LeftButton) view_.OnRelease(event->modifiers(), PointOf(event));
  }
  // Keys that the text control has no use for arrive here too.
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_Escape) {
      view_.OnCancel();
    } else {
      QWidget::keyPressEvent(event);
    }
  }
  void contextMenuEvent(QContextMenuEvent* event) override {
    const CBaseObject* selected = view_.selection_.GetHeadObject();
    if (selected && event->reason() == QContextMenuEvent::Keyboard) {
      // The menu key opens the menu of what is selected, wherever the mouse is.
      emit view_.ContextMenuWanted(mapToGlobal(selected->GetBounds().center() + kOrigin), true);
      return;
    }
    view_.OnContextMenu(event->pos() - kOrigin, event->globalPos());
  }

 private:
  static QPoint PointOf(const QMouseEvent* event) { return event->position().toPoint() - kOrigin; }

  CLKFormsView& view_;
};

CLKFormsView::CLKFormsView(CLKFormsDoc& document) : document_(document), page_(new Page(*this)) {
  setFrameShape(QFrame::NoFrame);
  setAlignment(Qt::AlignHCenter | Qt::AlignTop);
  setBackgroundRole(QPalette::Mid);
  setFocusPolicy(Qt::NoFocus);
  setWidget(page_);
  setFocusProxy(page_);
  UpdatePageSize();
  connect(&document_, &CLKFormsDoc::PageSizeChanged, this, &CLKFormsView::UpdatePageSize);
  connect(&document_, &CLKFormsDoc::ObjectRemoved, this, &CLKFormsView::OnObjectRemoved);
  // The area reported covers the old and the new place, so one call repaints both. If the field
  // being typed in changes, for instance its font or size, the text control on it has to follow.
  connect(&document_, &CLKFormsDoc::ObjectChanged, this,
          [this](const CBaseObject* object, const QRect& area) {
            InvalidateArea(area);
            if (object == field_) UpdateText();
          });
}

CLKFormsView::~CLKFormsView() = default;

QRect CLKFormsView::PageRect() const {
  const QSize size = document_.GetPageSize();
  return {0, 0, UnitsOfPage(size.width()), UnitsOfPage(size.height())};
}

// The visible corner in form units, plus a small distance. Scrolled down by 100, y is 100 - 16 +
// 10 = 94; at the top the margin would make the corner -16, which counts as 0 and gives 10.
QPoint CLKFormsView::GetEmbedPosition() const {
  constexpr int kDistance = 10;
  const QPoint corner = page_->mapFrom(viewport(), QPoint(0, 0)) - kOrigin;
  return {std::max(corner.x(), 0) + kDistance, std::max(corner.y(), 0) + kDistance};
}

// Elements of a form that was made for larger paper stay within reach.
void CLKFormsView::UpdatePageSize() {
  QRect all = PageRect();
  for (const auto& object : document_.GetObjects()) all |= object->GetBounds();
  page_->resize(RightEdge(all) + 2 * kMargin, BottomEdge(all) + 2 * kMargin);
}

void CLKFormsView::InvalidateArea(const QRect& area) {
  page_->update(area.translated(kOrigin).adjusted(-1, -1, 1, 1));
}

// Takes the tracker's rectangle rather than the bounds, because handles stick out and would leave
// traces.
void CLKFormsView::InvalidateObject(const CBaseObject& object) {
  InvalidateArea(object.GetTracker().GetTrueRect());
}

void CLKFormsView::InvalidateSelection() {
  for (const CBaseObject* object : selection_) InvalidateObject(*object);
}

// Painted from back to front: surroundings, white page, dots, elements and last the dashed frame
// of a drag. An empty frame_ means that there is none.
void CLKFormsView::DrawPage(QPainter& painter, const QRect& area) {
  const QRect page = PageRect();
  painter.fillRect(area, palette().color(QPalette::Mid));
  painter.fillRect(page & area, Qt::white);
  DrawGrid(painter, page & area);
  document_.DrawObjects(painter, DrawTarget::kScreen, area, selection_);
  if (frame_.isEmpty()) return;
  painter.setPen(QPen(palette().color(QPalette::Highlight), 1, Qt::DashLine));
  // With a pen of width 1, drawRect reaches one unit further right and down than the rectangle, so
  // it is made smaller by that.
  painter.drawRect(frame_.adjusted(0, 0, -1, -1));
}

// No dots under elements, and none beyond the page's size in hundredths of an inch, taken as form units.
void CLKFormsView::DrawGrid(QPainter& painter, const QRect& area) const {
  constexpr int kNoGrid = 8;
  if (grid_.weight >= kNoGrid || area.isEmpty()) return;
  const QSize end = document_.GetPageSize();
  QRegion free(area & QRect(QPoint(0, 0), end));
  for (const auto& object : document_.GetObjects()) {
    if (object->GetBounds().intersects(area)) free -= object->GetBounds();
  }
  // Weight 0 would give -1 and is raised to 0, black; 4 gives 127 and 7 gives 223.
  const int grey = std::max(grid_.weight * 32 - 1, 0);
  const QColor colour(grey, grey, grey);
  painter.save();
  painter.setClipRegion(free, Qt::IntersectClip);
  // The first multiple of the spacing at or after the start, but not 0, so the page's left and top
  // edges have no dots. With 8, a start of 0 gives 8 and 17 gives 24.
  const auto first = [](int spacing, int from) {
    return std::max(1, (from + spacing - 1) / spacing) * spacing;
  };
  for (int x = first(grid_.spacingX, area.left()); x <= area.right(); x += grid_.spacingX) {
    for (int y = first(grid_.spacingY, area.top()); y <= area.bottom(); y += grid_.spacingY) {
      painter.fillRect(x, y, 1, 1, colour);
    }
  }
  painter.restore();
}

// Null without isAdded just clears the selection. The old selection is marked for repainting while
// the list still has it. The text control stays open only while its field is the one element
// selected.
void CLKFormsView::Select(CBaseObject* object, bool isAdded) {
  if (!isAdded) {
    InvalidateSelection();
    selection_.Clear();
  }
  if (object) {
    selection_.Add(object);
    InvalidateObject(*object);
  }
  if (field_ && !(selection_.GetCount() == 1 && IsSelected(field_))) CloseText();
}

void CLKFormsView::Unselect(CBaseObject* object) {
  if (!IsSelected(object)) return;
  if (object == field_) CloseText();
  selection_.Remove(object);
  InvalidateObject(*object);
}

// Adds to what is selected already. A click without a drag gives an empty rectangle and changes
// nothing.
void CLKFormsView::SelectWithinRect(const QRect& rectangle) {
  if (rectangle.isEmpty()) return;
  for (const auto& object : document_.GetObjects()) {
    if (object->Intersects(rectangle, IsSelected(object.get()))) Select(object.get(), true);
  }
}

// The copies are made before the selection is cleared, as it is their source. The document may
// take only some of them when a limit is reached; those get selected, and the answer is false.
bool CLKFormsView::CloneSelection() {
  CLKFormsDoc::ObjectList clones;
  for (const CBaseObject* object : selection_) clones.push_back(object->Clone());
  const size_t wanted = clones.size();
  const std::vector<CBaseObject*> added = document_.AddObjects(std::move(clones));
  Select(nullptr, false);
  for (CBaseObject* object : added) Select(object, true);
  return added.size() == wanted;
}

void CLKFormsView::MoveSelection(const QPoint& delta) {
  for (CBaseObject* object : selection_) object->MoveTo(object->GetBounds().translated(delta));
}

void CLKFormsView::SnapSelectionToGrid(Handle handle) {
  if (!grid_.isSnapping) return;
  // Each element snaps by itself, so the distances between selected elements may change a little.
  for (CBaseObject* object : selection_) object->MoveTo(grid_.Snap(object->GetBounds(), handle));
}

void CLKFormsView::SetCursorShape(Qt::CursorShape shape) {
  if (page_->cursor().shape() != shape) page_->setCursor(shape);
}

// The old frame is marked before it is replaced, or its dashes would stay on the page. An empty
// rectangle takes the frame away.
void CLKFormsView::ShowFrame(const QRect& frame) {
  InvalidateArea(frame_);
  frame_ = frame;
  InvalidateArea(frame_);
}

void CLKFormsView::ClickObject(CBaseObject* object, const QPoint& point) {
  if (auto* field = dynamic_cast<CEditText*>(object)) OpenText(*field, point);
  if (auto* box = dynamic_cast<CCheckbox*>(object)) {
    box->SetChecked(!box->IsChecked());
    lastTicked_ = box;
  }
}

void CLKFormsView::OpenObject(CBaseObject* object, const QPoint& point) {
  if (object->GetTypeCode() == ObjectType::kNone) return;  // it would open in the program that made it
  auto* field = dynamic_cast<CEditText*>(object);
  // A field can also be hit by a handle outside its bounds; then its properties open instead of
  // its text.
  if (field && field->GetBounds().contains(point)) {
    OpenText(*field, point);
    return;
  }
  // The first half of the double click has ticked the box: take that back.
  if (object == lastTicked_) ClickObject(object, point);
  emit PropertiesWanted();
}

// The text is closed and the ticked box forgotten before the tool runs, because the tool may open
// a text or tick a box with this very click.
void CLKFormsView::OnPress(Qt::KeyboardModifiers keys, const QPoint& point) {
  CloseText();
  lastTicked_ = nullptr;
  CFormTool::Current().OnButtonDown(*this, keys, point);
  emit StateChanged();
}

void CLKFormsView::OnDoubleClick(Qt::KeyboardModifiers keys, const QPoint& point) {
  CFormTool::Current().OnDoubleClick(*this, keys, point);
  emit StateChanged();
}

// The tool may end the drag during the move, so the capture is compared before and after. While it
// goes on, the page scrolls to keep the mouse in sight; ensureVisible wants widget coordinates,
// hence kOrigin.
void CLKFormsView::OnMove(Qt::KeyboardModifiers keys, const QPoint& point) {
  const bool hadCapture = hasCapture_;
  CFormTool::Current().OnMouseMove(*this, keys, point);
  if (!hasCapture_) {
    if (hadCapture) emit StateChanged();  // the form had no room for copies, which ended the drag
    return;
  }
  const QPoint shown = point + kOrigin;
  ensureVisible(shown.x(), shown.y(), 0, 0);
}

// Also called for moves without a pressed button, so it must do nothing when no drag is on. A drag
// may have taken elements beyond the page, which then has to grow.
void CLKFormsView::OnRelease(Qt::KeyboardModifiers keys, const QPoint& point) {
  if (!hasCapture_) return;
  CFormTool::Current().OnButtonUp(*this, keys, point);
  UpdatePageSize();
  emit StateChanged();
}

// Passing the selection lets handles count as hits. An element that wasn't selected becomes the
// only selected one, so the menu acts on what was clicked; a click on a selected one keeps the
// whole group.
void CLKFormsView::OnContextMenu(const QPoint& point, const QPoint& globalPoint) {
  CBaseObject* object = document_.ObjectAt(point, selection_);
  if (object && !IsSelected(object)) {
    Select(object, false);
    emit StateChanged();
  }
  emit ContextMenuWanted(globalPoint, object != nullptr);
}

void CLKFormsView::OnCancel() {
  CloseText();
  CFormTool::Current().OnCancel();
  emit StateChanged();
}

// The signal comes while the object still exists, and this is the last chance to drop pointers to
// it: lastTicked_, field_ and the selection.
void CLKFormsView::OnObjectRemoved(CBaseObject* object) {
  if (object == lastTicked_) lastTicked_ = nullptr;
  Unselect(object);
  InvalidateObject(*object);
  emit StateChanged();
}

void CLKFormsView::AddPageActions(const QList<QAction*>& actions) { page_->addActions(actions); }

void CLKFormsView::TakeFocus() {
  if (text_) {
    text_->setFocus();
  } else {
    page_->setFocus();
  }
}

void CLKFormsView::OnStyleBarFocus(bool isFocused, Qt::FocusReason reason) {
  // Qt moves the focus before it delivers the press that caused it. So when a click on the page
  // takes the focus from the style bar, the flag is set in time to swallow that press, and the
  // selection being styled survives.
  ignoresPress_ = !isFocused && reason == Qt::MouseFocusReason && window()->focusWidget() == page_;
}

void CLKFormsView::OpenText(CEditText& field, const QPoint& point) {
  CloseText();
  field_ = &field;
  text_ = new FormTextEdit(page_);
  text_->setFrameShape(QFrame::NoFrame);
  text_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  text_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  text_->setContextMenuPolicy(Qt::NoContextMenu);  // the element's own menu opens
  text_->document()->setDocumentMargin(0);
  QPalette colours = text_->palette();
  colours.setColor(QPalette::Base, Qt::white);
  colours.setColor(QPalette::Text, Qt::black);
  text_->setPalette(colours);
  // Filled in before onEdit is set, so that putting the text in doesn't count as typing and write
  // it back to the field.
  UpdateText();
  text_->onEdit = [this] { field_->SetText(text_->Text()); };
  text_->show();
  text_->setFocus();
  // Comes last, because the letter under the mouse can be found only when text, font and place are
  // set.
  text_->setTextCursor(text_->cursorForPosition(text_->mapFromParent(point + kOrigin)));
}

// Needs an open text: both field_ and text_ are used without a check.
void CLKFormsView::UpdateText() {
  CTextStyleManager& style = *field_->GetTextStyle();
  // The field's frame stays in sight.
  text_->setGeometry(field_->GetTextRect().translated(kOrigin).adjusted(0, 0, 0, -1));
  text_->setFont(style.GetFont());
  QTextOption option = text_->document()->defaultTextOption();
  option.setAlignment(style.GetQtAlignment());
  text_->document()->setDefaultTextOption(option);
  text_->SetText(field_->GetText());
}

// Does nothing when no text is open. The focus goes to the page before the control is hidden, or
// Qt would pass it to some other widget. onEdit is emptied because it uses field_, which is null
// from here on, while the control lives until the event loop deletes it.
void CLKFormsView::CloseText() {
  if (!text_) return;
  if (text_->hasFocus()) page_->setFocus();
  text_->onEdit = {};
  text_->hide();
  text_->deleteLater();  // it may be handling a key right now
  text_ = nullptr;
  field_ = nullptr;
}

bool CLKFormsView::HasSelectedText() const { return text_ && text_->textCursor().hasSelection(); }

bool CLKFormsView::Print(QPrinter& printer) {
  document_.UpdatePageSize();
  QPainter painter;
  if (!painter.begin(&printer)) return false;
  // Thin lines don't get lost in a small preview.
  painter.setRenderHint(QPainter::Antialiasing);
  // Maps form units to the printer's dots, so an inch on the form is an inch on paper.
  painter.scale(qreal(printer.logicalDpiX()) / kFormUnitsPerInch,
                qreal(printer.logicalDpiY()) / kFormUnitsPerInch);
  QRect all;
  for (const auto& object : document_.GetObjects()) all |= object->GetBounds();
  // The area spans the bounds of all elements, so none is left out for lying beyond the page, and
  // the empty selection keeps handles off the paper.
  document_.DrawObjects(painter, DrawTarget::kPaper, all, {});
  return true;
}

}  // namespace lark
