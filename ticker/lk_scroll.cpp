/*
 * Draws list items into pictures and moves a row of these pictures leftwards across the widget.
 * New items, a step of the timer, a new size or a new look all end in FillBelt, which adds and
 * draws places until the row reaches the right edge; paintEvent then just copies pictures. The
 * places in belt_ and next_ are indexes into items_, so SetItems must renumber them whenever it
 * replaces the list. Positions and picture widths count device pixels, the layout inside a picture
 * Qt's logical ones.
 */
#include "ticker/lk_scroll.h"

#include <QEvent>
#include <QPainter>
#include <QResizeEvent>
#include <algorithm>
#include <cmath>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/desktop/display_text.h"
#include "ticker/ticker_pictures.h"

namespace lark {
namespace {

constexpr int kCellWidth = 16;  // of the picture in front of the text
constexpr int kTextGap = 2;
constexpr int kLargestStep = 1000;
constexpr std::chrono::milliseconds kShortestDelay{10};

TickerPicture PictureOf(const LtViewItem& item) {
  switch (item.kind) {
    case ItemKind::kUrgent:
      return item.isRead ? TickerPicture::kUrgentReadMail : TickerPicture::kUrgentUnreadMail;
    case ItemKind::kMessage:
      return item.isRead ? TickerPicture::kReadMail : TickerPicture::kUnreadMail;
    case ItemKind::kReceipt:
      return TickerPicture::kReceipt;
    default:
      return TickerPicture::kBell;
  }
}

constexpr size_t kGone = SIZE_MAX;

struct Changes {
  std::vector<size_t> places;  // of the old items among the new ones, or kGone
  std::vector<size_t> newItems;
};

// Items are known by their texts, which stay when mail is read.
Changes Compare(const LtViewList& before, const LtViewList& items) {
  std::unordered_map<std::string_view, std::vector<size_t>> known;
  // Goes backwards so that the lowest index is at the back and equal texts are paired in their
  // order: with two equal items before and three now, the first two keep their places and the
  // third is new. The keys point into the texts of both lists, so neither may change during the
  // comparison.
  for (size_t i = before.size(); i-- > 0;) known[before[i].text].push_back(i);
  Changes changes{std::vector<size_t>(before.size(), kGone), {}};
  for (size_t i = 0; i < items.size(); ++i) {
    std::vector<size_t>& same = known[items[i].text];
    if (same.empty()) {
      changes.newItems.push_back(i);
    } else {
      changes.places[same.back()] = i;
      same.pop_back();
    }
  }
  return changes;
}

}  // namespace

LkScroll::LkScroll(QWidget* parent) : QWidget(parent) {
  // The ticker sees to the mouse, also above the strip.
  setAttribute(Qt::WA_TransparentForMouseEvents);
  // Qt doesn't clear the background then, so paintEvent has to cover the whole strip. The belt
  // does, for start_ is never above 0 and FillBelt goes on to the right edge.
  setAttribute(Qt::WA_OpaquePaintEvent);
  timer_.setTimerType(Qt::PreciseTimer);
  connect(&timer_, &QTimer::timeout, this, [this] { Advance(); });
}

bool LkScroll::SetItems(LtViewList items) {
  if (items == items_) return false;
  const auto [places, newItems] = Compare(items_, items);
  items_ = std::move(items);
  if (belt_.empty() || places[belt_.front().item] == kGone) start_ = 0;
  // The pictures go too: an item with the same text may have been read since, which changes its
  // envelope.
  for (Place& place : belt_) place = {places[place.item], QImage()};
  std::erase_if(belt_, [](const Place& place) { return place.item == kGone; });
  if (belt_.empty()) {
    // The separator follows the last item.
    next_ = items_.size() > 1 && items_[0].kind == ItemKind::kSeparator ? 1 : 0;
  } else {
    for (const size_t item : newItems) belt_.push_back({item, QImage()});
    while (next_ < places.size() && places[next_] == kGone) ++next_;
    next_ = next_ < places.size() ? places[next_] : 0;
  }
  FillBelt();
  UpdateTimer();
  return !newItems.empty();
}

void LkScroll::SetTextStyle(const LogFont& font, uint32_t textColour) {
  textColour_ = textColour;
  setFont(FontOf(font));
  RedrawBelt();
}

void LkScroll::SetPace(int amount, std::chrono::milliseconds delay) {
  amount_ = std::clamp(amount, 0, kLargestStep);
  timer_.setInterval(std::max(delay, kShortestDelay));
  UpdateTimer();
}

void LkScroll::UpdateTimer() {
  const bool moves = isVisible() && !items_.empty() && amount_ > 0;
  if (!moves) return timer_.stop();
  // Starting a running timer would begin its interval anew, and frequent calls would hold up the
  // next step.
  if (!timer_.isActive()) timer_.start();
}

void LkScroll::Advance() {
  if (belt_.empty()) return;
  const int step = std::max(static_cast<int>(std::lround(amount_ * density_)), 1);
  // With a step of 1 and a front picture 40 wide, start_ goes down to -40, where the second
  // picture stands at 0. The next step drops the front and puts the second at -1.
  if (start_ > -belt_.front().picture.width()) {
    start_ -= step;
  } else {
    belt_.pop_front();
    start_ = -step;
  }
  FillBelt();
}

void LkScroll::FillBelt() {
  int end = start_;
  const int width = static_cast<int>(std::ceil(this->width() * density_));
  // Takes at least one place even when the strip has no width, so that with items the belt has a
  // front and this front has a picture, whose width Advance needs.
  for (size_t i = 0; !items_.empty() && (end < width || i == 0); ++i) {
    if (i == belt_.size()) {
      belt_.push_back({next_, QImage()});
      next_ = (next_ + 1) % items_.size();
    }
    Place& place = belt_[i];
    // A short list stands on the belt several times. The search finds the item's first place,
    // whose picture is shared; if that is this very place, it is drawn now.
    const QImage& shown = std::ranges::find(belt_, place.item, &Place::item)->picture;
    if (place.picture.isNull()) place.picture = shown.isNull() ? Draw(items_[place.item]) : shown;
    end += place.picture.width();
  }
  update();
}

void LkScroll::RedrawBelt() {
  for (Place& place : belt_) place.picture = QImage();
  FillBelt();
}

QImage LkScroll::Draw(const LtViewItem& item) const {
  const QString text = DisplayText(item.text);
  const int textWidth = text.isEmpty() ? 0 : kTextGap + fontMetrics().horizontalAdvance(text);
  // At a density of 1.5 a text 40 wide gives (16 + 2 + 40) * 1.5 = 87 device pixels.
  const QSizeF size = QSizeF(kCellWidth + textWidth, std::max(height(), 1)) * density_;
  QImage picture(static_cast<int>(std::lround(size.width())), static_cast<int>(std::ceil(size.height())),
                 QImage::Format_RGB32);
  picture.fill(palette().color(QPalette::Base));
  picture.setDevicePixelRatio(density_);
  QPainter painter(&picture);
  if (item.kind == ItemKind::kSeparator) {
    DrawSeparator(painter);
  } else {
    DrawPicture(painter, QPointF(0, (height() - kPictureSize) / 2), PictureOf(item),
                palette().color(QPalette::Text));
  }
  painter.setFont(font());
  painter.setPen(TextColourOf(textColour_, palette()));
  const int baseline = (height() - fontMetrics().height()) / 2 + fontMetrics().ascent();
  painter.drawText(kCellWidth + kTextGap, baseline, text);
  painter.end();
  // The ratio let the painter work in logical pixels. Without it paintEvent can place the picture
  // by device pixels.
  picture.setDevicePixelRatio(1);
  return picture;
}

void LkScroll::DrawSeparator(QPainter& painter) const {
  painter.fillRect(0, 0, 3, height(), palette().color(QPalette::PlaceholderText));
  painter.fillRect(1, 0, 1, height(), palette().color(QPalette::Light));
}

void LkScroll::paintEvent(QPaintEvent*) {
  // Pictures of another density are redone before they are shown. The update() in FillBelt asks
  // for one more paint, which finds the densities equal.
  if (density_ != devicePixelRatioF()) {
    density_ = devicePixelRatioF();
    RedrawBelt();
  }
  QPainter painter(this);
  if (belt_.empty()) return painter.fillRect(rect(), palette().color(QPalette::Base));
  painter.scale(1 / density_, 1 / density_);
  int x = start_;
  for (const Place& place : belt_) {
    painter.drawImage(x, 0, place.picture);
    x += place.picture.width();
  }
}

void LkScroll::resizeEvent(QResizeEvent* event) {
  // The height is part of each picture; a new width just needs more or fewer of them.
  if (event->oldSize().height() == height()) {
    FillBelt();
  } else {
    RedrawBelt();
  }
}

void LkScroll::showEvent(QShowEvent*) { UpdateTimer(); }

void LkScroll::hideEvent(QHideEvent*) { UpdateTimer(); }

void LkScroll::changeEvent(QEvent* event) {
  if (event->type() == QEvent::PaletteChange) RedrawBelt();
  QWidget::changeEvent(event);
}

}  // namespace lark
