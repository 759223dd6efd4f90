#pragma once

#include "formeditor/text_object.h"

namespace lark {

// A label. It is white behind its text, so that it can be read on a picture too.
class CStaticText : public TextObject {
 public:
  CStaticText(CLKFormsDoc& document, const QRect& bounds);
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CStaticText>(*this); }
  const char* GetClassName() const override { return "CStaticText"; }

  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader& file) override;
};

}  // namespace lark
