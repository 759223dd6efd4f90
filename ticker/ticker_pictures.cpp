/*
 * Draws the ticker's pictures from lines and shapes on a grid of 16 by 16 units. DrawPicture moves
 * the origin to the wanted corner, picks the helper for the picture and adds the urgent mark where
 * needed. The helpers change pen and brush without putting them back, so they rely on the save and
 * restore around them. TickerIcon uses the same path, with a scaled painter, for four sizes of the
 * bell.
 */
#include "ticker/ticker_pictures.h"

#include <QPainterPath>

namespace lark {
namespace {

const QColor kNewPaper(0xff, 0xd8, 0x4a);
const QColor kPaper(0xf4, 0xf4, 0xf0);
const QColor kPaperLine(0x4a, 0x50, 0x58);
const QColor kAlarm(0xd0, 0x2a, 0x1e);
const QColor kDone(0x1a, 0x8f, 0x3c);
const QColor kBrass(0xe0, 0xa0, 0x20);

// The width is in grid units and grows with the painter's scale: 1 becomes 4 pixels in the
// 64-pixel icon.
QPen Line(const QColor& colour, qreal width = 1) {
  return {colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin};
}

void DrawClosedMail(QPainter& painter) {
  const QPointF flap[] = {{1.5, 4}, {8, 9.5}, {14.5, 4}};
  painter.setPen(Line(kPaperLine));
  painter.setBrush(kNewPaper);
  // Edges lie on halves so that a line one unit wide fills whole units: the left edge at 1.5
  // covers 1 to 2.
  painter.drawRoundedRect(QRectF(1.5, 3.5, 13, 9), 1, 1);
  painter.drawPolyline(flap, 3);
}

void DrawOpenMail(QPainter& painter) {
  const QPointF flap[] = {{1.5, 6.5}, {8, 1.5}, {14.5, 6.5}};
  const QPointF pocket[] = {{1.5, 6.5}, {8, 10.5}, {14.5, 6.5}};
  painter.setPen(Line(kPaperLine));
  painter.setBrush(kPaper);
  // drawPolygon closes the raised flap along y = 6.5, where the envelope's top edge follows; the
  // pocket below stays an open V.
  painter.drawPolygon(flap, 3);
  painter.drawRoundedRect(QRectF(1.5, 6.5, 13, 7.5), 1, 1);
  painter.drawPolyline(pocket, 3);
}

void DrawUrgentMark(QPainter& painter) {
  painter.setPen(Line(Qt::white));
  painter.setBrush(kAlarm);
  // The radius and half the white pen reach 12 + 3.5 + 0.5 = 16, just the picture's right edge.
  painter.drawEllipse(QPointF(12, 11.5), 3.5, 3.5);
  painter.setPen(Line(Qt::white, 1.3));
  painter.drawLine(QPointF(12, 9.6), QPointF(12, 11.7));
  // The round cap turns the point into a dot 1.3 units wide.
  painter.drawPoint(QPointF(12, 13.5));
}

void DrawReceipt(QPainter& painter) {
  const QPointF tick[] = {{5.5, 9.5}, {7.5, 11.5}, {13.5, 4.5}};
  painter.setPen(Line(kPaperLine));
  painter.setBrush(kPaper);
  painter.drawRoundedRect(QRectF(2.5, 1.5, 10, 13), 1, 1);
  painter.drawLine(QPointF(5, 4.5), QPointF(10, 4.5));
  painter.setPen(Line(kDone, 2));
  painter.drawPolyline(tick, 3);
}

void DrawBell(QPainter& painter) {
  QPainterPath bell(QPointF(2, 12));
  bell.cubicTo(4.5, 10, 3.5, 7, 4.5, 5);
  bell.cubicTo(5.5, 2.2, 10.5, 2.2, 11.5, 5);
  bell.cubicTo(12.5, 7, 11.5, 10, 14, 12);
  bell.closeSubpath();
  painter.setPen(Line(kPaperLine));
  painter.setBrush(kBrass);
  // The clapper spans 11.3 to 14.7 and is drawn first, so that the bell, whose rim is at 12,
  // covers its top.
  painter.drawEllipse(QPointF(8, 13), 1.7, 1.7);
  painter.drawPath(bell);
  painter.drawLine(QPointF(8, 1.5), QPointF(8, 2.5));
}

void DrawMenu(QPainter& painter, const QColor& ink) {
  for (const int y : {3, 7, 11}) painter.fillRect(3, y, 10, 2, ink);
}

// A window with an envelope in it.
void DrawClient(QPainter& painter, const QColor& ink) {
  const QPointF flap[] = {{4.5, 8}, {8, 10.7}, {11.5, 8}};
  painter.setPen(Line(ink, 1.2));
  painter.drawRoundedRect(QRectF(1.5, 2.5, 13, 11.5), 1.5, 1.5);
  painter.drawLine(QPointF(1.5, 5.3), QPointF(14.5, 5.3));
  painter.drawPolyline(flap, 3);
}

}  // namespace

void DrawPicture(QPainter& painter, QPointF corner, TickerPicture picture, const QColor& ink) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  // DrawClient sets no brush of its own; without this the caller's brush would fill its window.
  painter.setBrush(Qt::NoBrush);
  painter.translate(corner);
  switch (picture) {
    case TickerPicture::kBell:
      DrawBell(painter);
      break;
    case TickerPicture::kUnreadMail:
    case TickerPicture::kUrgentUnreadMail:
      DrawClosedMail(painter);
      break;
    case TickerPicture::kReadMail:
    case TickerPicture::kUrgentReadMail:
      DrawOpenMail(painter);
      break;
    case TickerPicture::kReceipt:
      DrawReceipt(painter);
      break;
    case TickerPicture::kMenu:
      DrawMenu(painter, ink);
      break;
    case TickerPicture::kClient:
      DrawClient(painter, ink);
      break;
  }
  if (picture == TickerPicture::kUrgentUnreadMail || picture == TickerPicture::kUrgentReadMail) {
    DrawUrgentMark(painter);
  }
  painter.restore();
}

QIcon TickerIcon() {
  QIcon icon;
  for (const int size : {16, 32, 48, 64}) {
    QPixmap pixmap(size, size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.scale(size / qreal{kPictureSize}, size / qreal{kPictureSize});
    DrawPicture(painter, {0, 0}, TickerPicture::kBell, Qt::black);
    // The painter would otherwise still be active on the pixmap when the icon takes it.
    painter.end();
    icon.addPixmap(pixmap);
  }
  return icon;
}

}  // namespace lark
