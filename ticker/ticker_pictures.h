#pragma once

#include <QColor>
#include <QIcon>
#include <QPainter>

namespace lark {

enum class TickerPicture {
  kBell,
  kUnreadMail,
  kReadMail,
  kUrgentUnreadMail,
  kUrgentReadMail,
  kReceipt,
  kMenu,
  kClient,
};

constexpr int kPictureSize = 16;

// Draws the picture with its upper left corner there. It is drawn anew for every size and density of the
// screen, so it is always sharp. `ink` is the colour of its lines.
void DrawPicture(QPainter& painter, QPointF corner, TickerPicture picture, const QColor& ink);

// The picture that the program's windows bear.
QIcon TickerIcon();

}  // namespace lark
