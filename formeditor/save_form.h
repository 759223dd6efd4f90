#pragma once

#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <string>

#include "formeditor/form_access_box.h"

namespace lark {

// "Save Form As": the form's title and who may use it. Settles what happens to another form of the same
// title, but touches no file: that is the business of the save that follows.
class CSaveForm : public QDialog {
 public:
  CSaveForm(const std::string& title, int access, int owner, int formKind);

  std::string Title() const;
  int Access() const { return place_->Access(); }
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
  bool IsUsedIn(const std::string& folder) const;

  const int formKind_;
  QLineEdit* name_;
  QPushButton* save_;
  FormAccessBox* place_;
  std::string replaced_;
};

}  // namespace lark
