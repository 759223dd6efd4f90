/*
 * Keeps a pasted picture twice: in colour for the clipboard, and in black and white for drawing
 * and for the form file, so that a form looks the same after it is reopened. Whatever sets
 * picture_ has to make shown_ anew from it.
 */
#include "formeditor/base_ole_obj.h"

#include "formeditor/clipboard_values.h"
#include "formeditor/picture_tiles.h"

namespace lark {
namespace {

constexpr QSize kMinSize(4, 4);
constexpr QImage::Format kFormat = QImage::Format_ARGB32;

}  // namespace

CBaseOleObj::CBaseOleObj(CLKFormsDoc& document, const QPoint& corner, const QImage& picture)
    : CBaseObject(document, ObjectType::kNone, kMinSize, TrackerBorder::kDotted),
      picture_(picture.convertToFormat(kFormat)),
      shown_(MakeMonochrome(picture_, picture_.size())) {
  // At a device pixel ratio of 2, a picture of 200 by 100 pixels takes 100 by 50 units.
  SetBounds({corner, picture.deviceIndependentSize().toSize()});
}

int CBaseOleObj::GetRecordCount() const { return CountTiles(GetBounds().size()); }

void CBaseOleObj::Draw(QPainter& painter, DrawTarget) const { painter.drawImage(GetBounds(), shown_); }

void CBaseOleObj::Write(BigEndianWriter& file) { WriteTiles(file, GetBounds(), shown_); }

void CBaseOleObj::Serialize(QDataStream& stream) const {
  CBaseObject::Serialize(stream);
  WriteClipboardPicture(stream, picture_);
}

void CBaseOleObj::Deserialize(QDataStream& stream) {
  CBaseObject::Deserialize(stream);
  // The format must be the one that the constructor converts to, since the stream holds bare
  // pixels without naming it.
  picture_ = ReadClipboardPicture(stream, kFormat);
  shown_ = MakeMonochrome(picture_, picture_.size());
}

}  // namespace lark
