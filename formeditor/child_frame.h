#pragma once

#include <QMdiSubWindow>
#include <memory>
#include <string>

#include "formeditor/forms_doc.h"
#include "formeditor/lk_forms_view.h"

namespace lark {

// The window of one form: it owns the form and its view, bears the form's title, and asks before changes are
// lost.
class CChildFrame : public QMdiSubWindow {
  Q_OBJECT

 public:
  // `name` stands for the title until the form has one.
  CChildFrame(std::unique_ptr<CLKFormsDoc> document, std::string name);
  ~CChildFrame() override;

  CLKFormsDoc& GetDocument() const { return *document_; }
  CLKFormsView& GetView() const { return *view_; }
  // The form's title, or what stands for it.
  std::string GetName() const;

  // Whether the form may go: it is unchanged, was saved just now, or the user gives his changes up.
  bool SaveModified();

 signals:
  // The window isn't one of the main frame's any more and goes soon.
  void Closed();

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  void UpdateTitle();

  const std::string untitledName_;
  std::unique_ptr<CLKFormsDoc> document_;
  std::unique_ptr<CLKFormsView> view_;
};

}  // namespace lark
