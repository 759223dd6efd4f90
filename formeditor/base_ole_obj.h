#pragma once

#include <QImage>

#include "formeditor/base_object.h"

namespace lark {

// A picture that another program put on the clipboard. It shows as form files hold it: in black and white, as
// pictures. Other programs to which it is copied get its colours.
class CBaseOleObj : public CBaseObject {
 public:
  // As large as the picture is, from the corner on.
  CBaseOleObj(CLKFormsDoc& document, const QPoint& corner, const QImage& picture);
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CBaseOleObj>(*this); }
  const char* GetClassName() const override { return "CBaseOleObj"; }

  const QImage& GetPicture() const { return picture_; }

  int GetRecordCount() const override;
  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader&) override {}
  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 private:
  QImage picture_;
  QImage shown_;
};

}  // namespace lark
