#pragma once

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <functional>
#include <string>

#include "formeditor/forms_folders.h"

namespace lark {

constexpr int kSharedAccess = 0;
constexpr int kPersonalAccess = 1;

// The list of mail users: it holds their keys, ordered by last name, and shows "Ann Lee".
class CUserCombo : public QComboBox {
 public:
  void AddUsers(DataPathIni& users);
  // Empty while nobody is there.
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
  void Choose(int access, int owner);

  int Access() const;
  // Place in the list of users; -1 for a shared form.
  int Owner() const;

  // Empty when the folder can't be found.
  const std::string& Folder() const { return folder_; }
  const std::string& SharedFolder() const { return sharedFolder_; }

  // Called whenever the folder changes.
  std::function<void()> onFolder;

 private:
  void OnShared();
  void OnPersonal(int owner);
  void OnOwnerChange();
  void SetFolder(std::string folder);

  const Warning warning_;
  DataPathIni users_;
  const std::string sharedFolder_;
  std::string folder_;
  QRadioButton* shared_;
  QRadioButton* personal_;
  QLabel* ownerLabel_;
  CUserCombo* owner_;
};

}  // namespace lark
