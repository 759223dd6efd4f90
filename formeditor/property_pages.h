#pragma once

#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>
#include <QWidget>
#include <functional>

#include "formeditor/base_object.h"
#include "formeditor/typed_text.h"

namespace lark {

// A page of the object-properties window. It holds no data of its own: it shows an element, and writes into
// it what the user changes.
class CPropertyPage : public QWidget {
 public:
  virtual void LoadFromObject(CBaseObject& object) = 0;
  virtual void StoreToObject(CBaseObject& object) = 0;
  // Gives the focus to the field that people open the window for: what they type replaces its text.
  virtual void TakeFocus() { setFocus(); }

  // Called when the user has changed something.
  std::function<void()> onChange;
  // Called when he has finished with a field: what the element made of its value can be shown.
  std::function<void()> onFinish;

 protected:
  void Changed() {
    if (onChange) onChange();
  }
};

class CLocationPage : public CPropertyPage {
 public:
  CLocationPage();
  void LoadFromObject(CBaseObject& object) override;
  void StoreToObject(CBaseObject& object) override;

 private:
  QSpinBox* MakeEdge();
  void UpdateSize();

  QSpinBox* top_;
  QSpinBox* bottom_;
  QSpinBox* left_;
  QSpinBox* right_;
  QLabel* height_;
  QLabel* width_;
};

class CStaticTextPage : public CPropertyPage {
 public:
  CStaticTextPage();
  void LoadFromObject(CBaseObject& object) override;
  void StoreToObject(CBaseObject& object) override;
  void TakeFocus() override { text_->TakeFocus(); }

 private:
  FormTextEdit* text_;
};

class CCheckBoxPage : public CPropertyPage {
 public:
  CCheckBoxPage();
  void LoadFromObject(CBaseObject& object) override;
  void StoreToObject(CBaseObject& object) override;
  void TakeFocus() override { label_->TakeFocus(); }

 private:
  FormTextEdit* label_;
  QCheckBox* isChecked_;
};

class CEditTextPage : public CPropertyPage {
 public:
  CEditTextPage();
  void LoadFromObject(CBaseObject& object) override;
  // May ask whether the scroll bar is to leave another field.
  void StoreToObject(CBaseObject& object) override;
  void TakeFocus() override { text_->TakeFocus(); }

 private:
  void OnChangeKind();
  void EnableTextFields();

  QRadioButton* date_;
  QRadioButton* time_;
  QRadioButton* other_;
  FormTextEdit* text_;
  QCheckBox* hasScrollBar_;
};

// The line width of a closed shape.
class CShapePage : public CPropertyPage {
 public:
  explicit CShapePage(int widest = 8);
  void LoadFromObject(CBaseObject& object) override;
  void StoreToObject(CBaseObject& object) override;

 private:
  QSpinBox* width_;
};

class CLinePage : public CShapePage {
 public:
  CLinePage();
  void LoadFromObject(CBaseObject& object) override;

 private:
  QLabel* direction_;
};

}  // namespace lark
