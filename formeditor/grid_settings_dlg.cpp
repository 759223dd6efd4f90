/*
 * Snaps points and rectangles to the grid and lets the user set its spacing and weight. FormGrid
 * does the arithmetic without knowing the dialog. The dialog works on a copy, so the caller's grid
 * stays as it is until the caller takes the result of Grid.
 */
#include "formeditor/grid_settings_dlg.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QVBoxLayout>

#include "formeditor/form_units.h"

namespace lark {
namespace {

// The view draws no dots at this weight. DrawGrid has the same 8 as kNoGrid, and the two must
// change together.
constexpr int kLightest = 8;

// With a spacing of 8, 12 gives (12 + 3) / 8 * 8 = 8 and 13 gives 16.
int SnapTo(int spacing, int position) { return (position + spacing / 2 - 1) / spacing * spacing; }

QSpinBox* SpacingBox(int spacing) {
  QSpinBox* box = new QSpinBox;
  // SnapTo divides by the spacing, so 0 must stay out of reach.
  box->setRange(2, 64);
  box->setValue(spacing);
  return box;
}

}  // namespace

QPoint FormGrid::Snap(const QPoint& point) const {
  return {SnapTo(spacingX, point.x()), SnapTo(spacingY, point.y())};
}

// A side that the handle doesn't move keeps its place even off the grid. With a spacing of 8 and
// the left handle, a left edge at 13 goes to 16 and the right edge stays, so the width shrinks by
// 3. For kInside the size is kept instead.
QRect FormGrid::Snap(const QRect& bounds, Handle handle) const {
  const QPoint first = Snap(bounds.topLeft());
  const QPoint last = Snap({RightEdge(bounds), BottomEdge(bounds)});
  if (handle == Handle::kInside) return {first, bounds.size()};
  int left = bounds.left();
  int top = bounds.top();
  int right = RightEdge(bounds);
  int bottom = BottomEdge(bounds);
  const HandleSides sides = SidesOf(handle);
  if (sides.across < 0) left = first.x();
  if (sides.across > 0) right = last.x();
  if (sides.down < 0) top = first.y();
  if (sides.down > 0) bottom = last.y();
  return RectOfEdges(left, top, right, bottom);
}

CGridSettingsDlg::CGridSettingsDlg(const FormGrid& grid, QWidget* parent)
    : QDialog(parent),
      grid_(grid),
      weight_(new QSlider(Qt::Horizontal)),
      horizontal_(SpacingBox(grid.spacingX)),
      vertical_(SpacingBox(grid.spacingY)) {
  setWindowTitle("Grid Settings");
  weight_->setRange(0, kLightest);
  weight_->setPageStep(1);
  weight_->setTickPosition(QSlider::TicksBelow);
  weight_->setTickInterval(1);
  weight_->setValue(grid.weight);

  QGroupBox* shade = new QGroupBox("Line Weight");
  QHBoxLayout* shadeLayout = new QHBoxLayout(shade);
  shadeLayout->addWidget(new QLabel("Darkest"));
  shadeLayout->addWidget(weight_, 1);
  shadeLayout->addWidget(new QLabel("Lightest"));

  QGroupBox* spacing = new QGroupBox("Grid Spacing");
  QFormLayout* spacingLayout = new QFormLayout(spacing);
  spacingLayout->addRow("&Horizontal", horizontal_);
  spacingLayout->addRow("&Vertical", vertical_);

  QDialogButtonBox* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

  QVBoxLayout* layout = new QVBoxLayout(this);
  layout->addWidget(shade);
  layout->addWidget(spacing);
  layout->addStretch();
  layout->addWidget(buttons);
}

FormGrid CGridSettingsDlg::Grid() const {
  // Starts from the grid that was passed in, because isSnapping has no control here and must
  // survive.
  FormGrid grid = grid_;
  grid.spacingX = horizontal_->value();
  grid.spacingY = vertical_->value();
  grid.weight = weight_->value();
  return grid;
}

}  // namespace lark
