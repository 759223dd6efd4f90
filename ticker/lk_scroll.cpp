#include "ticker/lk_scroll.h"

#include <QEvent>
#include <QPainter>
#include <QResizeEvent>
#include <algorithm>
#include <cmath>
#include <string_view>
#include <unordered_set>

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

// The first item that wasn't there before; mail that was read since is known by its text.
size_t FindNew(const LtViewList& items, const LtViewList& before) {
  std::unordered_multiset<std::string_view> known;
  for (const LtViewItem& item : before) known.insert(item.text);
  const auto isNew = [&known](const LtViewItem& item) {
    const auto same = known.find(item.text);
    if (same == known.end()) return true;
    known.erase(same);
    return false;
  };
  return static_cast<size_t>(std::ranges::find_if(items, isNew) - items.begin());
}

// Where an item is after others were taken out; when it is gone too, the place of the next one.
size_t FindAgain(const LtViewList& items, const LtViewList& before, size_t item) {
  size_t place = 0;
  for (size_t i = 0; i < item; ++i) {
    if (place < items.size() && items[place].text == before[i].text) ++place;
  }
  return place;
}

}  // namespace

LkScroll::LkScroll(QWidget* parent) : QWidget(parent) {
  // The ticker sees to the mouse, also above the strip.
  setAttribute(Qt::WA_TransparentForMouseEvents);
  setAttribute(Qt::WA_OpaquePaintEvent);
  timer_.setTimerType(Qt::PreciseTimer);
  connect(&timer_, &QTimer::timeout, this, [this] { Advance(); });
}

void LkScroll::SetItems(LtViewList items) {
  if (items == items_) return;
  next_ = FindNew(items, items_);
  bool goesOn = false;
  if (next_ == items.size() && !items.empty()) {
    const size_t first = belt_.front().item;
    next_ = FindAgain(items, items_, first) % items.size();
    goesOn = items[next_].text == items_[first].text;
  }
  items_ = std::move(items);
  belt_.clear();
  if (!goesOn) {
    start_ = 0;
    // The separator follows the last item.
    if (next_ == 0 && items_.size() > 1 && items_[0].kind == ItemKind::kSeparator) next_ = 1;
  }
  FillBelt();
  UpdateTimer();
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
  if (!timer_.isActive()) timer_.start();
}

void LkScroll::Advance() {
  if (belt_.empty()) return;
  const int step = std::max(static_cast<int>(std::lround(amount_ * density_)), 1);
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
  for (const Place& place : belt_) end += place.picture.width();
  const int width = static_cast<int>(std::ceil(this->width() * density_));
  while (!items_.empty() && (end < width || belt_.empty())) {
    const auto shown = std::ranges::find(belt_, next_, &Place::item);
    belt_.push_back({next_, shown != belt_.end() ? shown->picture : Draw(items_[next_])});
    end += belt_.back().picture.width();
    next_ = (next_ + 1) % items_.size();
  }
  update();
}

void LkScroll::RedrawBelt() {
  if (!belt_.empty()) next_ = belt_.front().item;
  belt_.clear();
  FillBelt();
}

QImage LkScroll::Draw(const LtViewItem& item) const {
  const QString text = DisplayText(item.text);
  const int textWidth = text.isEmpty() ? 0 : kTextGap + fontMetrics().horizontalAdvance(text);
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
  picture.setDevicePixelRatio(1);
  return picture;
}

void LkScroll::DrawSeparator(QPainter& painter) const {
  painter.fillRect(0, 0, 3, height(), palette().color(QPalette::PlaceholderText));
  painter.fillRect(1, 0, 1, height(), palette().color(QPalette::Light));
}

void LkScroll::paintEvent(QPaintEvent*) {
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
