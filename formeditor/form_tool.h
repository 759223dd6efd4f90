#pragma once

#include <QPoint>
#include <QRect>
#include <Qt>
#include <memory>

#include "formeditor/base_object.h"
#include "formeditor/form_units.h"

namespace lark {

class CLKFormsView;

enum class ToolId : uint8_t {
  kSelect = 0,
  kStaticText = 1,
  kEditText = 2,
  kCheckbox = 3,
  kPicture = 4,
  kLine = 5,
  kRectangle = 6,
  kRoundRectangle = 7,
  kEllipse = 8,
};

// Turns what the left mouse button does on a page into changes of the form. There is one object for each
// tool, and one current tool for all views. It serves for one press: after the release the select tool is
// back. All points are in form units.
class CFormTool {
 public:
  using Keys = Qt::KeyboardModifiers;

  static CFormTool& FindTool(ToolId id);
  static CFormTool& Current() { return FindTool(current_); }
  static ToolId CurrentId() { return current_; }
  static void SetCurrent(ToolId id) { current_ = id; }

  virtual ~CFormTool() = default;

  virtual void OnButtonDown(CLKFormsView& view, Keys keys, const QPoint& point);
  virtual void OnDoubleClick(CLKFormsView&, Keys, const QPoint&) {}
  virtual void OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) = 0;
  virtual void OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point);
  // The user doesn't want this tool after all.
  void OnCancel() { current_ = ToolId::kSelect; }

 protected:
  // What the mouse does while its button is held down. The select tool carries this out for the others.
  enum class Drag {
    kNone,
    kFrame,       // select what the frame meets
    kMove,        // the selection
    kMoveCopies,  // of the selection, which are made when the mouse moves
    kResize,      // the only selected element, by a handle
    kCreate,      // a new element, by its lower right corner
    kInside,      // an element that takes clicks for itself
  };

  // Empty after a click.
  static QRect Frame() {
    return RectOfEdges(downPoint_.x(), downPoint_.y(), lastPoint_.x(), lastPoint_.y()).normalized();
  }

  static inline ToolId current_ = ToolId::kSelect;
  static inline Drag drag_ = Drag::kNone;
  static inline Handle handle_ = Handle::kNone;
  static inline QPoint downPoint_;
  static inline QPoint lastPoint_;
};

class CSelectTool : public CFormTool {
 public:
  void OnButtonDown(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnDoubleClick(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) override;

 private:
  void PressObject(CLKFormsView& view, Keys keys, const QPoint& point, CBaseObject* object);
  void Hover(CLKFormsView& view, const QPoint& point);

  // The press came on an element that was selected alone already: without a drag, it gets the click.
  static inline bool wasSelected_ = false;
};

// What the tools that make one new element share.
class CreationTool : public CFormTool {
 public:
  void OnButtonDown(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) override;

 protected:
  virtual std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document, const QRect& bounds) const = 0;
};

class CStaticTextTool : public CreationTool {
  std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document, const QRect& bounds) const override;
};

class CEditTextTool : public CreationTool {
 public:
  // A field that is high enough for a long text becomes the body of the message, unless there is one.
  void OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) override;

 private:
  std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document, const QRect& bounds) const override;
};

class CCheckboxTool : public CreationTool {
  std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document, const QRect& bounds) const override;
};

// Lines and closed shapes.
class CRectTool : public CreationTool {
 public:
  explicit CRectTool(ToolId id) : id_(id) {}

 private:
  std::unique_ptr<CBaseObject> Make(CLKFormsDoc& document, const QRect& bounds) const override;

  const ToolId id_;
};

// Asks for the picture's file and puts it where the mouse was pressed, at its own size.
class CPictureTool : public CFormTool {
 public:
  void OnMouseMove(CLKFormsView& view, Keys keys, const QPoint& point) override;
  void OnButtonUp(CLKFormsView& view, Keys keys, const QPoint& point) override;
};

}  // namespace lark
