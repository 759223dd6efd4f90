#pragma once

#include "formeditor/text_object.h"

namespace lark {

enum class FieldKind : uint8_t { kDate = 0, kTime = 1, kPlain = 2 };

// A field that the writer of a message fills in. One field of a form may have a scroll bar: it holds the body
// of the message. The first field without one holds the subject.
class CEditText : public TextObject {
 public:
  CEditText(CLKFormsDoc& document, const QRect& bounds);
  // A copy never has the scroll bar.
  CEditText(const CEditText& source);
  ~CEditText() override;
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CEditText>(*this); }
  const char* GetClassName() const override { return "CEditText"; }

  // Cut to kMaxTextLength.
  void SetText(std::string text) override;

  // Date and time fields show "<Date>" and "<Time>". With any other text they are plain fields from now on.
  FieldKind UpdateFieldKind();
  // Leaves the text alone.
  void SetFieldKind(FieldKind kind);

  bool HasScrollBar() const;
  // Takes it from another field only when the user agrees; with `isQuiet` never, and nobody is asked.
  void SetScrollBar(bool hasScrollBar, bool isQuiet);

  QRect GetTextRect() const override;
  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader& file) override;
  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 private:
  FieldKind kind_ = FieldKind::kPlain;
};

}  // namespace lark
