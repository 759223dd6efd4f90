#pragma once

#include <QRect>
#include <cstdint>

namespace lark {

// One arrangement of the About box. Places count in units that grow with the font: a text line is 8 high, and
// 13 units across are as long as 12 units down.
struct AboutLayout {
  uint32_t number;  // by which callers choose it
  QSize size;
  QRect banner;  // the plain picture, 6 to 1
  QRect emblem;  // the framed picture, a square
  const char* versionLabel;
  QRect version;  // label and number
  QRect about;    // what the programs are
  QRect notes;    // the group with the menu and the note
  QRect ok;
};

// Null when there is no such layout.
const AboutLayout* FindAboutLayout(uint32_t number);

// From a layout's units to points of the screen.
QRect ToScreen(const QRect& units, int lineHeight);

}  // namespace lark
