/*
 * Ties a form and its view to one window of the main frame's area. The form's signals keep the
 * title and the modified mark current. Closing goes through SaveModified first; the base class
 * gets the event only if the form may go, and Closed is emitted last.
 */
#include "formeditor/child_frame.h"

#include <QCloseEvent>
#include <QMdiArea>

#include "formeditor/editor_texts.h"
#include "platform/message_box.h"

namespace lark {

// document_ is declared before view_, so the form exists when the view is made from it.
CChildFrame::CChildFrame(std::unique_ptr<CLKFormsDoc> document, std::string name)
    : untitledName_(std::move(name)),
      document_(std::move(document)),
      view_(std::make_unique<CLKFormsView>(*document_)) {
  setAttribute(Qt::WA_DeleteOnClose);
  setSystemMenu(nullptr);  // its "Close" has the same keys as our own command
  setWidget(view_.get());
  connect(document_.get(), &CLKFormsDoc::PlaceChanged, this, &CChildFrame::UpdateTitle);
  connect(document_.get(), &CLKFormsDoc::ModifiedChanged, this, &CChildFrame::setWindowModified);
  UpdateTitle();
}

// The view goes before the form that it shows.
CChildFrame::~CChildFrame() { setWidget(nullptr); }

std::string CChildFrame::GetName() const {
  const std::string& title = document_->GetTitle();
  return title.empty() ? untitledName_ : title;
}

// Qt puts the modified mark where "[*]" stands and leaves it out while the window is unmodified.
void CChildFrame::UpdateTitle() { setWindowTitle(DisplayText(GetName()).replace('&', "&&") + "[*]"); }

bool CChildFrame::SaveModified() {
  if (!document_->IsModified()) return true;
  const int answer = MessageBox(kNoWindow, LoadString(EditorText::kSaveChanges) + GetName() + "?",
                                LoadString(EditorText::kProgramTitle), kBoxYesNoCancel | kBoxIconExclamation);
  // If DoSave returns false, the window stays open, just as after Cancel.
  if (answer == kAnswerYes) return document_->DoSave(document_->GetPathName());
  return answer == kAnswerNo;
}

void CChildFrame::closeEvent(QCloseEvent* event) {
  if (!SaveModified()) {
    event->ignore();
    return;
  }
  // The form that was active before takes its place.
  QMdiArea& forms = *mdiArea();
  // Only the base class's closeEvent runs with this order; afterwards the forms follow each other
  // by creation again.
  forms.setActivationOrder(QMdiArea::ActivationHistoryOrder);
  QMdiSubWindow::closeEvent(event);
  forms.setActivationOrder(QMdiArea::CreationOrder);
  emit Closed();
}

}  // namespace lark
