/*
 * Paints an About box's emblem and banner with QPainter, encodes both as PNG and adds them to the
 * resources under the numbers that the caller chose. Both pictures use one emblem routine, which
 * scales the drawing into the rectangle it is given. The encoded bytes live in a static container,
 * because the resources only point at them.
 */
#include "platform/desktop/about_pictures.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <deque>

#include "platform/desktop/display_text.h"
#include "platform/resources.h"

namespace lark {
namespace {

// Large enough for the densest screens. The About box gives its frames the same proportions.
constexpr QSize kEmblemSize(512, 512);
// The rectangles in DrawBanner are measured in these pixels, so they have to change along with
// this size.
constexpr QSize kBannerSize(1536, 256);

// Emblems are drawn on a square of 100 by 100.
constexpr qreal kGrid = 100;

const QColor kNight(0x12, 0x3a, 0x5e), kDay(0x2f, 0x8f, 0xb5), kLine(0x2b, 0x3d, 0x4f),
    kPaper(0xff, 0xff, 0xff), kShade(0xdd, 0xe8, 0xef), kIn(0x1f, 0x9d, 0x55), kOut(0xe0, 0x7a, 0x1f);

QPen Pen(const QColor& colour, qreal width) {
  return QPen(colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
}

// Since y grows downwards, direction 1 points down and -1 points up. With the tip at (30, 94) and
// direction 1, the head's corners lie at y 82 and the shaft ends at y 69.
void DrawArrow(QPainter& painter, QPointF tip, qreal direction, const QColor& colour) {
  const QPolygonF arrow({tip, tip + QPointF(11, -12 * direction), tip + QPointF(4.5, -12 * direction),
                         tip + QPointF(4.5, -25 * direction), tip + QPointF(-4.5, -25 * direction),
                         tip + QPointF(-4.5, -12 * direction), tip + QPointF(-11, -12 * direction)});
  painter.setPen(Pen(kPaper, 3));
  painter.setBrush(colour);
  painter.drawPolygon(arrow);
}

void DrawEnvelope(QPainter& painter) {
  const QRectF paper(12, 28, 76, 50);
  painter.setPen(Pen(kLine, 3));
  painter.setBrush(kPaper);
  painter.drawRoundedRect(paper, 4, 4);
  // The lower folds stop where the flap's edge passes: at x 41 it lies at y 30 + 27 * 30 / 36 =
  // 52.5. The flap is painted after them and covers their ends.
  painter.drawLine(QPointF(14, 76), QPointF(41, 52));
  painter.drawLine(QPointF(86, 76), QPointF(59, 52));
  painter.setBrush(kShade);
  painter.drawPolygon(QPolygonF({{14, 30}, {50, 60}, {86, 30}}));
}

void DrawMail(QPainter& painter) {
  DrawEnvelope(painter);
  DrawArrow(painter, {30, 94}, 1, kIn);
  DrawArrow(painter, {70, 63}, -1, kOut);
}

// The pencil lies along the x axis with its point at the origin. The translation puts the point at
// (56, 84), and the turn by -45 degrees lets the shaft rise to the right.
void DrawPencil(QPainter& painter) {
  painter.save();
  painter.translate(56, 84);
  painter.rotate(-45);
  painter.setPen(Pen(kLine, 2.5));
  painter.setBrush(kOut);
  painter.drawRect(QRectF(12, -6, 34, 12));
  painter.setBrush(kShade);
  painter.drawPolygon(QPolygonF({{0, 0}, {12, -6}, {12, 6}}));
  painter.restore();
}

void DrawForm(QPainter& painter) {
  painter.setPen(Pen(kLine, 3));
  painter.setBrush(kPaper);
  painter.drawRoundedRect(QRectF(18, 10, 60, 80), 3, 3);
  painter.setBrush(kShade);
  painter.setPen(Pen(kDay, 2.5));
  for (const qreal top : {20, 37}) painter.drawRect(QRectF(27, top, 42, 10));
  painter.drawRect(QRectF(27, 56, 10, 10));
  painter.setPen(Pen(kIn, 3.5));
  painter.drawPolyline(QPolygonF({{29, 61}, {32, 64}, {38, 54}}));
  painter.setPen(Pen(kDay, 2.5));
  painter.drawLine(QPointF(43, 61), QPointF(58, 61));
  painter.drawLine(QPointF(27, 77), QPointF(46, 77));
  DrawPencil(painter);
}

void DrawEmblem(QPainter& painter, AboutEmblem emblem, const QRectF& place) {
  painter.save();
  painter.translate(place.topLeft());
  // Pen widths grow too: in a place 380 pixels wide one unit is 3.8 pixels, so a line of 3 units
  // becomes 11.4 pixels thick.
  painter.scale(place.width() / kGrid, place.height() / kGrid);
  emblem == AboutEmblem::kMail ? DrawMail(painter) : DrawForm(painter);
  painter.restore();
}

// The text on one line, smaller when it would pass the width.
void DrawLine(QPainter& painter, const QString& text, const QRectF& place, QFont::Weight weight) {
  QFont font = QGuiApplication::font();
  font.setWeight(weight);
  font.setPixelSize(static_cast<int>(place.height()));
  const qreal width = QFontMetricsF(font).horizontalAdvance(text);
  // A text that measures 1550 pixels at height 92, in a place 1240 wide, gets 92 * 1240 / 1550 =
  // 73.6, cut to 73.
  if (width > place.width()) font.setPixelSize(static_cast<int>(place.height() * place.width() / width));
  painter.setFont(font);
  painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextDontClip, text);
}

QImage DrawFramedPicture(const AboutArt& art) {
  QImage picture(kEmblemSize, QImage::Format_RGB32);
  // A new QImage holds uninitialised memory, so the background must be filled before the emblem is
  // drawn.
  picture.fill(QColor(0xea, 0xf4, 0xf9));
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  DrawEmblem(painter, art.emblem, picture.rect());
  return picture;
}

QImage DrawBanner(const AboutArt& art) {
  QImage picture(kBannerSize, QImage::Format_RGB32);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  QLinearGradient sky(picture.rect().topLeft(), picture.rect().bottomRight());
  sky.setColorAt(0, kNight);
  sky.setColorAt(1, kDay);
  painter.fillRect(picture.rect(), sky);
  painter.setOpacity(0.18);
  // The square reaches from y -60 to 320 and to x 1560, so the picture's top, bottom and right
  // edges cut the emblem off.
  DrawEmblem(painter, art.emblem, QRectF(1180, -60, 380, 380));
  painter.setOpacity(1);
  painter.setPen(kPaper);
  DrawLine(painter, DisplayText(art.name), QRectF(60, 48, 1240, 92), QFont::Bold);
  DrawLine(painter, DisplayText(art.purpose), QRectF(62, 158, 1240, 46), QFont::Normal);
  return picture;
}

void Add(uint32_t number, const QImage& picture) {
  // Resources keep no copy of their bytes.
  static std::deque<QByteArray> files;
  QBuffer file(&files.emplace_back());
  file.open(QIODevice::WriteOnly);
  picture.save(&file, "PNG");
  // The address is taken after the save, because writing through the buffer can move the array's
  // bytes. A deque leaves earlier elements in place when it grows.
  const QByteArray& bytes = files.back();
  ByteBlocks{{"BITMAP",
              std::to_string(number),
              {reinterpret_cast<const uint8_t*>(bytes.constData()), static_cast<size_t>(bytes.size())}}};
}

}  // namespace

void AddAboutPictures(const AboutArt& art) {
  if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance())) return;
  // The plain picture is added last, so finding it means that an earlier call got through both.
  if (FindResource("BITMAP", std::to_string(art.plainPicture))) return;
  Add(art.framedPicture, DrawFramedPicture(art));
  Add(art.plainPicture, DrawBanner(art));
}

}  // namespace lark
