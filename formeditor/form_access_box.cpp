/*
 * Lets the user choose between the shared folder of forms and that of one mail user, and keeps the
 * folder that results. Clicks and Choose lead to OnShared or OnPersonal, which set the controls
 * and end in SetFolder, where the owner of the box is told through onFolder. The constructor
 * chooses nothing, so Folder is empty until Choose is called, and onFolder has to be set before
 * that to hear of the first folder.
 */
#include "formeditor/form_access_box.h"

#include <QGridLayout>
#include <QVBoxLayout>
#include <algorithm>
#include <utility>

#include "formeditor/editor_texts.h"
#include "platform/message_box.h"

namespace lark {

void CUserCombo::AddUsers(DataPathIni& users) {
  std::vector<std::string> keys;
  for (auto key = users.FirstUser(); key; key = users.NextUser()) keys.push_back(std::move(*key));
  // Stable, so keys that differ only in case stay in the order in which they were read.
  std::ranges::stable_sort(keys, [](const std::string& a, const std::string& b) {
    return QString::compare(DisplayText(a), DisplayText(b), Qt::CaseInsensitive) < 0;
  });
  for (const std::string& key : keys) {
    // The item shows the formatted name but carries the raw key, which SelectedKey needs to find
    // the folder.
    addItem(DisplayText(FormatUserName(key)), QByteArray::fromStdString(key));
  }
}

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
  // clicked comes only from the user, not from setChecked, so OnShared and OnPersonal don't set
  // each other off.
  connect(shared_, &QRadioButton::clicked, [this] { OnShared(); });
  connect(personal_, &QRadioButton::clicked, [this] { OnPersonal(0); });
  connect(owner_, &QComboBox::activated, [this] { OnOwnerChange(); });
}

void FormAccessBox::Choose(int access, int owner) {
  if (access == kPersonalAccess) {
    OnPersonal(owner);
  } else {
    OnShared();
  }
}

int FormAccessBox::Access() const { return personal_->isChecked() ? kPersonalAccess : kSharedAccess; }

int FormAccessBox::Owner() const { return personal_->isChecked() ? owner_->currentIndex() : -1; }

void FormAccessBox::OnShared() {
  shared_->setChecked(true);
  owner_->setEnabled(false);
  ownerLabel_->setEnabled(false);
  SetFolder(sharedFolder_);
}

void FormAccessBox::OnPersonal(int owner) {
  // The users are read when first needed. Once the list is filled the argument is ignored, so a
  // click on Personal, which passes 0, keeps the owner chosen before.
  if (owner_->count() == 0) {
    owner_->AddUsers(users_);
    owner_->setCurrentIndex(owner >= 0 && owner < owner_->count() ? owner : 0);
  }
  if (owner_->count() == 0) {
    MessageBox(kNoWindow, LoadString(EditorText::kNoUserData), warning_.caption, warning_.type);
    // The click has already checked Personal, so Shared has to be set again.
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
  if (onFolder) onFolder();
}

}  // namespace lark
