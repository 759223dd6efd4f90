#pragma once

#include <QImage>
#include <QString>
#include <optional>

#include "formeditor/base_object.h"

namespace lark {

// A black-and-white picture, stretched into its bounds. One of 32 x 32 pixels is stored as it is; any other
// at the size that it has on the form, in tiles of 32 x 32, each of which comes back as a picture.
class CPicture : public CBaseObject {
 public:
  CPicture(CLKFormsDoc& document, const QRect& bounds);
  std::unique_ptr<CBaseObject> Clone() const override { return std::make_unique<CPicture>(*this); }
  const char* GetClassName() const override { return "CPicture"; }

  // Asks the user for a file and takes its picture at its own size, from the element's corner on. False when
  // he cancels or the file holds no picture: nothing has changed then.
  bool LoadFromBitmapFile();
  // The same for a file on the host's disk.
  bool LoadBitmap(const QString& hostPath);

  // From now on the white at the right or at the bottom lets through what lies behind it.
  void ClearEnds(bool atRight, bool atBottom);

  const QImage& GetImage() const { return image_; }
  bool IsTile() const;
  QRect GetOpaqueRect() const override;

  int GetRecordCount() const override;
  void Draw(QPainter& painter, DrawTarget target) const override;
  void Write(BigEndianWriter& file) override;
  void Read(BigEndianReader& file) override;
  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 private:
  static std::optional<QString> AskBitmapFileName();

  QImage image_;
  QSize opaque_;  // the part of the image that is drawn: see ClearEnds
};

}  // namespace lark
