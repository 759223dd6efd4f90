#pragma once

#include <QDataStream>
#include <QPainter>
#include <QRect>
#include <cstdint>
#include <memory>

#include "formeditor/object_tracker.h"
#include "foundation/big_endian.h"

namespace lark {

class CLKFormsDoc;
class CTextStyleManager;

// The numbers of form files. The relay reads these files too: convert/desktopmsg/lk_form.h must know every
// kind of element.
enum class ObjectType : uint8_t {
  kNone = 0,  // has no record of its own
  kStaticText = 1,
  kShape = 2,
  kPicture = 3,
  kEditText = 5,
  kCheckbox = 6,
  kLine = 7,
};

// On paper a form is empty: checkboxes aren't ticked, and all texts stand at the left.
enum class DrawTarget { kScreen, kPaper };

// An element of a form: it knows its place, draws itself and stores itself, without any window. Its document
// hears of every change, once the element belongs to it.
class CBaseObject {
 public:
  virtual ~CBaseObject() = default;
  CBaseObject& operator=(const CBaseObject&) = delete;

  // A second element like this one, in no form yet.
  virtual std::unique_ptr<CBaseObject> Clone() const = 0;

  CLKFormsDoc& GetDocument() const { return document_; }
  ObjectType GetTypeCode() const { return type_; }

  // In form units, never smaller than the element's minimum.
  const QRect& GetBounds() const { return bounds_; }
  // Left and top edge count; a width or height below the minimum, or a negative one, becomes the minimum.
  virtual void SetBounds(const QRect& bounds);
  // As a person moves it: any other place marks the form modified.
  void MoveTo(const QRect& bounds);
  // Moves the edges that belong to the handle to the point.
  void MoveHandleTo(Handle handle, const QPoint& point);

  // Whether it meets the rectangle; a selected element does so with its handles too.
  bool Intersects(const QRect& rectangle, bool isSelected) const;
  // Where it hides what lies behind it.
  virtual QRect GetOpaqueRect() const { return bounds_; }
  ObjectTracker GetTracker() const { return {bounds_, trackerBorder_}; }

  // In form units; the painter's scale makes it fit screen or paper. Leaves the painter as it was.
  virtual void Draw(QPainter& painter, DrawTarget target) const = 0;

  // Null for elements whose font can't be chosen.
  virtual CTextStyleManager* GetTextStyle() { return nullptr; }
  bool HasTextStyle() { return GetTextStyle() != nullptr; }

  // To be called after every change of what the element shows or stores: its document hears of it.
  void Changed();

  // How many records of a form file the element takes.
  virtual int GetRecordCount() const { return 1; }
  // Appends the element's records.
  virtual void Write(BigEndianWriter& file);
  // Reads what follows place and type of its record. A short record throws data_corrupt.
  virtual void Read(BigEndianReader& file) = 0;

  // The clipboard form. What can't be used leaves the stream in a state other than Ok.
  virtual const char* GetClassName() const = 0;
  virtual void Serialize(QDataStream& stream) const;
  virtual void Deserialize(QDataStream& stream);

 protected:
  CBaseObject(CLKFormsDoc& document, ObjectType type, const QSize& minSize, TrackerBorder trackerBorder);
  CBaseObject(const CBaseObject&) = default;

  void SetMinSize(const QSize& minSize) { minSize_ = minSize; }

  // A white rectangle with a black line along its edges, inside of them.
  static void DrawBox(QPainter& painter, const QRect& box, int lineWidth);

 private:
  CLKFormsDoc& document_;
  const ObjectType type_;
  const TrackerBorder trackerBorder_;
  QSize minSize_;
  QRect bounds_;
};

}  // namespace lark
