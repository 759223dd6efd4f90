#pragma once

#include <QDialog>
#include <QPoint>
#include <QSlider>
#include <QSpinBox>

#include "formeditor/object_tracker.h"

namespace lark {

// The dots on the page and what snaps to them. Each view has its own; it isn't stored.
struct FormGrid {
  bool isSnapping = false;
  int spacingX = 8;
  int spacingY = 8;
  int weight = 4;  // 0 draws black dots, 7 the lightest, 8 none

  // A point half-way between two lines goes to the lower one.
  QPoint Snap(const QPoint& point) const;
  // Moves the sides that the handle moves to the grid; for kInside the whole rectangle, by its upper left
  // corner.
  QRect Snap(const QRect& bounds, Handle handle) const;
};

class CGridSettingsDlg : public QDialog {
 public:
  CGridSettingsDlg(const FormGrid& grid, QWidget* parent);

  // The grid with the user's values.
  FormGrid Grid() const;

 private:
  FormGrid grid_;
  QSlider* weight_;
  QSpinBox* horizontal_;
  QSpinBox* vertical_;
};

}  // namespace lark
