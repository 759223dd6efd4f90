/*
 * Draws the editor's pictures with painter calls instead of loading image files. MakeIcon wraps an
 * EditorIcon in a DrawnIcon, the engine that Qt asks to paint; its paint method maps the wanted
 * square to a field of 24 by 24 and runs the function that DrawingOf finds in its table. The
 * drawing functions share one painter and leave their pen and brush set, so the order of calls
 * within a picture decides both what covers what and which colours apply. paint saves and restores
 * the painter around them.
 */
#include "formeditor/editor_icons.h"

#include <QApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>
#include <QPixmap>
#include <functional>
#include <map>

namespace lark {
namespace {

// Every picture is drawn on a field of 24 by 24.
constexpr int kField = 24;
const QColor kWhite(255, 255, 255);
const QColor kAccent(0x2a, 0x74, 0xd0);

// Asks the palette at every drawing, so a picture follows a change of the desktop's colours. A
// constant would keep the old colour and would be set before the application exists.
QColor Ink() { return QApplication::palette().color(QPalette::ButtonText); }
QColor Paper() { return QApplication::palette().color(QPalette::Base); }

// Round caps reach half the width beyond both ends: a line from 3 to 21 with the default width
// covers 2 to 22 and still fits the field.
QPen Stroke(const QColor& colour, qreal width = 2) {
  return {colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin};
}

// Draws a sheet whose top right corner is turned down by fold. For the sheet {5, 3, 14, 18} and a
// fold of 5, the outline runs from (5, 3) to (14, 3), slants to (19, 8) and goes on to (19, 21)
// and (5, 21). The paper brush makes a sheet cover what was drawn before it.
void DrawSheet(QPainter& painter, const QRectF& sheet, qreal fold) {
  QPainterPath path;
  path.moveTo(sheet.topLeft());
  path.lineTo(sheet.right() - fold, sheet.top());
  path.lineTo(sheet.right(), sheet.top() + fold);
  path.lineTo(sheet.bottomRight());
  path.lineTo(sheet.bottomLeft());
  path.closeSubpath();
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawPath(path);
  // Without a fold both ends of the slant fall on the corner, which leaves a plain rectangle with
  // no crease to draw.
  if (fold <= 0) return;
  painter.drawLine(QPointF(sheet.right() - fold, sheet.top()),
                   QPointF(sheet.right() - fold, sheet.top() + fold));
  painter.drawLine(QPointF(sheet.right() - fold, sheet.top() + fold),
                   QPointF(sheet.right(), sheet.top() + fold));
}

// The four numbers of a line are its two end points, x1, y1, x2, y2, and not a width and height as
// in the QRectF calls. The brush stays as it was.
void DrawLines(QPainter& painter, const QColor& colour, std::initializer_list<QLineF> lines) {
  painter.setPen(Stroke(colour));
  for (const QLineF& line : lines) painter.drawLine(line);
}

void DrawNew(QPainter& painter) { DrawSheet(painter, {5, 3, 14, 18}, 5); }

void DrawOpen(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(QColor(0xf3, 0xc7, 0x5a));
  painter.drawPolygon(QPolygonF({{3, 20}, {3, 5}, {9, 5}, {11, 8}, {19, 8}, {19, 20}}));
  // The front is painted over the back and leans out to 22, past the back's edge at 19, which
  // makes the folder look open.
  painter.setBrush(QColor(0xff, 0xe0, 0x8f));
  painter.drawPolygon(QPolygonF({{3, 20}, {7, 12}, {22, 12}, {19, 20}}));
}

void DrawSave(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(kAccent);
  painter.drawPolygon(QPolygonF({{4, 4}, {17, 4}, {20, 7}, {20, 20}, {4, 20}}));
  // fillRect uses neither pen nor brush, so the two white areas get no outline.
  painter.fillRect(QRectF(8, 5, 8, 5), kWhite);
  painter.fillRect(QRectF(7, 13, 10, 6), kWhite);
}

void DrawPrint(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawRect(QRectF(7, 3, 10, 6));
  painter.setBrush(QColor(0xb8, 0xc0, 0xc8));
  painter.drawRoundedRect(QRectF(3, 9, 18, 8), 2, 2);
  // Painted last, over the body that ends at 17, so that the printed sheet seems to come out of
  // it.
  painter.setBrush(Paper());
  painter.drawRect(QRectF(7, 14, 10, 7));
}

// One function serves bold, italic and underlined letters, as the caller passes the QFont setter
// to switch on. The size is in pixels, here units of the field, so the letter grows with the
// painter's scale and not with the screen's resolution.
void DrawLetter(QPainter& painter, const char* letter, int size, void (QFont::*setStyle)(bool)) {
  QFont font("Times New Roman");
  // Makes Qt look for another font with serifs where the named one isn't installed.
  font.setStyleHint(QFont::Serif);
  font.setPixelSize(size);
  (font.*setStyle)(true);
  painter.setFont(font);
  painter.setPen(Ink());
  painter.drawText(QRectF(0, 0, kField, kField), Qt::AlignCenter, letter);
}

void DrawAbout(QPainter& painter) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(kAccent);
  painter.drawEllipse(QRectF(2, 2, 20, 20));
  painter.setBrush(kWhite);
  painter.drawEllipse(QRectF(10.5, 5.5, 3, 3));
  painter.drawRoundedRect(QRectF(10.5, 10, 3, 8.5), 1, 1);
}

void DrawCut(QPainter& painter) {
  DrawLines(painter, Ink(), {{7, 3, 15, 16}, {17, 3, 9, 16}});
  // Sets no brush, so the two rings are hollow as long as the painter arrives without one, as the
  // new painter in pixmap does.
  painter.setPen(Stroke(kAccent));
  painter.drawEllipse(QRectF(4, 15, 6, 6));
  painter.drawEllipse(QRectF(14, 15, 6, 6));
}

void DrawCopy(QPainter& painter) {
  DrawSheet(painter, {3, 3, 11, 13}, 0);
  DrawSheet(painter, {9, 8, 12, 13}, 4);
}

void DrawPaste(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(QColor(0xd8, 0xa8, 0x62));
  painter.drawRoundedRect(QRectF(4, 4, 14, 17), 1.5, 1.5);
  painter.setBrush(QColor(0xb8, 0xc0, 0xc8));
  painter.drawRect(QRectF(8, 2, 6, 4));
  DrawSheet(painter, {10, 10, 11, 12}, 4);
}

void DrawDelete(QPainter& painter) {
  painter.setPen(Stroke(QColor(0xc9, 0x28, 0x1c), 3));
  painter.drawLine(QLineF(6, 6, 18, 18));
  painter.drawLine(QLineF(18, 6, 6, 18));
}

void DrawProperties(QPainter& painter) {
  DrawSheet(painter, {4, 3, 16, 18}, 0);
  DrawLines(painter, kAccent, {{8, 8, 9, 8}, {8, 12, 9, 12}, {8, 16, 9, 16}});
  DrawLines(painter, Ink(), {{12, 8, 16, 8}, {12, 12, 16, 12}, {12, 16, 16, 16}});
}

void DrawDots(QPainter& painter) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(Ink());
  // x and y take the values 4, 9, 14 and 19, which gives 16 squares; subtracting 1 centres each
  // square of 2 by 2 on its point.
  for (int x = 4; x < kField; x += 5) {
    for (int y = 4; y < kField; y += 5) painter.drawRect(QRectF(x - 1, y - 1, 2, 2));
  }
}

void DrawSnap(QPainter& painter) {
  DrawDots(painter);
  painter.setPen(Stroke(kAccent));
  painter.setBrush(Paper());
  // The corners lie at 9 and 19, exactly on points of the grid that DrawDots has just drawn.
  painter.drawRect(QRectF(9, 9, 10, 10));
}

// Two sheets of which the one that moves is blue.
void DrawOrder(QPainter& painter, bool isMovingInFront, bool isWholeWay) {
  // The sheets overlap between 9 and 15, and front is drawn second, so it hides that part of rear.
  const QRectF rear(3, 3, 12, 12);
  const QRectF front(9, 9, 12, 12);
  painter.setPen(Stroke(Ink()));
  painter.setBrush(isMovingInFront ? Paper() : kAccent);
  painter.drawRect(rear);
  painter.setBrush(isMovingInFront ? kAccent : Paper());
  painter.drawRect(front);
  // A small square in a free corner marks "to front" and "to back" as against a single step. It
  // takes the brush set last: blue for the front, paper for the back.
  if (!isWholeWay) return;
  const QPointF corner = isMovingInFront ? QPointF(18, 3) : QPointF(3, 19);
  painter.drawRect(QRectF(corner, QSizeF(3, 3)));
}

void DrawSelect(QPainter& painter) {
  // Ink and paper change places here: a thin rim of paper sets the dark arrow off from a dark
  // ground.
  painter.setPen(Stroke(Paper(), 1));
  painter.setBrush(Ink());
  painter.drawPolygon(
      QPolygonF({{6, 2}, {6, 19}, {10.2, 15.2}, {13, 21.5}, {16, 20.2}, {13.2, 14}, {19, 14}}));
}

void DrawStaticText(QPainter& painter) { DrawLetter(painter, "A", 22, &QFont::setBold); }

void DrawEditText(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawRect(QRectF(2, 5, 20, 14));
  DrawLines(painter, kAccent, {{7, 9, 7, 15}, {5, 8.5, 9, 8.5}, {5, 15.5, 9, 15.5}});
}

void DrawCheckbox(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawRect(QRectF(4, 4, 16, 16));
  painter.setPen(Stroke(kAccent, 3));
  painter.drawPolyline(QPolygonF({{8, 12}, {11, 16}, {17, 8}}));
}

void DrawPicture(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawRect(QRectF(3, 4, 18, 16));
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(0xf3, 0xb0, 0x2e));
  painter.drawEllipse(QRectF(14, 7, 4, 4));
  painter.setBrush(QColor(0x3b, 0x9a, 0x55));
  // The points at 4, 19 and 20 lie on the inner edge of the frame's stroke, which is 2 wide, so
  // the hills touch the frame without covering it.
  painter.drawPolygon(QPolygonF({{4, 19}, {9, 10}, {13, 16}, {15, 13.5}, {20, 19}}));
}

void DrawShape(QPainter& painter, qreal corner) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawRoundedRect(QRectF(3, 5, 18, 14), corner, corner);
}

void DrawEllipse(QPainter& painter) {
  painter.setPen(Stroke(Ink()));
  painter.setBrush(Paper());
  painter.drawEllipse(QRectF(3, 5, 18, 14));
}

void DrawAlignment(QPainter& painter, qreal share) {
  painter.setPen(Stroke(Ink()));
  int row = 0;
  for (const qreal width : {18, 11, 18, 11}) {
    const qreal left = 3 + (18 - width) * share;
    const qreal y = 5 + 5 * row++;
    painter.drawLine(QLineF(left, y, left + width, y));
  }
}

// Uses fixed colours in place of Ink and Paper, so this picture looks the same under any palette.
void DrawProgram(QPainter& painter) {
  painter.setPen(Stroke(QColor(0x3c, 0x46, 0x50), 1.5));
  painter.setBrush(kWhite);
  painter.drawRoundedRect(QRectF(3, 2, 15, 20), 1, 1);
  painter.setBrush(QColor(0xd9, 0xe8, 0xfa));
  painter.drawRect(QRectF(6, 5, 9, 3));
  painter.drawRect(QRectF(6, 11, 9, 8));
  painter.setBrush(QColor(0xff, 0xb5, 0x2e));
  painter.drawPolygon(QPolygonF({{11, 17}, {12, 13.5}, {19.5, 6}, {22, 8.5}, {14.5, 16}}));
}

using Drawing = std::function<void(QPainter&)>;

// The table is built at the first call and then kept, so the returned reference stays valid. A new
// EditorIcon needs an entry here, because at() throws for one that has none; kNone has none, and
// MakeIcon keeps it away.
const Drawing& DrawingOf(EditorIcon icon) {
  static const std::map<EditorIcon, Drawing> kDrawings = {
      {EditorIcon::kNew, DrawNew},
      {EditorIcon::kOpen, DrawOpen},
      {EditorIcon::kSave, DrawSave},
      {EditorIcon::kPrint, DrawPrint},
      {EditorIcon::kAbout, DrawAbout},
      {EditorIcon::kCut, DrawCut},
      {EditorIcon::kCopy, DrawCopy},
      {EditorIcon::kPaste, DrawPaste},
      {EditorIcon::kDelete, DrawDelete},
      {EditorIcon::kProperties, DrawProperties},
      {EditorIcon::kGrid, DrawDots},
      {EditorIcon::kSnap, DrawSnap},
      {EditorIcon::kToFront, [](QPainter& painter) { DrawOrder(painter, true, true); }},
      {EditorIcon::kToBack, [](QPainter& painter) { DrawOrder(painter, false, true); }},
      {EditorIcon::kForward, [](QPainter& painter) { DrawOrder(painter, true, false); }},
      {EditorIcon::kBackward, [](QPainter& painter) { DrawOrder(painter, false, false); }},
      {EditorIcon::kSelect, DrawSelect},
      {EditorIcon::kStaticText, DrawStaticText},
      {EditorIcon::kEditText, DrawEditText},
      {EditorIcon::kCheckbox, DrawCheckbox},
      {EditorIcon::kPicture, DrawPicture},
      {EditorIcon::kLine,
       [](QPainter& painter) {
         DrawLines(painter, Ink(), {{3, 12, 21, 12}});
       }},
      {EditorIcon::kRectangle, [](QPainter& painter) { DrawShape(painter, 0); }},
      {EditorIcon::kRoundRectangle, [](QPainter& painter) { DrawShape(painter, 5); }},
      {EditorIcon::kEllipse, DrawEllipse},
      {EditorIcon::kBold, [](QPainter& painter) { DrawLetter(painter, "B", 19, &QFont::setBold); }},
      {EditorIcon::kItalic, [](QPainter& painter) { DrawLetter(painter, "I", 19, &QFont::setItalic); }},
      {EditorIcon::kUnderline, [](QPainter& painter) { DrawLetter(painter, "U", 19, &QFont::setUnderline); }},
      {EditorIcon::kAlignLeft, [](QPainter& painter) { DrawAlignment(painter, 0); }},
      {EditorIcon::kAlignCenter, [](QPainter& painter) { DrawAlignment(painter, 0.5); }},
      {EditorIcon::kAlignRight, [](QPainter& painter) { DrawAlignment(painter, 1); }},
      {EditorIcon::kProgram, DrawProgram},
  };
  return kDrawings.at(icon);
}

class DrawnIcon : public QIconEngine {
 public:
  explicit DrawnIcon(EditorIcon icon) : icon_(icon) {}

  void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
    // The largest square that fits, so a picture is never stretched in a rectangle that is wider
    // or higher.
    const int side = std::min(rect.width(), rect.height());
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    // QRect::center() rounds down, hence the 1: in a width of 32 with a side of 24 the centre is
    // 15, and 15 + 1 - 12 gives the margin of 4.
    painter->translate(rect.center().x() + 1 - side / 2, rect.center().y() + 1 - side / 2);
    // The conversion to qreal prevents a whole-number division, which would turn 16 / 24 into 0
    // and the picture into nothing.
    painter->scale(qreal(side) / kField, qreal(side) / kField);
    if (mode == QIcon::Disabled) painter->setOpacity(0.35);
    DrawingOf(icon_)(*painter);
    painter->restore();
  }

  QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
    QPixmap picture(size);
    // A new QPixmap has undefined contents, and the drawings leave much of the field untouched.
    // Filling has to come before a painter opens on the pixmap.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    paint(&painter, QRect(QPoint(0, 0), size), mode, state);
    return picture;
  }

  // QIcon asks for this when a shared icon is about to change; the copy belongs to the caller.
  QIconEngine* clone() const override { return new DrawnIcon(icon_); }

 private:
  const EditorIcon icon_;
};

}  // namespace

// The QIcon owns the engine and deletes it. For kNone the result is a null icon, so nothing is
// drawn and the table isn't asked.
QIcon MakeIcon(EditorIcon icon) { return icon == EditorIcon::kNone ? QIcon() : QIcon(new DrawnIcon(icon)); }

}  // namespace lark
