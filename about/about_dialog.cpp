/*
 * Builds a box of fixed size from a layout whose rectangles Place turns into points, so that it
 * grows with the font. The texts, the notes group and the OK button are child widgets; the two
 * pictures are painted on the window itself, beneath them. Texts are converted while the
 * constructor runs, but the layout is held by reference and must outlive the box. The box takes
 * its place over the parent when it is shown.
 */
#include "about/about_dialog.h"

#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QShowEvent>
#include <QToolButton>

#include "about/about_entries.h"
#include "about/dialog_placer.h"
#include "platform/desktop/display_text.h"

namespace lark {
namespace {

// Pictures of few points keep their edges when they grow, others stay smooth when they shrink.
QImage Fit(const QImage& logo, QSize size) {
  // One side that grows is enough: a logo of 100 by 100 in a frame of 120 by 80 is scaled without
  // smoothing.
  const bool grows = size.width() > logo.width() || size.height() > logo.height();
  return logo.scaled(size, Qt::IgnoreAspectRatio, grows ? Qt::FastTransformation : Qt::SmoothTransformation);
}

}  // namespace

AboutDialog::AboutDialog(const AboutLayout& layout, const Contents& contents, QWidget* parent)
    : QDialog(parent), layout_(layout), emblem_(contents.emblem), banner_(contents.banner) {
  setWindowTitle("About");
  setFixedSize(Place(QRect({0, 0}, layout.size)).size());
  AddVersion(contents.version);
  AddText("about", "A companion of the Larkspire mail client. It works on the same folders and accounts.",
          layout.about);
  AddNotes(contents.entries);
  AddOk();
}

QRect AboutDialog::Place(const QRect& units) const { return ToScreen(units, fontMetrics().height()); }

void AboutDialog::AddText(const char* name, const QString& text, const QRect& units) {
  QLabel* label = new QLabel(text, this);
  label->setObjectName(name);
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(true);
  label->setAlignment(Qt::AlignLeft | Qt::AlignTop);
  label->setGeometry(Place(units));
}

void AboutDialog::AddVersion(std::string_view version) {
  constexpr int kLabelWidth = 36;
  QRect label = layout_.version;
  label.setWidth(kLabelWidth);
  AddText("versionLabel", layout_.versionLabel, label);
  // In layout 104 the row starts at 72 and is 199 wide: the label takes 72 to 108, the number the
  // 163 units after it.
  AddText("version", DisplayText(version), layout_.version.adjusted(kLabelWidth, 0, 0, 0));
}

void AboutDialog::AddNotes(std::string_view entries) {
  QGroupBox* group = new QGroupBox(this);
  group->setGeometry(Place(layout_.notes));

  QToolButton* button = new QToolButton(group);
  QMenu* menu = new QMenu(button);
  button->setObjectName("entries");
  button->setText("Notes");
  button->setPopupMode(QToolButton::InstantPopup);
  button->setMenu(menu);
  // Places inside the group count from its corner, since these widgets are its children.
  button->setGeometry(Place({6, 5, 50, 13}));

  notes_ = new QPlainTextEdit("Click the drop-down list to display applicable copyright notes.", group);
  notes_->setObjectName("notes");
  notes_->setReadOnly(true);
  notes_->setFrameShape(QFrame::NoFrame);
  notes_->viewport()->setAutoFillBackground(false);
  // It stands on the window's own ground, which may be as dark as the text of fields.
  QPalette colours;
  colours.setColor(QPalette::Text, palette().color(QPalette::WindowText));
  notes_->setPalette(colours);
  notes_->setGeometry(Place({4, 21, layout_.notes.width() - 8, layout_.notes.height() - 24}));

  // Each action keeps its own converted note, so a pick doesn't need the caller's list. The menu
  // belongs to the box and goes with it, and so do the handlers that hold `this`.
  for (const AboutEntry& entry : SplitEntries(entries)) {
    menu->addAction(DisplayText(entry.text),
                    [this, detail = DisplayText(entry.detail)] { notes_->setPlainText(detail); });
  }
}

void AboutDialog::AddOk() {
  QPushButton* ok = new QPushButton("OK", this);
  ok->setObjectName("ok");
  ok->setDefault(true);
  ok->setGeometry(Place(layout_.ok));
  ok->setFocus();
  connect(ok, &QPushButton::clicked, this, &QDialog::accept);
}

void AboutDialog::showEvent(QShowEvent* event) {
  const QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
  const QRect available = (owner ? owner : this)->screen()->geometry();
  // Spontaneous events come from the window system, as when a minimized box returns; it then stays
  // where the user left it. The size check keeps the precondition of PlaceOverParent.
  if (!event->spontaneous() && width() <= available.width() && height() <= available.height()) {
    move(PlaceOverParent(size(), owner ? owner->frameGeometry() : available, available));
  }
  QDialog::showEvent(event);
}

void AboutDialog::paintEvent(QPaintEvent* event) {
  QDialog::paintEvent(event);
  QPainter painter(this);
  const QRect emblem = Place(layout_.emblem);
  DrawLogo(painter, banner_, Place(layout_.banner));
  DrawLogo(painter, emblem_, emblem);
  // Half a point inwards puts the line wholly inside the emblem's rectangle. It comes last, so
  // that the picture can't cover it, and is drawn even without a picture.
  painter.setPen(QPen(Qt::black, 1, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
  painter.drawRect(QRectF(emblem).adjusted(0.5, 0.5, -0.5, -0.5));
}

void AboutDialog::DrawLogo(QPainter& painter, const QImage& logo, const QRect& frame) const {
  // At a pixel ratio of 2, a frame of 90 by 90 gets 180 by 180 pixels, so the picture stays sharp
  // there.
  if (!logo.isNull()) painter.drawImage(frame, Fit(logo, frame.size() * devicePixelRatioF()));
}

}  // namespace lark
