/*
 * Builds the preferences dialog and keeps two sets of settings apart. The slider, font and colour
 * change choice_, which goes to tryOut_ at once so that the ticker can show it. The boxes and
 * choices of mail are read only when the dialog is accepted. Until then settings_ stays as it was,
 * so rejecting has nothing to undo here; whoever passed tryOut must bring back the old look.
 */
#include "ticker/lt_preferences.h"

#include <QColorDialog>
#include <QDialogButtonBox>
#include <QFontDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <algorithm>

#include "platform/desktop/dialogs.h"

namespace lark {
namespace {

constexpr int kFastest = 100;  // the slider's right end; its position and the pause between steps make 100

// The two choices exclude each other, but the settings may hold both or none.
void LinkChoices(QRadioButton& chosen, QRadioButton& other) {
  // Otherwise Qt would keep exactly one of the two checked, and stored settings with both or none
  // couldn't be shown.
  chosen.setAutoExclusive(false);
  QObject::connect(&chosen, &QRadioButton::clicked, &chosen, [&chosen, &other] {
    // Without Qt's exclusion, a click on a checked button clears it, so it is checked again. Only
    // clicks come here, not setChecked, so the two handlers don't call each other.
    chosen.setChecked(true);
    other.setChecked(false);
  });
}

}  // namespace

LtPreferences::LtPreferences(LtPrefData& settings, std::function<void(const LtPrefData&)> tryOut,
                             QWidget* parent)
    : QDialog(parent), settings_(settings), choice_(settings), tryOut_(std::move(tryOut)) {
  setWindowTitle("LK Pro Scrollbell Preferences");
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(MakeItemsBox());
  // The controls are members, though the layout gives them a parent. They are destroyed before the
  // dialog's base, which takes them off its list of children, so nothing is deleted twice.
  layout->addWidget(&hideWhenEmpty_);
  layout->addLayout(MakeSpeedRow());
  layout->addLayout(MakeButtonRow());
  // Keeps the dialog at the size its contents need.
  layout->setSizeConstraint(QLayout::SetFixedSize);

  hideWhenEmpty_.setChecked(settings.display.hideWhenEmpty);
  speed_.setRange(1, kFastest);
  // Turns the pause around: 10 milliseconds put the slider at 90. A pause of 100 or more gives 0,
  // which the range lifts to 1. The range must be set first, since Qt's default ends at 99.
  speed_.setValue(kFastest - std::clamp(settings.scrollSpeed, 0, kFastest));
  // Connected after the value is set, so that opening the dialog tries nothing out.
  connect(&speed_, &QSlider::valueChanged, this, [this](int position) { OnSpeed(position); });
}

QWidget* LtPreferences::MakeItemsBox() {
  // Has no parent until the constructor puts it into the dialog's layout.
  auto* box = new QGroupBox("Items To Display");
  auto* grid = new QGridLayout(box);
  grid->addWidget(&allMessages_, 0, 0);
  grid->addWidget(&unreadOnly_, 0, 1);
  grid->addWidget(&returnReceipts_, 1, 0);
  grid->addWidget(&subAccounts_, 2, 0);
  grid->addWidget(&sharedMailBoxes_, 3, 0);
  LinkChoices(allMessages_, unreadOnly_);
  LinkChoices(unreadOnly_, allMessages_);

  const DisplaySettings& display = settings_.display;
  allMessages_.setChecked(display.allMessages);
  unreadOnly_.setChecked(display.unreadOnly);
  returnReceipts_.setChecked(display.returnReceipts);
  subAccounts_.setChecked(display.subAccounts);
  sharedMailBoxes_.setChecked(display.sharedMailBoxes);
  return box;
}

QLayout* LtPreferences::MakeSpeedRow() {
  auto* grid = new QGridLayout;
  auto* label = new QLabel("Scroll Speed:");
  label->setBuddy(&speed_);
  grid->addWidget(new QLabel("Slow"), 0, 1, Qt::AlignLeft);
  grid->addWidget(new QLabel("Fast"), 0, 2, Qt::AlignRight);
  grid->addWidget(label, 1, 0);
  // Spans both columns, so that "Slow" and "Fast" stand above its ends.
  grid->addWidget(&speed_, 1, 1, 1, 2);
  return grid;
}

QLayout* LtPreferences::MakeButtonRow() {
  auto* row = new QHBoxLayout;
  auto* font = new QPushButton("&Font");
  auto* colour = new QPushButton("&Colour...");
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  // In a dialog, a focused button would otherwise take the Enter key from OK.
  for (QPushButton* button : {font, colour}) button->setAutoDefault(false);
  buttons->button(QDialogButtonBox::Ok)->setDefault(true);
  connect(font, &QPushButton::clicked, this, [this] { OnFont(); });
  connect(colour, &QPushButton::clicked, this, [this] { OnColour(); });
  connect(buttons, &QDialogButtonBox::accepted, this, &LtPreferences::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &LtPreferences::reject);
  row->addWidget(font);
  row->addWidget(colour);
  row->addStretch();
  row->addWidget(buttons);
  return row;
}

void LtPreferences::OnSpeed(int position) {
  // The right end, 100, means no pause at all; the left end, 1, means 99 milliseconds.
  choice_.scrollSpeed = kFastest - position;
  tryOut_(choice_);
}

void LtPreferences::OnFont() {
  QFont font = FontOf(choice_.font);
  font.setFamily(QFontInfo(font).family());  // a missing font is shown by another
  QFontDialog dialog(font, this);
  dialog.setOption(QFontDialog::DontUseNativeDialog);  // some lack underlined and struck out
  // Cancelling leaves choice_ as it was and tries nothing out.
  if (RunDialog(dialog) != QDialog::Accepted) return;
  choice_.font = LogFontOf(dialog.selectedFont());
  tryOut_(choice_);
}

void LtPreferences::OnColour() {
  // Starts from the colour really shown, even if the stored value stands for the desktop's.
  // Accepting stores that colour as a fixed one.
  QColorDialog dialog(TextColourOf(choice_.textColour, palette()), this);
  dialog.setWindowTitle("Colour");
  if (RunDialog(dialog) != QDialog::Accepted) return;
  choice_.textColour = StoredColourOf(dialog.selectedColor());
  tryOut_(choice_);
}

// Copies field by field rather than assigning choice_ whole, whose place and width date from when
// the dialog was opened.
void LtPreferences::accept() {
  constexpr int kMostAmount = 10;
  DisplaySettings& display = settings_.display;
  display.allMessages = allMessages_.isChecked();
  display.unreadOnly = unreadOnly_.isChecked();
  display.returnReceipts = returnReceipts_.isChecked();
  display.subAccounts = subAccounts_.isChecked();
  display.sharedMailBoxes = sharedMailBoxes_.isChecked();
  display.hideWhenEmpty = hideWhenEmpty_.isChecked();
  settings_.scrollSpeed = kFastest - speed_.value();
  // No control shows this amount, so it is only brought into its range: a stored 0 becomes 1, and
  // 50 becomes 10.
  settings_.scrollAmount = std::clamp(settings_.scrollAmount, 1, kMostAmount);
  settings_.font = choice_.font;
  settings_.textColour = choice_.textColour;
  // Comes last, as it tells listeners that the dialog was accepted, and settings_ must be complete
  // by then.
  QDialog::accept();
}

}  // namespace lark
