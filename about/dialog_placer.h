#pragma once

#include <QRect>

namespace lark {

// Where a dialog of this size stands: over the middle of its parent, but wholly on the screen. It must not be
// larger than the screen.
QPoint PlaceOverParent(QSize dialog, const QRect& parent, const QRect& screen);

}  // namespace lark
