/*
 * Lets the user choose font and size for the selection. A field remembers in isEdited_ that the
 * user has changed it, and Commit turns that into one Committed signal; the bar then checks the
 * text and emits FaceChosen or SizeChosen, without touching an element itself. In the other
 * direction, SyncToSelection shows what the selected elements have in common. Returned says that
 * the user is done with the bar.
 */
#include "formeditor/style_bar.h"

#include <QAbstractItemView>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <utility>

#include "formeditor/editor_texts.h"
#include "formeditor/text_style_manager.h"
#include "formeditor/typed_text.h"
#include "platform/desktop/display_text.h"
#include "platform/message_box.h"

namespace lark {
namespace {

// The first three are on offer everywhere: the system has something to put in their place.
constexpr const char* kUsualFaces[] = {"Arial", "Courier New", "Times New Roman"};
// These are offered if they are installed.
constexpr const char* kOtherFaces[] = {"Garamond", "MS Sans Serif", "MS Serif", "Symbol", "System"};

void TellUser(EditorText text) {
  MessageBox(kNoWindow, LoadString(text), LoadString(EditorText::kProgramTitle),
             kBoxOk | kBoxIconInformation);
}

// Bitmap fonts have sizes of their own.
QList<int> SizesOf(const QString& face) {
  if (!QFontDatabase::isSmoothlyScalable(face)) {
    if (const QList<int> sizes = QFontDatabase::pointSizes(face); !sizes.empty()) return sizes;
  }
  return {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
}

}  // namespace

CLocalComboBox::CLocalComboBox(int textLimit) {
  setEditable(true);
  setInsertPolicy(NoInsert);
  setCompleter(nullptr);
  lineEdit()->setMaxLength(textLimit);
  view()->installEventFilter(this);
  // textEdited comes from the user's typing, not from setText, so text set by the program isn't
  // taken for a choice.
  connect(lineEdit(), &QLineEdit::textEdited, [this] { isEdited_ = true; });
  connect(this, &QComboBox::activated, [this] {
    // The closing list has just cleared the mark, and without it Commit would do nothing.
    isEdited_ = true;
    Commit();
    emit Returned();
  });
}

void CLocalComboBox::SetTheText(const QString& text) {
  isEdited_ = false;
  if (text == lineEdit()->text()) return;
  // Choosing an entry also replaces the text, and -1 empties it, so the text is set afterwards and
  // keeps its own spelling.
  setCurrentIndex(findText(text, Qt::MatchFixedString));
  lineEdit()->setText(text);
  lineEdit()->setCursorPosition(0);
}

void CLocalComboBox::Commit() {
  // The mark is cleared before the signal goes out. If a receiver shows a message or moves the
  // focus and so leads here again, nothing is sent twice.
  if (std::exchange(isEdited_, false)) emit Committed();
}

// The typed text stays in the field until SetTheText replaces it; it just no longer counts as a
// change.
void CLocalComboBox::DropText() {
  isEdited_ = false;
  emit Returned();
}

// A choice from the list comes right after it has closed, and counts. What was typed before doesn't.
bool CLocalComboBox::eventFilter(QObject* list, QEvent* event) {
  if (event->type() == QEvent::Hide) DropText();
  return QComboBox::eventFilter(list, event);
}

void CLocalComboBox::focusInEvent(QFocusEvent* event) {
  QComboBox::focusInEvent(event);
  emit Entered();
}

void CLocalComboBox::focusOutEvent(QFocusEvent* event) {
  QComboBox::focusOutEvent(event);
  // The user hasn't left the field when its list opens or another program comes to the front.
  if (view()->isVisible() || event->reason() == Qt::PopupFocusReason ||
      event->reason() == Qt::ActiveWindowFocusReason) {
    return;
  }
  // The choice goes out before the news that the field was left.
  Commit();
  emit Left(event->reason());
}

void CLocalComboBox::keyPressEvent(QKeyEvent* event) {
  if (!OnKey(event->key(), event->modifiers())) QComboBox::keyPressEvent(event);
}

bool CLocalComboBox::OnKey(int key, Qt::KeyboardModifiers modifiers) {
  switch (key) {
    case Qt::Key_Escape:
      DropText();
      return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      Commit();
      emit Returned();
      return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
      // With Alt or Ctrl the key is left to QComboBox. A plain arrow opens the list, where
      // QComboBox would step to the next entry and choose it at once.
      if (modifiers & (Qt::AltModifier | Qt::ControlModifier)) return false;
      showPopup();
      return true;
    default:
      return false;
  }
}

CFontComboBox::CFontComboBox() : CLocalComboBox(32) {
  TakeFormTextOnly(*lineEdit());
  for (const char* face : kUsualFaces) addItem(face);
  for (const char* face : kOtherFaces) {
    if (IsFontInstalled(face)) addItem(face);
  }
  model()->sort(0);
  for (int i = 0; i < count(); ++i) {
    // In its own font, the name Symbol would appear in Greek letters.
    if (itemText(i) != "Symbol") setItemData(i, QFont(itemText(i)), Qt::FontRole);
  }
  // The first entry added became the current one; the field is to start empty.
  setCurrentIndex(-1);
}

// Completes what was typed to the first entry that begins with it, in any letter case: "cour"
// becomes "Courier New", in the field too. A name that isn't listed is passed on as typed.
std::string CFontComboBox::Face() {
  const QString typed = lineEdit()->text().trimmed();
  if (typed.isEmpty()) return {};
  const int listed = findText(typed, Qt::MatchStartsWith);
  if (listed >= 0) SetTheText(itemText(listed));
  return FormText(listed >= 0 ? itemText(listed) : typed);
}

CSizeComboBox::CSizeComboBox() : CLocalComboBox(4) {
  // Wide enough for the longest text before the list has been filled.
  setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
  setMinimumContentsLength(4);
}

void CSizeComboBox::showPopup() {
  // GetTwipSize has told the user what is wrong by then, and the list stays closed. An empty field
  // may open it.
  if (!lineEdit()->text().isEmpty() && !GetTwipSize()) return DropText();
  // clear() empties the field as well, so its text is kept and put back. The list is filled at
  // each opening because the sizes depend on the font.
  const QString shown = lineEdit()->text();
  clear();
  for (const int size : SizesOf(face_)) addItem(QString::number(size));
  setCurrentIndex(findText(shown));
  lineEdit()->setText(shown);
  CLocalComboBox::showPopup();
}

std::optional<int> CSizeComboBox::GetTwipSize() const {
  static const QRegularExpression kNumber("^[+-]?(\\d+\\.?\\d*|\\.\\d+)$");
  const QString typed = lineEdit()->text().trimmed();
  if (typed.isEmpty()) return std::nullopt;
  if (!kNumber.match(typed).hasMatch()) {
    TellUser(EditorText::kSizeNotANumber);
    return std::nullopt;
  }
  const double points = typed.toDouble();
  if (points < 1 || points > kMaxPointSize) {
    TellUser(EditorText::kSizeOutOfRange);
    return std::nullopt;
  }
  // A twip is a twentieth of a point, so 10.5 gives 210. Smaller fractions are dropped: 8.33 gives
  // 166.
  return static_cast<int>(points * kTwipsPerPoint);
}

CStyleBar::CStyleBar() : face_(new CFontComboBox), size_(new CSizeComboBox) {
  face_->setToolTip("Font");
  face_->setStatusTip("Change the font of the selection");
  size_->setToolTip("Font Size");
  size_->setStatusTip("Change the font size of the selection");
  addWidget(face_);
  addWidget(size_);
  Join(face_);
  Join(size_);
  connect(face_, &CLocalComboBox::Committed, this, &CStyleBar::OnFace);
  connect(size_, &CLocalComboBox::Committed, this, &CStyleBar::OnSize);
}

// Passes on what both fields report, so that users of the bar needn't know which of them has the
// focus.
void CStyleBar::Join(CLocalComboBox* box) {
  connect(box, &CLocalComboBox::Entered, this, [this] { emit FocusChanged(true, Qt::OtherFocusReason); });
  connect(box, &CLocalComboBox::Left, this,
          [this](Qt::FocusReason reason) { emit FocusChanged(false, reason); });
  connect(box, &CLocalComboBox::Returned, this, &CStyleBar::Returned);
}

// Qt also calls this when it disables the focused field or hides the bar, and might choose any open form.
bool CStyleBar::focusNextPrevChild(bool) {
  // With two fields, forwards and backwards lead to the same one, so the direction doesn't matter.
  // If the other can't take the focus, the bar gives it up through Returned.
  CLocalComboBox* other = face_;
  if (face_->hasFocus()) other = size_;
  if (other->isVisible() && other->isEnabled()) {
    other->setFocus(Qt::TabFocusReason);
  } else {
    emit Returned();
  }
  return true;
}

void CStyleBar::OnFace() {
  const std::string face = face_->Face();
  if (!face.empty()) emit FaceChosen(face);
}

void CStyleBar::OnSize() {
  if (const std::optional<int> twips = size_->GetTwipSize()) emit SizeChosen(*twips);
}

// Null stands for no selection: both fields are then disabled and get empty text. They are also
// empty where the elements differ.
void CStyleBar::SyncToSelection(const CSelectedObjectList* selection) {
  const bool isText = selection && selection->AllHaveTextStyle();
  face_->setEnabled(isText);
  size_->setEnabled(isText);
  const CSelectedObjectList none;
  const CSelectedObjectList& shown = selection ? *selection : none;
  const QString face = DisplayText(shown.GetCommonFaceName().value_or(""));
  const std::optional<int> twips = shown.GetCommonSizeTwips();
  // Asked after the fields were enabled or disabled, since disabling the focused one moves the
  // focus. The field with the focus keeps its text, or typing would be overwritten.
  const QWidget* typed = window()->focusWidget();
  if (typed != face_) face_->SetTheText(face);
  if (typed != size_) size_->SetTheText(twips ? QString::number(*twips / kTwipsPerPoint) : "");
  // The size list follows the selection's font even while the user is in a field.
  size_->SetFace(face);
}

}  // namespace lark
