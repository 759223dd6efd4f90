/*
 * Implements the picture element: it loads an image file as one-bit pixels, draws it stretched
 * into the bounds and stores it in form files and on the clipboard. image_ holds the pixels and
 * opaque_ the part, from the top left corner, that is drawn. Whatever replaces the image also sets
 * or limits opaque_, so that it doesn't reach past the image. Form files get tiles, the clipboard
 * the whole image.
 */
#include "formeditor/picture.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QImageReader>
#include <algorithm>

#include "formeditor/clipboard_values.h"
#include "formeditor/form_units.h"
#include "formeditor/picture_tiles.h"
#include "formeditor/recent_forms.h"
#include "platform/desktop/dialogs.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"

namespace lark {
namespace {

constexpr QSize kMinSize(4, 4);
constexpr const char* kFolderSetting = "PictureFolder";

}  // namespace

CPicture::CPicture(CLKFormsDoc& document, const QRect& bounds)
    : CBaseObject(document, ObjectType::kPicture, kMinSize, TrackerBorder::kDotted) {
  SetBounds(bounds);
}

bool CPicture::LoadFromBitmapFile() {
  const std::optional<QString> path = AskBitmapFileName();
  return path && LoadBitmap(*path);
}

std::optional<QString> CPicture::AskBitmapFileName() {
  QFileDialog dialog;
  dialog.setOption(QFileDialog::DontUseNativeDialog);  // on Wayland it could fall behind the editor
  dialog.setFileMode(QFileDialog::ExistingFile);
  dialog.setNameFilters({"BitMap Files (*.bmp)", "All Files (*)"});
  const std::string last =
      ReadRegistryText(RegistryRoot::kCurrentUser, kEditorKey, kFolderSetting).value_or("");
  if (FolderExists(last)) dialog.setDirectory(QString::fromStdString(HostPath(last)));
  if (RunDialog(dialog) != QDialog::Accepted || dialog.selectedFiles().isEmpty()) return std::nullopt;
  const QString path = dialog.selectedFiles().first();
  // Stored before the picture is read, so the folder is remembered even if the file turns out to
  // hold no picture.
  WriteRegistryText(RegistryRoot::kCurrentUser, kEditorKey, kFolderSetting,
                    PathFromHost(QFileInfo(path).path().toStdString()));
  return path;
}

bool CPicture::LoadBitmap(const QString& hostPath) {
  QImageReader reader(hostPath);
  // "All Files" lets the user pick files whose extension says nothing about their format.
  reader.setDecideFormatFromContent(true);
  const QImage read = reader.read();
  const QImage image = MakeMonochrome(read, read.size());
  // A failed read has the size 0 x 0, for which MakeMonochrome() answers a null image too. All
  // checks come before the first assignment, so a refusal leaves the element as it was.
  if (image.isNull() || std::max(image.width(), image.height()) > kMaxPictureSide) return false;
  image_ = image;
  opaque_ = image.size();
  SetBounds({GetBounds().topLeft(), image.size()});
  Changed();
  return true;
}

void CPicture::ClearEnds(bool atRight, bool atBottom) {
  // If the last black column is 9 and the last black row 19, this is 10 x 20, and clearing only
  // the right end of a 32 x 32 image leaves 10 x 32. An image without black gets an empty part and
  // isn't drawn at all.
  const QSize black = SizeOfBlackPart(image_);
  if (atRight) opaque_.setWidth(black.width());
  if (atBottom) opaque_.setHeight(black.height());
}

// Readers stretch a whole tile into its rectangle: a smaller picture would shrink in it.
bool CPicture::IsTile() const { return image_.size() == QSize(kTileSize, kTileSize); }

// Must equal the number of records that Write() appends: a picture of 50 x 40 takes 2 x 2 tiles.
int CPicture::GetRecordCount() const { return IsTile() ? 1 : CountTiles(GetBounds().size()); }

QRect CPicture::GetOpaqueRect() const {
  // Also keeps the divisions below from a zero: a part that isn't empty means an image that isn't
  // empty.
  if (opaque_.isEmpty()) return {};
  const QRect& bounds = GetBounds();
  // With bounds 64 wide, 10 of 32 image columns cover 20 units. Draw() cuts source and target by
  // the same share, so the pixels keep their scale.
  return {bounds.topLeft(), QSize(MulDiv(bounds.width(), opaque_.width(), image_.width()),
                                  MulDiv(bounds.height(), opaque_.height(), image_.height()))};
}

void CPicture::Draw(QPainter& painter, DrawTarget) const {
  const QRect target = GetOpaqueRect();
  if (!target.isEmpty()) painter.drawImage(target, image_, QRect({0, 0}, opaque_));
}

void CPicture::Write(BigEndianWriter& file) {
  if (IsTile()) {
    WriteTile(file, GetBounds(), image_, {});
  } else {
    WriteTiles(file, GetBounds(), image_);
  }
}

void CPicture::Read(BigEndianReader& file) {
  // Takes only the pixels: the rectangle and the type, which WriteTile() puts before them, must
  // have been read by then.
  image_ = ReadTile(file);
  opaque_ = image_.size();
  Changed();
}

void CPicture::Serialize(QDataStream& stream) const {
  CBaseObject::Serialize(stream);
  // Deserialize() must read in this same order.
  WriteClipboardPicture(stream, image_);
  stream << opaque_;
}

void CPicture::Deserialize(QDataStream& stream) {
  CBaseObject::Deserialize(stream);
  image_ = ReadClipboardPicture(stream, QImage::Format_Mono);
  image_.setColorTable(MonochromeColors());
  stream >> opaque_;
  // The bytes may claim a part larger than the image, which GetOpaqueRect() and Draw() don't
  // expect.
  opaque_ = opaque_.boundedTo(image_.size());
}

}  // namespace lark
