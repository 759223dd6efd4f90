#pragma once

#include <QDialog>
#include <QListWidget>
#include <QPushButton>
#include <string>

#include "formeditor/form_access_box.h"

namespace lark {

// "Open Larkspire Form": the forms of one folder by their titles.
class COpenForm : public QDialog {
 public:
  // Starts where the last form was opened.
  COpenForm();

  // After OK: the form's file, and where it lies, for the next save.
  const std::string& GetPath() const { return path_; }
  int Access() const { return place_->Access(); }
  int Owner() const { return place_->Owner(); }

 private:
  void FillFormList();
  void OnOpen();

  // For the rest of the program's run.
  static inline int lastAccess_ = kSharedAccess;
  static inline int lastOwner_ = -1;

  QListWidget* forms_;
  QPushButton* open_;
  FormAccessBox* place_;
  std::string path_;
};

}  // namespace lark
