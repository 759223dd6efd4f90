#pragma once

#include "formeditor/base_object.h"

namespace lark {

// A drawn element with a black outline.
class CShape : public CBaseObject {
 public:
  int GetLineWidth() const { return lineWidth_; }
  void SetLineWidth(int width);

  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 protected:
  CShape(CLKFormsDoc& document, ObjectType type);

  // At least 1, whatever a form file says.
  int DrawnLineWidth() const { return std::max(lineWidth_, 1); }

 private:
  int lineWidth_ = 2;
};

// Horizontal or vertical, after the longer side of its bounds. These are always 8 units thick; the line lies
// at their top or left edge.
class CLineShape : public CShape {
 public:
  CLineShape(CLKFormsDoc& document, const QRect& bounds);
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CLineShape>(*this); }
  const char* GetClassName() const override { return "CLineShape"; }

  bool IsVertical() const;

  void SetBounds(const QRect& bounds) override;
  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader& file) override;
};

// The closed shapes are white inside: they hide what lies under them.
class CClosedShape : public CShape {
 public:
  // The shape that a record's line width and corner value stand for.
  static std::unique_ptr<CClosedShape> FromRecord(CLKFormsDoc& document, const QRect& bounds,
                                                  BigEndianReader& file);

  void Write(BigEndianWriter& file) override;
  // FromRecord has read the whole record.
  void Read(BigEndianReader&) override {}

 protected:
  CClosedShape(CLKFormsDoc& document, const QRect& bounds);

 private:
  virtual uint16_t GetCornerValue() const = 0;
};

class CRectangleShape : public CClosedShape {
 public:
  CRectangleShape(CLKFormsDoc& document, const QRect& bounds) : CClosedShape(document, bounds) {}
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CRectangleShape>(*this); }
  const char* GetClassName() const override { return "CRectangleShape"; }
  void Draw(QPainter& painter, DrawTarget target) const override;

 private:
  uint16_t GetCornerValue() const override { return 0; }
};

class CRoundRectangleShape : public CClosedShape {
 public:
  CRoundRectangleShape(CLKFormsDoc& document, const QRect& bounds) : CClosedShape(document, bounds) {}
  std::unique_ptr<CBaseObject> Clone() const override {
    return std::make_unique<CRoundRectangleShape>(*this);
  }
  const char* GetClassName() const override { return "CRoundRectangleShape"; }
  void Draw(QPainter& painter, DrawTarget target) const override;

 private:
  uint16_t GetCornerValue() const override { return 16; }
};

class CEllipseShape : public CClosedShape {
 public:
  CEllipseShape(CLKFormsDoc& document, const QRect& bounds) : CClosedShape(document, bounds) {}
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CEllipseShape>(*this); }
  const char* GetClassName() const override { return "CEllipseShape"; }
  void Draw(QPainter& painter, DrawTarget target) const override;

 private:
  uint16_t GetCornerValue() const override { return 100; }
};

}  // namespace lark
