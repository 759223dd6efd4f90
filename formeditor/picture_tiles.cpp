/*
 * Converts images to black and white and moves them to and from the tile records of form files.
 * Writing renders the picture at its size on the form and cuts it up row by row; reading gives
 * back single tiles and doesn't join them. Index 1 is black in the images made here, as in the
 * files, so bits pass between the two unchanged.
 */
#include "formeditor/picture_tiles.h"

#include <QPainter>
#include <cstring>

#include "formeditor/base_object.h"
#include "formeditor/form_file_format.h"

namespace lark {
namespace {

constexpr size_t kBytesPerRow = kTileSize / 8;

// Rounds up: 32 pixels need one tile, 50 need two, 0 none.
int TilesAlong(int length) { return (length + kTileSize - 1) / kTileSize; }

QImage MakeWhite(const QSize& size) {
  QImage image(size, QImage::Format_Mono);
  image.setColorTable(MonochromeColors());
  image.fill(0);
  return image;
}

}  // namespace

QList<QRgb> MonochromeColors() { return {qRgb(255, 255, 255), qRgb(0, 0, 0)}; }

QImage MakeMonochrome(const QImage& picture, const QSize& size) {
  QImage flat(size, QImage::Format_RGB32);
  QImage result = MakeWhite(size);
  // QImage is null for an empty size or when memory runs out; callers get a null image in both
  // cases.
  if (flat.isNull() || result.isNull()) return {};
  flat.fill(Qt::white);
  // The temporary painter ends with this statement, before the pixels are read below.
  QPainter(&flat).drawImage(flat.rect(), picture);
  for (int y = 0; y < flat.height(); ++y) {
    const auto* pixels = reinterpret_cast<const QRgb*>(flat.constScanLine(y));
    uint8_t* bits = result.scanLine(y);
    for (int x = 0; x < flat.width(); ++x) {
      // The leftmost pixel is the highest bit: x = 10 sets 0x20 in byte 1. Only black is set, as
      // the image starts out white.
      if (qGray(pixels[x]) < 128) bits[x / 8] |= 0x80 >> x % 8;
    }
  }
  return result;
}

QSize SizeOfBlackPart(const QImage& monochrome) {
  QSize size(0, 0);
  for (int y = 0; y < monochrome.height(); ++y) {
    for (int x = 0; x < monochrome.width(); ++x) {
      // Each direction grows on its own: black at (9, 2) and (4, 19) gives 10 x 20.
      if (monochrome.pixelIndex(x, y) == 1) size = size.expandedTo({x + 1, y + 1});
    }
  }
  return size;
}

int CountTiles(const QSize& pictureSize) {
  return TilesAlong(pictureSize.width()) * TilesAlong(pictureSize.height());
}

void WriteTile(BigEndianWriter& file, const QRect& rectangle, const QImage& monochrome,
               const QPoint& corner) {
  WriteFrmRect(file, rectangle.translated(0, kFrmTopOffset));
  file.Word(static_cast<uint16_t>(ObjectType::kPicture));
  for (int row = 0; row < kTileSize; ++row) {
    uint32_t bits = 0;
    for (int column = 0; column < kTileSize; ++column) {
      const QPoint pixel = corner + QPoint(column, row);
      // Column 0 ends up in the highest bit. Pixels beyond the image count as white.
      bits = bits << 1 | (monochrome.valid(pixel) && monochrome.pixelIndex(pixel) == 1 ? 1 : 0);
    }
    file.Long(bits);
  }
}

void WriteTiles(BigEndianWriter& file, const QRect& bounds, const QImage& picture) {
  const QImage shown = MakeMonochrome(picture, bounds.size());
  for (int y = 0; y < bounds.height(); y += kTileSize) {
    for (int x = 0; x < bounds.width(); x += kTileSize) {
      const QPoint corner(x, y);
      // Tiles keep their full size at the edges: for bounds of 50 x 40 the last one starts at (32,
      // 32) and holds 18 x 8 pixels of the picture, the rest white.
      WriteTile(file, QRect(bounds.topLeft() + corner, QSize(kTileSize, kTileSize)), shown, corner);
    }
  }
}

QImage ReadTile(BigEndianReader& file) {
  QImage tile = MakeWhite({kTileSize, kTileSize});
  for (int row = 0; row < kTileSize; ++row) {
    // Rows in the file have the bit order of Format_Mono, so the four bytes are copied as they
    // are.
    std::memcpy(tile.scanLine(row), file.Text(kBytesPerRow).data(), kBytesPerRow);
  }
  return tile;
}

}  // namespace lark
