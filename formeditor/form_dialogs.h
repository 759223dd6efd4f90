#pragma once

#include <QComboBox>
#include <QDialog>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <functional>
#include <string>

#include "formeditor/form_file_format.h"
#include "formeditor/forms_folders.h"

namespace lark {

// The list of mail users: it holds their keys, and shows "Ann Lee".
class CUserCombo : public QComboBox {
 public:
  void AddUsers();
  // Empty when there are no users.
  std::string SelectedKey() const;
};

// "Form Access", which both dialogs of form files share: all users' folder, or the folder of one user.
class FormAccessBox : public QGroupBox {
 public:
  // How the user is told that there are no mail users.
  struct Warning {
    std::string caption;
    uint32_t type;
  };
  FormAccessBox(const QString& explanation, Warning warning);

  // An owner who is gone is replaced by the first one. Without any user, Shared stays.
  void Choose(FormAccess access, int owner);

  FormAccess Access() const;
  // Place in the list of users; -1 for a shared form.
  int Owner() const;

  // Empty when the folder can't be found.
  const std::string& Folder() const { return folder_; }
  const std::string& SharedFolder() const { return sharedFolder_; }

  // Called whenever the folder changes.
  std::function<void()> onFolder;

 private:
  void OnShared();
  void OnPersonal();
  void OnOwnerChange();
  void SetFolder(std::string folder);

  const Warning warning_;
  const std::string sharedFolder_;
  std::string folder_;
  int firstOwner_ = 0;  // chosen when Personal is first clicked
  QRadioButton* shared_;
  QRadioButton* personal_;
  QLabel* ownerLabel_;
  CUserCombo* owner_;
};

// "Open Larkspire Form": the forms of one folder by their titles.
class COpenForm : public QDialog {
 public:
  // Starts where the last form was opened.
  COpenForm();

  // After OK: the form's file.
  const std::string& GetPath() const { return path_; }

 private:
  void FillFormList();
  void OnOpen();

  // For the rest of the program's run.
  static inline FormAccess lastAccess_ = FormAccess::kShared;
  static inline int lastOwner_ = -1;

  QListWidget* forms_;
  QPushButton* open_;
  FormAccessBox* place_;
  std::string path_;
};

// "Save Form As": the form's title and who may use it. Settles what happens to another form of the same
// title, but touches no form: that is the business of the save that follows.
class CSaveForm : public QDialog {
 public:
  CSaveForm(const std::string& title, FormAccess access, int owner, FormKind kind);

  std::string Title() const;
  FormAccess Access() const { return place_->Access(); }
  int Owner() const { return place_->Owner(); }

  // After OK: the file to write, in a folder that is there. Empty when no name is left for it.
  std::string GetFormPath() const;

  // The file of the form that the user agreed to replace; empty when there is none.
  const std::string& ReplacedForm() const { return replaced_; }

 private:
  void OnNameChange();
  void OnSave();
  bool ConfirmSharedReply();
  bool ConfirmTitle();

  const FormKind kind_;
  QLineEdit* name_;
  QPushButton* save_;
  FormAccessBox* place_;
  std::string replaced_;
};

}  // namespace lark
