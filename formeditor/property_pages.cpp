/*
 * Implements the pages on which the user edits an element's position, caption, field kind, check
 * mark or line width. LoadFromObject() fills a page's controls from an element and StoreToObject()
 * writes them back; in between, the controls report edits through Changed(). Loading must not
 * count as an edit, so Qt's controls are either set with their signals blocked or connected by
 * signals that only a click sends. Apart from the location page, each page casts the element to
 * its own class, and the cast throws for an element of another one.
 */
#include "formeditor/property_pages.h"

#include <QFormLayout>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QVBoxLayout>

#include "formeditor/checkbox.h"
#include "formeditor/edit_text.h"
#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"
#include "platform/desktop/display_text.h"

namespace lark {
namespace {

// Sets a control to what the element holds: no change by the user.
template <typename Control, typename Value>
void Show(Control* control, void (Control::*set)(Value), Value value) {
  // Lasts until the function returns. Without it, loading the first edge would already report a
  // change, with the other edges still those of the previous element.
  const QSignalBlocker blocker(control);
  (control->*set)(value);
}

QLabel* MakeLabel(const char* text, QWidget* buddy) {
  QLabel* label = new QLabel(text);
  // The buddy gets the focus when the user presses the letter marked with & in the label.
  label->setBuddy(buddy);
  return label;
}

}  // namespace

CLocationPage::CLocationPage()
    : top_(MakeEdge()),
      bottom_(MakeEdge()),
      left_(MakeEdge()),
      right_(MakeEdge()),
      height_(new QLabel),
      width_(new QLabel) {
  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(MakeLabel("&Top:", top_), 0, 0);
  layout->addWidget(top_, 0, 1);
  layout->addWidget(MakeLabel("&Left:", left_), 0, 3);
  layout->addWidget(left_, 0, 4);
  layout->addWidget(MakeLabel("&Bottom:", bottom_), 1, 0);
  layout->addWidget(bottom_, 1, 1);
  layout->addWidget(MakeLabel("&Right:", right_), 1, 3);
  layout->addWidget(right_, 1, 4);
  layout->addWidget(new QLabel("Height:"), 2, 0);
  layout->addWidget(height_, 2, 1);
  layout->addWidget(new QLabel("Width:"), 2, 3);
  layout->addWidget(width_, 2, 4);
  layout->setColumnMinimumWidth(2, 12);
  layout->setColumnStretch(1, 1);
  layout->setColumnStretch(4, 1);
  // The empty last row takes all spare height and keeps the fields together at the top.
  layout->setRowStretch(3, 1);
}

QSpinBox* CLocationPage::MakeEdge() {
  QSpinBox* edge = new QSpinBox;
  edge->setRange(-999, 9999);
  // UpdateSize() reads all four edges and writes both labels, so no value may change until the
  // constructor has made them all.
  connect(edge, &QSpinBox::valueChanged, [this] {
    Changed();
    UpdateSize();
  });
  // Comes when the user presses Enter or leaves the field, not on each keystroke as above.
  // onFinish may be unset.
  connect(edge, &QSpinBox::editingFinished, [this] {
    if (onFinish) onFinish();
  });
  return edge;
}

void CLocationPage::LoadFromObject(CBaseObject& object) {
  const QRect& bounds = object.GetBounds();
  Show(top_, &QSpinBox::setValue, bounds.top());
  // QRect::bottom() wouldn't do: it is one less than top plus height, while UpdateSize() takes the
  // plain difference as the height.
  Show(bottom_, &QSpinBox::setValue, BottomEdge(bounds));
  Show(left_, &QSpinBox::setValue, bounds.left());
  Show(right_, &QSpinBox::setValue, RightEdge(bounds));
  // The blocked signals didn't do this.
  UpdateSize();
}

void CLocationPage::StoreToObject(CBaseObject& object) {
  // All four edges go in one call, so the element doesn't pass through rectangles that are half
  // old and half new.
  object.MoveTo(RectOfEdges(left_->value(), top_->value(), right_->value(), bottom_->value()));
}

void CLocationPage::UpdateSize() {
  // Top 10 and bottom 30 show as 20. The number is negative while the bottom lies above the top.
  height_->setNum(bottom_->value() - top_->value());
  width_->setNum(right_->value() - left_->value());
}

CStaticTextPage::CStaticTextPage() : text_(new FormTextEdit) {
  text_->onEdit = [this] { Changed(); };
  QVBoxLayout* layout = new QVBoxLayout(this);
  layout->addWidget(MakeLabel("&Caption:", text_));
  layout->addWidget(text_);
}

void CStaticTextPage::LoadFromObject(CBaseObject& object) {
  text_->SetText(dynamic_cast<const CStaticText&>(object).GetText());
}

void CStaticTextPage::StoreToObject(CBaseObject& object) {
  dynamic_cast<CStaticText&>(object).SetText(text_->Text());
}

CCheckBoxPage::CCheckBoxPage()
    : label_(new FormTextEdit), isChecked_(new QCheckBox("Default setting is &checked")) {
  label_->onEdit = [this] { Changed(); };
  // toggled also comes when the program sets the box, which is why LoadFromObject() has to block
  // it.
  connect(isChecked_, &QCheckBox::toggled, [this] { Changed(); });
  QVBoxLayout* layout = new QVBoxLayout(this);
  layout->addWidget(MakeLabel("C&aption:", label_));
  layout->addWidget(label_);
  layout->addWidget(isChecked_);
}

void CCheckBoxPage::LoadFromObject(CBaseObject& object) {
  const auto& box = dynamic_cast<const CCheckbox&>(object);
  label_->SetText(box.GetLabel());
  // The class is named because setChecked() belongs to QAbstractButton: from a QCheckBox pointer
  // and this method the compiler would deduce two different controls.
  Show<QAbstractButton>(isChecked_, &QAbstractButton::setChecked, box.IsChecked());
}

void CCheckBoxPage::StoreToObject(CBaseObject& object) {
  auto& box = dynamic_cast<CCheckbox&>(object);
  box.SetChecked(isChecked_->isChecked());
  box.SetLabel(label_->Text());
}

CEditTextPage::CEditTextPage()
    : date_(new QRadioButton("&Date")),
      time_(new QRadioButton("&Time")),
      other_(new QRadioButton("&Other")),
      text_(new FormTextEdit),
      hasScrollBar_(new QCheckBox("Include &scroll bar")) {
  for (QRadioButton* kind : {date_, time_, other_}) {
    // clicked comes once for a choice by the user. toggled would come twice, for the button that
    // goes off and the one that goes on, and also on loading.
    connect(kind, &QRadioButton::clicked, [this] { OnChangeKind(); });
  }
  text_->onEdit = [this] { Changed(); };
  connect(hasScrollBar_, &QCheckBox::clicked, [this] { Changed(); });
  QHBoxLayout* kinds = new QHBoxLayout;
  // Buttons with the same parent exclude each other, and the layout makes the page their parent.
  // StoreToObject() relies on one choice at most.
  for (QRadioButton* kind : {date_, time_, other_}) kinds->addWidget(kind);
  kinds->addStretch();
  QVBoxLayout* layout = new QVBoxLayout(this);
  layout->addLayout(kinds);
  layout->addWidget(MakeLabel("&Caption:", text_));
  layout->addWidget(text_);
  layout->addWidget(hasScrollBar_);
}

void CEditTextPage::LoadFromObject(CBaseObject& object) {
  auto& field = dynamic_cast<CEditText&>(object);
  const FieldKind kind = field.UpdateFieldKind();
  QRadioButton* button = kind == FieldKind::kDate ? date_ : kind == FieldKind::kTime ? time_ : other_;
  // Sends no clicked, so OnChangeKind() doesn't run and replace the element's caption with the
  // standard text.
  button->setChecked(true);
  text_->SetText(field.GetText());
  hasScrollBar_->setChecked(field.HasScrollBar());
  // Needed here because OnChangeKind() isn't called on loading.
  EnableTextFields();
}

void CEditTextPage::StoreToObject(CBaseObject& object) {
  auto& field = dynamic_cast<CEditText&>(object);
  const FieldKind kind = date_->isChecked()   ? FieldKind::kDate
                         : time_->isChecked() ? FieldKind::kTime
                                              : FieldKind::kPlain;
  field.SetText(text_->Text());
  field.SetFieldKind(kind);
  // A date or time field disables the box, so a tick left over from "Other" counts as no scroll
  // bar. A box is also disabled when the page around it is: storing from a disabled page would
  // drop the scroll bar.
  field.SetScrollBar(hasScrollBar_->isEnabled() && hasScrollBar_->isChecked(), false);
  // The element has the last word on its scroll bar, so the box shows what it really has now. This
  // sends no clicked and so reports no further change.
  hasScrollBar_->setChecked(field.HasScrollBar());
}

void CEditTextPage::OnChangeKind() {
  // Date and time replace the caption with their standard text. "Other" keeps what is there, as a
  // start for the user's own.
  if (date_->isChecked()) text_->SetText(LoadString(FormString::kDateField));
  if (time_->isChecked()) text_->SetText(LoadString(FormString::kTimeField));
  EnableTextFields();
  // Comes last, so that whoever stores the page in response finds the new text and the right
  // fields enabled.
  Changed();
}

void CEditTextPage::EnableTextFields() {
  text_->setEnabled(other_->isChecked());
  hasScrollBar_->setEnabled(other_->isChecked());
}

CShapePage::CShapePage(int widest) : width_(new QSpinBox) {
  // Set before connecting: a new spin box holds 0, and the minimum of 1 moves it, which would
  // otherwise report a change.
  width_->setRange(1, widest);
  connect(width_, &QSpinBox::valueChanged, [this] { Changed(); });
  QFormLayout* layout = new QFormLayout(this);
  layout->addRow("Pen &Width:", width_);
}

void CShapePage::LoadFromObject(CBaseObject& object) {
  Show(width_, &QSpinBox::setValue, dynamic_cast<const CShape&>(object).GetLineWidth());
}

void CShapePage::StoreToObject(CBaseObject& object) {
  dynamic_cast<CShape&>(object).SetLineWidth(width_->value());
}

CLinePage::CLinePage() : CShapePage(9), direction_(new QLabel) {
  // The cast is unchecked and holds because the constructor of CShapePage has already installed a
  // QFormLayout.
  static_cast<QFormLayout*>(layout())->addRow("Direction:", direction_);
}

void CLinePage::LoadFromObject(CBaseObject& object) {
  CShapePage::LoadFromObject(object);
  // For show only: the inherited StoreToObject() writes back nothing but the width.
  direction_->setText(dynamic_cast<const CLineShape&>(object).IsVertical() ? "Vertical" : "Horizontal");
}

}  // namespace lark
