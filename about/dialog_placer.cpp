/*
 * Treats each axis by itself: centres the dialog over the parent, then moves it just far enough to
 * lie on the screen.
 */
#include "about/dialog_placer.h"

#include <algorithm>

namespace lark {
namespace {

struct Span {
  int start;
  int length;
};

int PlaceAlong(int dialog, Span parent, Span screen) {
  const int middle = parent.start + (parent.length - dialog) / 2;
  // With a dialog longer than the screen the upper bound would fall below the lower one, which
  // std::clamp doesn't allow.
  return std::clamp(middle, screen.start, screen.start + screen.length - dialog);
}

}  // namespace

QPoint PlaceOverParent(QSize dialog, const QRect& parent, const QRect& screen) {
  return {PlaceAlong(dialog.width(), {parent.x(), parent.width()}, {screen.x(), screen.width()}),
          PlaceAlong(dialog.height(), {parent.y(), parent.height()}, {screen.y(), screen.height()})};
}

}  // namespace lark
