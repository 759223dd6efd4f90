/*
 * Asks for a form's title and its place, and settles clashes before anything is saved. Save runs
 * through two questions in OnSave, first about shared reply forms, then about a title in use; a No
 * to either leaves the dialog open, a Cancel closes it. Once both are passed, the folder is
 * created and the dialog accepted. The caller then takes the path from GetFormPath, which builds
 * on the fields and on replaced_.
 */
#include "formeditor/save_form.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

#include "formeditor/editor_texts.h"
#include "formeditor/form_catalogue.h"
#include "formeditor/form_texts.h"
#include "formeditor/typed_text.h"
#include "platform/message_box.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

constexpr int kReplyForm = 1;
constexpr int kLongestTitle = 32;

int Ask(EditorText question) {
  // The second button is No, so a hasty Enter leads back to the dialog.
  return MessageBox(kNoWindow, LoadString(question), LoadString(FormString::kSaveErrorCaption),
                    kBoxYesNoCancel | kBoxIconExclamation | kBoxSecondIsDefault);
}

}  // namespace

CSaveForm::CSaveForm(const std::string& title, int access, int owner, int formKind)
    : formKind_(formKind),
      name_(new QLineEdit),
      save_(new QPushButton("Save")),
      place_(new FormAccessBox("These options determine who will have access to the form.",
                               {LoadString(FormString::kSaveErrorCaption), kBoxOk | kBoxIconInformation})) {
  setWindowTitle("Save Form As");
  QLabel* label = new QLabel("&Display Name:");
  label->setBuddy(name_);
  // Set before the text, so that a longer title is cut to 32 characters.
  name_->setMaxLength(kLongestTitle);
  name_->setText(DisplayText(title));
  TakeFormTextOnly(*name_);
  QDialogButtonBox* buttons = new QDialogButtonBox(Qt::Vertical);
  buttons->addButton(save_, QDialogButtonBox::AcceptRole);
  buttons->addButton(QDialogButtonBox::Cancel);
  save_->setDefault(true);

  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(label, 0, 0);
  layout->addWidget(name_, 0, 1);
  layout->addWidget(buttons, 0, 2, 2, 1);
  layout->addWidget(place_, 1, 0, 1, 2);
  layout->setRowStretch(2, 1);

  connect(buttons, &QDialogButtonBox::accepted, [this] { OnSave(); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(name_, &QLineEdit::textChanged, [this] { OnNameChange(); });
  place_->onFolder = [this] { OnNameChange(); };
  // This comes last, so that a call of onFolder from within Choose finds the name and the Save
  // button ready.
  place_->Choose(access, owner);
}

std::string CSaveForm::Title() const { return FormText(name_->text()); }

std::string CSaveForm::GetFormPath() const {
  return MakeUniqueFileName(place_->Folder(), Title(), replaced_);
}

void CSaveForm::OnNameChange() { save_->setEnabled(!name_->text().isEmpty() && !place_->Folder().empty()); }

void CSaveForm::OnSave() {
  if (!ConfirmSharedReply() || !ConfirmTitle()) return;
  // The folder's name ends with a separator, which is cut off here. It can't be empty, because
  // Save is disabled without a folder.
  CreateMissingFolders(place_->Folder().substr(0, place_->Folder().size() - 1));
  accept();
}

// Whether to go on. Cancel ends the dialog, No leads back to it.
bool CSaveForm::ConfirmSharedReply() {
  if (formKind_ != kReplyForm || Access() != kSharedAccess) return true;
  const int answer = Ask(EditorText::kSharedReplyForm);
  if (answer == kAnswerCancel) reject();
  return answer == kAnswerYes;
}

// An empty folder name counts as a folder without forms.
bool CSaveForm::IsUsedIn(const std::string& folder) const {
  return !folder.empty() && !CheckFormTitleInFolder(folder, Title());
}

// A personal form mustn't bear the title of a shared one unnoticed, since users see both.
bool CSaveForm::ConfirmTitle() {
  // What was agreed for an earlier title mustn't hold for this one.
  replaced_.clear();
  if (!IsUsedIn(place_->SharedFolder()) && !IsUsedIn(place_->Folder())) return true;
  const int answer = Ask(EditorText::kNameIsUsed);
  if (answer == kAnswerCancel) reject();
  if (answer != kAnswerYes) return false;
  // The search covers the chosen folder alone. If a personal form gets a title that is used just
  // among the shared ones, Yes leaves replaced_ empty, and both forms stay.
  const std::optional<std::string> name = FindFormFileByTitle(place_->Folder(), Title());
  if (name) replaced_ = place_->Folder() + *name;
  return true;
}

}  // namespace lark
