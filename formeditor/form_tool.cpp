/*
 * Turns presses, moves and releases of the mouse into changes of the form. A press decides what
 * the drag means, moves carry it out, and the release snaps the result to the grid and returns to
 * the selection tool. Tools that create an element by dragging add it at the press, still without
 * size, and then let the selection tool resize it. This works only because the kind of drag, the
 * handle and the points are common to all tools.
 */
#include "formeditor/form_tool.h"

#include "formeditor/checkbox.h"
#include "formeditor/edit_text.h"
#include "formeditor/forms_doc.h"
#include "formeditor/lk_forms_view.h"
#include "formeditor/picture.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"

namespace lark {
namespace {

constexpr int kHighestOneLineField = 64;

// These two kinds react to a click inside them, so a press there must not start to move them.
bool TakesClicks(const CBaseObject& object) {
  return object.GetTypeCode() == ObjectType::kEditText || object.GetTypeCode() == ObjectType::kCheckbox;
}

CBaseObject* OnlySelected(const CLKFormsView& view) {
  const CSelectedObjectList& selection = view.GetSelection();
  return selection.GetCount() == 1 ? selection.GetHeadObject() : nullptr;
}

}  // namespace

CFormTool& CFormTool::FindTool(ToolId id) {
  // Indexed by the value of ToolId, so the order here has to follow that of the enum.
  static const std::unique_ptr<CFormTool> tools[] = {
      std::make_unique<CSelectTool>(),
      std::make_unique<CStaticTextTool>(),
      std::make_unique<CEditTextTool>(),
      std::make_unique<CCheckboxTool>(),
      std::make_unique<CPictureTool>(),
      std::make_unique<CRectTool>(ToolId::kLine),
      std::make_unique<CRectTool>(ToolId::kRectangle),
      std::make_unique<CRectTool>(ToolId::kRoundRectangle),
      std::make_unique<CRectTool>(ToolId::kEllipse),
  };
  return *tools[static_cast<size_t>(id)];
}

void CFormTool::OnButtonDown(CLKFormsView& view, Keys, const QPoint& point) {
  // With the mouse captured, the moves and the release arrive even when the pointer leaves the
  // window.
  view.SetCapture(true);
  downPoint_ = lastPoint_ = point;
}

void CFormTool::OnButtonUp(CLKFormsView& view, Keys, const QPoint&) {
  view.SetCapture(false);
  drag_ = Drag::kNone;
  // A tool serves for one use; then the selection tool is back.
  current_ = ToolId::kSelect;
}

void CSelectTool::OnButtonDown(CLKFormsView& view, Keys keys, const QPoint& point) {
  CFormTool::OnButtonDown(view, keys, point);
  drag_ = Drag::kNone;
  handle_ = Handle::kNone;
  // Handles count only when a single object is selected. They are tried first, so a handle wins
  // over another object beneath it.
  if (const CBaseObject* only = OnlySelected(view)) handle_ = only->GetTracker().HitTest(point);
  if (handle_ != Handle::kNone && handle_ != Handle::kInside) {
    drag_ = Drag::kResize;
    return;
  }
  if (CBaseObject* object = view.GetDocument().ObjectAt(point, view.GetSelection())) {
    PressObject(view, keys, point, object);
    return;
  }
  if (!(keys & Qt::ShiftModifier)) view.Select(nullptr, false);
  drag_ = Drag::kFrame;
}

void CSelectTool::PressObject(CLKFormsView& view, Keys keys, const QPoint& point, CBaseObject* object) {
  const bool isShift = keys & Qt::ShiftModifier;
  const bool isForObject = TakesClicks(*object) && object->GetBounds().contains(point);
  // Must be found out before the selection changes below; otherwise the press that selects an
  // object would also count as a click into it.
  wasSelected_ = OnlySelected(view) == object && !isShift;
  drag_ = isForObject ? Drag::kInside : Drag::kMove;
  if (keys & Qt::ControlModifier) drag_ = Drag::kMoveCopies;
  // A selected object that is pressed without Shift leaves the selection alone, so that a whole
  // group can be dragged by one of its members.
  if (isShift && view.IsSelected(object)) {
    view.Unselect(object);
  } else if (!view.IsSelected(object)) {
    view.Select(object, isShift);
  }
}

void CSelectTool::OnDoubleClick(CLKFormsView& view, Keys keys, const QPoint& point) {
  if (keys & Qt::ShiftModifier) {
    view.Unselect(view.GetDocument().ObjectAt(point, view.GetSelection()));
  } else if (CBaseObject* only = OnlySelected(view)) {
    view.OpenObject(only, point);
  }
}

void CSelectTool::OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) {
  if (!view.HasCapture()) {
    // Creation tools pass their moves on to here as well; the check keeps their cross cursor from
    // being replaced.
    if (current_ == ToolId::kSelect) Hover(view, point);
    return;
  }
  const QPoint delta = point - lastPoint_;
  // Nothing happens before the first real move, so a press with Ctrl alone makes no copies.
  if (delta.isNull()) return;
  if (drag_ == Drag::kMoveCopies) {
    // The copies are made once, and the drag then goes on as a plain move. If that fails, the drag
    // ends as if the button had been released.
    if (!view.CloneSelection()) return OnButtonUp(view, keys, point);
    drag_ = Drag::kMove;
  }
  lastPoint_ = point;
  switch (drag_) {
    case Drag::kFrame:
      view.ShowFrame(Frame());
      break;
    case Drag::kMove:
      view.SetCursorShape(Qt::SizeAllCursor);
      view.MoveSelection(delta);
      break;
    case Drag::kResize:
    case Drag::kCreate:
      // Takes the pointer's position, not the distance, so the handle stays under the pointer.
      for (CBaseObject* object : view.GetSelection()) object->MoveHandleTo(handle_, point);
      break;
    default:
      break;
  }
}

// Shows what a press here would do.
void CSelectTool::Hover(CLKFormsView& view, const QPoint& point) {
  const CBaseObject* only = OnlySelected(view);
  for (const CBaseObject* object : view.GetSelection()) {
    const Handle handle = object->GetTracker().HitTest(point);
    if (handle == Handle::kNone) continue;
    // Mirrors PressObject: inside such an object a press doesn't move it, so the move cursor would
    // mislead. The text cursor appears only where a click would reach the text.
    if (TakesClicks(*object) && object->GetBounds().contains(point)) {
      const bool isText = object->GetTypeCode() == ObjectType::kEditText;
      view.SetCursorShape(isText && object == only ? Qt::IBeamCursor : Qt::ArrowCursor);
    } else if (only || handle == Handle::kInside) {
      view.SetCursorShape(ObjectTracker::GetHandleCursor(handle));
    }
    return;
  }
  view.SetCursorShape(Qt::ArrowCursor);
}

void CSelectTool::OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) {
  if (view.HasCapture()) {
    // Compares positions, not the path: a drag that comes back to its start counts as a click.
    const bool hasMoved = lastPoint_ != downPoint_;
    if (drag_ == Drag::kMove && hasMoved) view.SnapSelectionToGrid(Handle::kInside);
    if (drag_ == Drag::kResize && hasMoved) view.SnapSelectionToGrid(handle_);
    if (drag_ == Drag::kFrame) {
      view.ShowFrame({});
      view.SelectWithinRect(Frame());
    }
    if (drag_ == Drag::kInside && wasSelected_ && !hasMoved) view.ClickObject(OnlySelected(view), point);
  }
  // Comes last, because it resets the drag that the steps above ask for.
  CFormTool::OnButtonUp(view, keys, point);
}

void CreationTool::OnButtonDown(CLKFormsView& view, Keys keys, const QPoint& point) {
  CLKFormsDoc& document = view.GetDocument();
  CBaseObject* object = document.AddObject(Make(document, QRect(point, QSize(0, 0))));
  // The document can refuse another object. The mouse isn't captured then, so no drag begins.
  if (!object) {
    current_ = ToolId::kSelect;
    return;
  }
  CFormTool::OnButtonDown(view, keys, point);
  view.Select(object, false);
  drag_ = Drag::kCreate;
  // The object starts as a point at the press, and the drag pulls its bottom right corner.
  handle_ = Handle::kBottomRight;
}

void CreationTool::OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) {
  view.SetCursorShape(Qt::CrossCursor);
  FindTool(ToolId::kSelect).OnMouseMove(view, keys, point);
}

void CreationTool::OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) {
  // The selection tool's release has no step for a drag of this kind, so the snapping is done
  // here.
  view.SnapSelectionToGrid(Handle::kInside);
  FindTool(ToolId::kSelect).OnButtonUp(view, keys, point);
}

std::unique_ptr<CBaseObject> CStaticTextTool::Make(CLKFormsDoc& document, const QRect& bounds) const {
  return std::make_unique<CStaticText>(document, bounds);
}

std::unique_ptr<CBaseObject> CEditTextTool::Make(CLKFormsDoc& document, const QRect& bounds) const {
  return std::make_unique<CEditText>(document, bounds);
}

void CEditTextTool::OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) {
  auto* field = dynamic_cast<CEditText*>(OnlySelected(view));
  // Judged by the height as drawn, before snapping: 64 stays without a scroll bar, 65 gets one.
  if (field && field->GetBounds().height() > kHighestOneLineField) field->SetScrollBar(true, true);
  CreationTool::OnButtonUp(view, keys, point);
}

std::unique_ptr<CBaseObject> CCheckboxTool::Make(CLKFormsDoc& document, const QRect& bounds) const {
  return std::make_unique<CCheckbox>(document, bounds);
}

std::unique_ptr<CBaseObject> CRectTool::Make(CLKFormsDoc& document, const QRect& bounds) const {
  switch (id_) {
    case ToolId::kLine:
      return std::make_unique<CLineShape>(document, bounds);
    case ToolId::kRoundRectangle:
      return std::make_unique<CRoundRectangleShape>(document, bounds);
    case ToolId::kEllipse:
      return std::make_unique<CEllipseShape>(document, bounds);
    // Stands for ToolId::kRectangle, the one remaining id with which FindTool creates this tool.
    default:
      return std::make_unique<CRectangleShape>(document, bounds);
  }
}

void CPictureTool::OnMouseMove(CLKFormsView& view, Keys, const QPoint&) {
  view.SetCursorShape(Qt::CrossCursor);
}

void CPictureTool::OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) {
  if (!view.HasCapture()) return;
  // Done first, so that the mouse is free and the tool is reset whichever way the rest ends.
  CFormTool::OnButtonUp(view, keys, point);
  CLKFormsDoc& document = view.GetDocument();
  auto picture = std::make_unique<CPicture>(document, QRect(downPoint_, QSize(0, 0)));
  // The picture is loaded before the document gets it, so a failure leaves the form unchanged. Its
  // corner is where the button went down, not where it was released.
  if (!picture->LoadFromBitmapFile()) return;
  CBaseObject* object = document.AddObject(std::move(picture));
  if (!object) return;
  view.Select(object, false);
  view.SnapSelectionToGrid(Handle::kInside);
}

}  // namespace lark
