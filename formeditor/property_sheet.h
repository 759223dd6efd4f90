#pragma once

#include <QDialog>
#include <QLabel>
#include <QTabWidget>
#include <memory>

#include "formeditor/forms_doc.h"
#include "formeditor/property_pages.h"

namespace lark {

// The pages of one element: first those of its type, last its place. It remembers which element it shows,
// writes into no other, and applies every change at once.
class CModelessShapePropSheet : public QTabWidget {
 public:
  CModelessShapePropSheet();
  ~CModelessShapePropSheet() override;

  // The element must be shown no longer than it lives.
  void ShowObject(CBaseObject& object);
  void ShowNothingSelected();
  void ShowSeveralSelected();
  // Ready to be typed into.
  void ShowFirstPage();

 private:
  void ShowNoDataPage(const QString& text);
  void ShowPages(CBaseObject& object);
  void LoadFromObject();
  void StoreToObject();
  void RemoveAllPages();

  CBaseObject* object_ = nullptr;
  bool isStoring_ = false;
  QMetaObject::Connection watch_;
  std::unique_ptr<CPropertyPage> typePage_;
  std::unique_ptr<CLocationPage> locationPage_;
  std::unique_ptr<QLabel> noDataPage_;
};

// The small window "Object Properties". Closing it only hides it; it comes back where the user has put it.
class CPropertySheetFrame : public QDialog {
 public:
  explicit CPropertySheetFrame(QWidget* parent);

  void ShowSelection(const CSelectedObjectList& selection);
  CModelessShapePropSheet& Sheet() { return *sheet_; }

  void done(int result) override;

 private:
  CModelessShapePropSheet* sheet_;
};

}  // namespace lark
