/*
 * Moves texts and pictures through a QDataStream and checks what comes in. Bad input sets the
 * stream's status instead of throwing, so callers have to look at the status after reading.
 */
#include "formeditor/clipboard_values.h"

#include <QPixelFormat>
#include <cstring>

#include "formeditor/picture_tiles.h"
#include "formeditor/text_object.h"

namespace lark {
namespace {

// Rows of pictures begin at multiples of four bytes.
qsizetype SizeInBytes(const QSize& size, int bitsPerPixel) {
  // Rounded up to whole 32-bit words: 33 pixels of 1 bit take (33 + 31) / 32 * 4 = 8 bytes a row.
  // Starting with qsizetype keeps the product from being computed as an int.
  return (qsizetype{size.width()} * bitsPerPixel + 31) / 32 * 4 * size.height();
}

bool IsPossibleSide(int length) { return length > 0 && length <= kMaxPictureSide; }

}  // namespace

void WriteClipboardText(QDataStream& stream, const std::string& text) {
  stream << QByteArray::fromStdString(text);
}

std::string ReadClipboardText(QDataStream& stream) {
  QByteArray text;
  stream >> text;
  const bool isTooLong = static_cast<size_t>(text.size()) > TextObject::kMaxTextLength;
  // The text is returned even so; only the status tells that it can't be used.
  if (isTooLong || text.contains('\0')) stream.setStatus(QDataStream::ReadCorruptData);
  return text.toStdString();
}

void WriteClipboardPicture(QDataStream& stream, const QImage& picture) {
  // The format isn't written, so the reader has to name the same one.
  stream << picture.size()
         << QByteArray(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes());
}

QImage ReadClipboardPicture(QDataStream& stream, QImage::Format format) {
  QSize size;
  QByteArray bits;
  stream >> size >> bits;
  const int bitsPerPixel = QImage::toPixelFormat(format).bitsPerPixel();
  // The sides are checked before an image of that size is allocated, and the equal byte count
  // keeps the copy below within both buffers.
  if (IsPossibleSide(size.width()) && IsPossibleSide(size.height()) &&
      bits.size() == SizeInBytes(size, bitsPerPixel)) {
    QImage picture(size, format);
    if (!picture.isNull()) {
      std::memcpy(picture.bits(), bits.constData(), static_cast<size_t>(bits.size()));
      return picture;
    }
  }
  stream.setStatus(QDataStream::ReadCorruptData);
  return {};
}

}  // namespace lark
