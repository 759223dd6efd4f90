#pragma once

#include <QImage>

#include "foundation/big_endian.h"

namespace lark {

// Form files hold pictures in tiles of 32 x 32 pixels of one bit: 1 is black.
inline constexpr int kTileSize = 32;
// The largest coordinate that form files can hold.
inline constexpr int kMaxPictureSide = 32767;

// White and black: what the bits 0 and 1 of a picture mean.
QList<QRgb> MonochromeColors();

// The picture as it shows at this size: black where a pixel is nearer to black than to white, white where it
// is transparent. Answers a picture of QImage::Format_Mono, whose bits are those of form files.
QImage MakeMonochrome(const QImage& picture, const QSize& size);

// How far the black pixels reach to the right and down.
QSize SizeOfBlackPart(const QImage& monochrome);

int CountTiles(const QSize& pictureSize);

// Appends a record with this rectangle and the pixels from `corner` on; white where the picture ends.
void WriteTile(BigEndianWriter& file, const QRect& rectangle, const QImage& monochrome, const QPoint& corner);
// Appends the picture as it shows within the bounds: one record for each tile, row by row.
void WriteTiles(BigEndianWriter& file, const QRect& bounds, const QImage& picture);

// The pixels of one record.
QImage ReadTile(BigEndianReader& file);

}  // namespace lark
