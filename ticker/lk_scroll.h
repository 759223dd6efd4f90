#pragma once

#include <QImage>
#include <QTimer>
#include <QWidget>
#include <chrono>
#include <deque>

#include "ticker/lt_pref_data.h"
#include "ticker/lt_view_list.h"

namespace lark {

// The strip on which the items go by, from right to left: an endless belt that begins again with the first
// item after the last. Only what is in view exists as a picture. While the strip is hidden, empty or stands
// still, nothing runs.
class LkScroll : public QWidget {
 public:
  explicit LkScroll(QWidget* parent);

  // What is new comes in behind what is in view, for in a full mailbox its turn would come after hours. What
  // is gone leaves the strip at once. Answers whether anything is new.
  bool SetItems(LtViewList items);
  bool IsEmpty() const { return items_.empty(); }

  void SetTextStyle(const LogFont& font, uint32_t textColour);
  int LineHeight() const { return fontMetrics().height(); }

  // Pixels of a step, and the time between two.
  void SetPace(int amount, std::chrono::milliseconds delay);
  // Moves the belt; the strip's own timer does.
  void Advance();
  bool IsMoving() const { return timer_.isActive(); }

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  struct Place {
    size_t item;
    QImage picture;  // in pixels of the screen, as all positions on the belt; none until it comes into view
  };

  void FillBelt();
  void RedrawBelt();
  QImage Draw(const LtViewItem& item) const;
  void DrawSeparator(QPainter& painter) const;
  void UpdateTimer();

  LtViewList items_;
  std::deque<Place> belt_;
  int start_ = 0;    // of the belt's first picture
  size_t next_ = 0;  // the item that comes after the belt's last picture
  qreal density_ = 1;
  uint32_t textColour_ = kDesktopTextColour;
  int amount_ = 0;
  QTimer timer_;
};

}  // namespace lark
