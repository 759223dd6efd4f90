/*
 * Lists the forms of a chosen folder by title and turns the picked title into a file path. The
 * folder box calls onFolder, which refills the list; a selection enables the Open button, and
 * OnOpen looks the title up in the folder again, because the list keeps no file names. Access and
 * owner outlive the dialog in static members.
 */
#include "formeditor/open_form.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <algorithm>
#include <vector>

#include "formeditor/editor_texts.h"
#include "formeditor/form_catalogue.h"
#include "formeditor/form_texts.h"
#include "formeditor/typed_text.h"
#include "platform/message_box.h"

namespace lark {

COpenForm::COpenForm()
    : forms_(new QListWidget),
      open_(new QPushButton("Open")),
      place_(new FormAccessBox("These options determine which forms are listed.",
                               {LoadString(EditorText::kProgramTitle), kBoxOk})) {
  setWindowTitle("Open Larkspire Form");
  QLabel* label = new QLabel("Larkspire &Forms:");
  label->setBuddy(forms_);
  QDialogButtonBox* buttons = new QDialogButtonBox(Qt::Vertical);
  buttons->addButton(open_, QDialogButtonBox::AcceptRole);
  buttons->addButton(QDialogButtonBox::Cancel);
  open_->setDefault(true);

  QGridLayout* layout = new QGridLayout(this);
  layout->addWidget(label, 0, 0);
  layout->addWidget(forms_, 1, 0);
  layout->addWidget(buttons, 1, 1);
  layout->addWidget(place_, 2, 0, 1, 2);
  layout->setRowStretch(1, 1);

  connect(buttons, &QDialogButtonBox::accepted, [this] { OnOpen(); });
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(forms_, &QListWidget::itemSelectionChanged,
          [this] { open_->setEnabled(!forms_->selectedItems().empty()); });
  connect(forms_, &QListWidget::itemDoubleClicked, [this] { OnOpen(); });
  // Set before Choose(), so that a folder reported from there already fills the list.
  place_->onFolder = [this] { FillFormList(); };
  place_->Choose(lastAccess_, lastOwner_);
}

void COpenForm::FillFormList() {
  std::vector<QString> titles;
  for (const FormFile& file : ListFormFiles(place_->Folder())) titles.push_back(DisplayText(file.title));
  // Stable, so titles that differ only in case keep the order in which the files were listed.
  std::ranges::stable_sort(titles, [](const QString& a, const QString& b) {
    return QString::compare(a, b, Qt::CaseInsensitive) < 0;
  });
  forms_->clear();
  for (const QString& title : titles) forms_->addItem(title);
  // Done by hand, since no selection signal comes when nothing was selected before.
  open_->setEnabled(false);
}

void COpenForm::OnOpen() {
  const QList<QListWidgetItem*> selected = forms_->selectedItems();
  if (selected.empty()) return;
  // Remembered before the lookup, so a form that can't be found still leaves its folder for the
  // next dialog, while Cancel leaves the old one.
  lastAccess_ = Access();
  lastOwner_ = Owner();
  const std::string title = FormText(selected.front()->text());
  const std::optional<std::string> name = FindFormFileByTitle(place_->Folder(), title);
  // The file may have gone since the list was filled. The dialog stays open for another choice.
  if (!name) {
    MessageBox(kNoWindow, LoadString(FormString::kOpenFailed), LoadString(FormString::kOpenErrorCaption),
               kBoxOk | kBoxIconExclamation);
    return;
  }
  // No separator is added, so the folder must end in one.
  path_ = place_->Folder() + *name;
  accept();
}

}  // namespace lark
