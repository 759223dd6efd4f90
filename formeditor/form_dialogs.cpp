/*
 * Lets the user pick a form to open, or a title and folder to save one under. Both dialogs contain
 * the same access box, which turns the choice of Shared or Personal and an owner into a folder and
 * reports it through a callback. Opening refills the list of titles from that folder; saving only
 * checks whether the Save button may be used. Each dialog must therefore create its widgets and
 * set the callback before it makes the first choice, because that choice already calls back.
 * Titles, not file names, identify a form until the user confirms.
 */
#include "formeditor/form_dialogs.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <utility>

#include "formeditor/editor_texts.h"
#include "formeditor/form_catalogue.h"
#include "formeditor/form_texts.h"
#include "formeditor/typed_text.h"
#include "platform/message_box.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

// No is the default button, so pressing Enter without reading leads back to the dialog instead of
// going on.
int Ask(EditorText question) {
  return MessageBox(kNoWindow, LoadString(question), LoadString(FormString::kSaveErrorCaption),
                    kBoxYesNoCancel | kBoxIconExclamation | kBoxSecondIsDefault);
}

}  // namespace

void CUserCombo::AddUsers() {
  for (const std::string& key : ListOwners()) {
    addItem(DisplayText(FormatUserName(key)), QByteArray::fromStdString(key));
  }
}

// Without a current item its data is an invalid QVariant, which turns into an empty string here.
std::string CUserCombo::SelectedKey() const { return currentData().toByteArray().toStdString(); }

FormAccessBox::FormAccessBox(const QString& explanation, Warning warning)
    : QGroupBox("Form Access"),
      warning_(std::move(warning)),
      sharedFolder_(GetInstallFolder()),
      shared_(new QRadioButton("&Shared (used by all users on this computer)")),
      personal_(new QRadioButton("&Personal")),
      ownerLabel_(new QLabel("&Owner:")),
      owner_(new CUserCombo) {
  ownerLabel_->setBuddy(owner_);
  owner_->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(new QLabel(explanation), 0, 0, 1, 3);
  layout->addWidget(shared_, 1, 0, 1, 3);
  layout->addWidget(personal_, 2, 0, 1, 3);
  layout->addWidget(ownerLabel_, 3, 1);
  layout->addWidget(owner_, 3, 2);
  layout->setColumnMinimumWidth(0, 16);
  layout->setColumnStretch(2, 1);
  // clicked and activated come from the user alone, so setChecked and setCurrentIndex in the
  // handlers below don't call them again.
  connect(shared_, &QRadioButton::clicked, [this] { OnShared(); });
  connect(personal_, &QRadioButton::clicked, [this] { OnPersonal(); });
  connect(owner_, &QComboBox::activated, [this] { OnOwnerChange(); });
}

void FormAccessBox::Choose(FormAccess access, int owner) {
  // Kept for OnPersonal, which fills the list of owners only when it is first needed; once the
  // list is filled, this value is no longer used.
  firstOwner_ = owner;
  if (access == FormAccess::kPersonal) {
    OnPersonal();
  } else {
    OnShared();
  }
}

FormAccess FormAccessBox::Access() const {
  return personal_->isChecked() ? FormAccess::kPersonal : FormAccess::kShared;
}

int FormAccessBox::Owner() const { return personal_->isChecked() ? owner_->currentIndex() : -1; }

void FormAccessBox::OnShared() {
  shared_->setChecked(true);
  owner_->setEnabled(false);
  ownerLabel_->setEnabled(false);
  SetFolder(sharedFolder_);
}

void FormAccessBox::OnPersonal() {
  if (owner_->count() == 0) {
    owner_->AddUsers();
    // The owner was remembered as a place in the list, which may have become shorter: 3 in a list
    // of two users gives 0.
    owner_->setCurrentIndex(firstOwner_ >= 0 && firstOwner_ < owner_->count() ? firstOwner_ : 0);
  }
  // Still empty after the attempt to fill it, so there is nobody to own a form. OnShared also
  // takes the check mark back from Personal, which the click has already set.
  if (owner_->count() == 0) {
    MessageBox(kNoWindow, LoadString(EditorText::kNoUserData), warning_.caption, warning_.type);
    OnShared();
    return;
  }
  personal_->setChecked(true);
  owner_->setEnabled(true);
  ownerLabel_->setEnabled(true);
  OnOwnerChange();
}

void FormAccessBox::OnOwnerChange() { SetFolder(GetUserFormsFolder(owner_->SelectedKey())); }

void FormAccessBox::SetFolder(std::string folder) {
  folder_ = std::move(folder);
  // The callback is empty until a dialog sets it. It also runs when the new folder equals the old
  // one.
  if (onFolder) onFolder();
}

COpenForm::COpenForm()
    : forms_(new QListWidget),
      place_(new FormAccessBox("These options determine which forms are listed.",
                               {LoadString(EditorText::kProgramTitle), kBoxOk})) {
  setWindowTitle("Open Larkspire Form");
  QLabel* label = new QLabel("Larkspire &Forms:");
  label->setBuddy(forms_);
  QDialogButtonBox* buttons = new QDialogButtonBox(Qt::Vertical);
  open_ = buttons->addButton(QDialogButtonBox::Open);
  buttons->addButton(QDialogButtonBox::Cancel);
  open_->setDefault(true);

  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(label, 0, 0);
  layout->addWidget(forms_, 1, 0);
  layout->addWidget(place_, 2, 0, 1, 2);
  layout->addWidget(buttons, 1, 1);
  layout->setRowStretch(1, 1);

  connect(buttons, &QDialogButtonBox::accepted, [this] { OnOpen(); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(forms_, &QListWidget::itemSelectionChanged,
          [this] { open_->setEnabled(!forms_->selectedItems().empty()); });
  connect(forms_, &QListWidget::itemDoubleClicked, [this] { OnOpen(); });
  // Set before Choose, whose call of SetFolder fills the list for the first time.
  place_->onFolder = [this] { FillFormList(); };
  place_->Choose(lastAccess_, lastOwner_);
}

void COpenForm::FillFormList() {
  QStringList titles;
  for (const FormFile& file : ListFormFiles(place_->Folder())) titles.push_back(DisplayText(file.title));
  titles.sort(Qt::CaseInsensitive);
  forms_->clear();
  forms_->addItems(titles);
  forms_->setCurrentIndex({});  // the first arrow key selects the first form
  // On the first filling no selection has changed yet, so itemSelectionChanged can't be relied on
  // to disable the button.
  open_->setEnabled(false);
}

void COpenForm::OnOpen() {
  const QList<QListWidgetItem*> selected = forms_->selectedItems();
  if (selected.empty()) return;
  // Remembered before the lookup, so a failed attempt counts too. A shared form has the owner -1,
  // which must not overwrite the last real one.
  lastAccess_ = place_->Access();
  if (place_->Owner() >= 0) lastOwner_ = place_->Owner();
  const std::string title = FormText(selected.front()->text());
  // The list holds titles only, so the file is looked up again; it may have gone since the list
  // was filled.
  const std::optional<std::string> name = FindFormFileByTitle(place_->Folder(), title);
  if (!name) {
    MessageBox(kNoWindow, LoadString(FormString::kOpenFailed), LoadString(FormString::kOpenErrorCaption),
               kBoxOk | kBoxIconExclamation);
    return;
  }
  // Joined without a separator: the folder has to end in one already.
  path_ = place_->Folder() + *name;
  accept();
}

CSaveForm::CSaveForm(const std::string& title, FormAccess access, int owner, FormKind kind)
    : kind_(kind),
      name_(new QLineEdit),
      place_(new FormAccessBox("These options determine who will have access to the form.",
                               {LoadString(FormString::kSaveErrorCaption), kBoxOk | kBoxIconInformation})) {
  setWindowTitle("Save Form As");
  QLabel* label = new QLabel("&Display Name:");
  label->setBuddy(name_);
  name_->setMaxLength(FrmHeader::kMaxTitleLength);
  name_->setText(DisplayText(title));
  TakeFormTextOnly(*name_);
  QDialogButtonBox* buttons = new QDialogButtonBox(Qt::Vertical);
  save_ = buttons->addButton(QDialogButtonBox::Save);
  buttons->addButton(QDialogButtonBox::Cancel);
  save_->setDefault(true);

  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(label, 0, 0);
  layout->addWidget(name_, 0, 1);
  layout->addWidget(place_, 1, 0, 1, 2);
  layout->addWidget(buttons, 0, 2, 2, 1);
  layout->setRowStretch(2, 1);

  connect(buttons, &QDialogButtonBox::accepted, [this] { OnSave(); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(name_, &QLineEdit::textChanged, [this] { OnNameChange(); });
  place_->onFolder = [this] { OnNameChange(); };
  place_->Choose(access, owner);
}

std::string CSaveForm::Title() const { return FormText(name_->text()); }

std::string CSaveForm::GetFormPath() const {
  return MakeUniqueFileName(place_->Folder(), Title(), replaced_);
}

// Runs for a new folder as well as for new text. OnSave relies on the folder not being empty.
void CSaveForm::OnNameChange() { save_->setEnabled(!name_->text().isEmpty() && !place_->Folder().empty()); }

void CSaveForm::OnSave() {
  if (!ConfirmSharedReply() || !ConfirmTitle()) return;
  // Only now, so that a refused question leaves no new folder behind. The last character, the
  // separator, is cut off.
  CreateMissingFolders(place_->Folder().substr(0, place_->Folder().size() - 1));
  accept();
}

// Whether to go on. Cancel ends the dialog, No leads back to it.
bool CSaveForm::ConfirmSharedReply() {
  if (kind_ != FormKind::kReply || Access() != FormAccess::kShared) return true;
  const int answer = Ask(EditorText::kSharedReplyForm);
  // Cancel closes the dialog, and the result is still false, so OnSave doesn't accept it
  // afterwards.
  if (answer == kAnswerCancel) reject();
  return answer == kAnswerYes;
}

// A personal form mustn't bear the title of a shared one unnoticed, since users see both.
bool CSaveForm::ConfirmTitle() {
  // An earlier agreement must not survive into a check of another title or folder.
  replaced_.clear();
  if (CheckFormTitleInFolder(place_->SharedFolder(), Title()) &&
      CheckFormTitleInFolder(place_->Folder(), Title())) {
    return true;
  }
  const int answer = Ask(EditorText::kNameIsUsed);
  if (answer == kAnswerCancel) reject();
  if (answer != kAnswerYes) return false;
  // Only the chosen folder is searched. If "Order" exists just as a shared form and the user saves
  // a personal one, Yes leaves replaced_ empty and both forms stay.
  const std::optional<std::string> name = FindFormFileByTitle(place_->Folder(), Title());
  if (name) replaced_ = place_->Folder() + *name;
  return true;
}

}  // namespace lark
