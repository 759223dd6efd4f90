/*
 * Runs the editor's window around one tabbed area of forms. Commands arrive as triggered actions
 * and pass through DoCommand, which carries them out here, hands them to the active form or emits
 * a signal. Changes in the forms, the clipboard and the focus lead back to UpdateState, which
 * works out the commands, the bars and the title afresh. Both directions start from the active
 * form, the last in the activation history, which is null while no form is open. The print dialogs
 * share one QPrinter, so settings carry over from one to the next.
 */
#include "formeditor/main_frame.h"

#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QFileInfo>
#include <QMenuBar>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrintPreviewDialog>
#include <QStatusBar>
#include <QTabBar>
#include <algorithm>

#include "formeditor/editor_texts.h"
#include "platform/desktop/dialogs.h"
#include "platform/message_box.h"
#include "platform/paths.h"

namespace lark {
namespace {

constexpr QSize kUsualSize(1060, 800);

void TellOfFailedPrint() {
  MessageBox(kNoWindow, LoadString(EditorText::kCantPrint), LoadString(EditorText::kProgramTitle),
             kBoxOk | kBoxIconExclamation);
}

}  // namespace

CMainFrame::CMainFrame() : forms_(new QMdiArea) {
  setWindowTitle(EditorString(EditorText::kProgramTitle));
  forms_->setViewMode(QMdiArea::TabbedView);
  forms_->setDocumentMode(true);
  forms_->setTabsClosable(true);
  forms_->setTabsMovable(true);
  forms_->setBackground(palette().color(QPalette::Mid));
  // The tab bar exists only since setViewMode chose tabs; before that, findChild would give null.
  forms_->findChild<QTabBar*>()->setExpanding(false);
  setCentralWidget(forms_);
  // The order matters: menus and bars fetch their actions from the map that MakeActions fills, and
  // at() throws for a missing one. MakeBars also adds to the View menu, which MakeMenus creates.
  MakeActions();
  MakeMenus();
  MakeBars();
  statusBar();
  // boundedTo takes the lesser of each side: with 1024 by 768 available the window starts at that
  // size, with 1920 by 1040 it keeps 1060 by 800.
  resize(kUsualSize.boundedTo(screen()->availableSize()));
  connect(forms_, &QMdiArea::subWindowActivated, this, &CMainFrame::OnActivate);
  connect(QApplication::clipboard(), &QClipboard::dataChanged, this, &CMainFrame::OnClipboardChange);
  // Called once by hand for what the clipboard already holds. It also gives commands and title
  // their first state, and needs the style bar to exist.
  OnClipboardChange();
}

// Forms send signals while they go, and the focus moves to a bar: this window can't react to that any more.
CMainFrame::~CMainFrame() {
  disconnect(forms_, nullptr, this, nullptr);
  disconnect(styles_, nullptr, this, nullptr);
  // GetForms returns a vector of its own, so deleting a form doesn't disturb the loop.
  for (CChildFrame* form : GetForms()) {
    disconnect(&form->GetView(), nullptr, this, nullptr);
    delete form;
  }
}

void CMainFrame::MakeActions() {
  for (const Command command : AllCommands()) {
    QAction* action = MakeAction(command, this);
    // The command is captured by value, because the loop variable is gone when the action is
    // triggered.
    connect(action, &QAction::triggered, this, [this, command] { DoCommand(command); });
    actions_[command] = action;
  }
}

// Menus and bars share the same action for a command, so one setEnabled in UpdateState shows
// everywhere. Separators are made anew for each place and belong to the target.
void CMainFrame::AddCommands(QWidget& target, CommandList commands) {
  for (const Command command : commands) {
    if (command == Command::kSeparator) {
      QAction* separator = new QAction(&target);
      separator->setSeparator(true);
      target.addAction(separator);
    } else {
      target.addAction(GetAction(command));
    }
  }
}

void CMainFrame::MakeMenus() {
  fileMenu_ = menuBar()->addMenu("&File");
  AddCommands(*fileMenu_, kFileCommands);
  // SetRecentForms inserts before this separator, which keeps the recent forms between the file
  // commands and Exit.
  recentEnd_ = fileMenu_->addSeparator();
  fileMenu_->addAction(GetAction(Command::kExit));
  AddCommands(*menuBar()->addMenu("&Edit"), kEditCommands);
  viewMenu_ = menuBar()->addMenu("&View");
  QMenu* form = menuBar()->addMenu("F&orm");
  AddCommands(*form, kToolCommands);
  form->addSeparator();
  AddCommands(*form, kGridCommands);
  QMenu* items = menuBar()->addMenu("&Items");
  // The last group gets a separator too; QMenu by default doesn't show one at the end.
  for (const CommandList& commands : {kOrderCommands, kMoveCommands, kStyleCommands, kAlignCommands}) {
    AddCommands(*items, commands);
    items->addSeparator();
  }
  AddCommands(*menuBar()->addMenu("&Help"), {Command::kAbout});

  AddCommands(itemMenu_,
              {Command::kCut, Command::kCopy, Command::kPaste, Command::kDelete, Command::kSeparator});
  AddCommands(itemMenu_, kOrderCommands);
  itemMenu_.addSeparator();
  AddCommands(itemMenu_, kMoveCommands);
  itemMenu_.addSeparator();
  AddCommands(itemMenu_, {Command::kProperties});
  AddCommands(pageMenu_, kGridCommands);
}

void CMainFrame::MakeBars() {
  QToolBar* standard = new QToolBar(EditorString(EditorText::kStandardBar));
  AddCommands(*standard, kStandardBarCommands);
  QToolBar* tools = new QToolBar(EditorString(EditorText::kFormTools));
  AddCommands(*tools, kToolCommands);
  styles_ = new CStyleBar;
  styles_->setWindowTitle(EditorString(EditorText::kStyles));
  styles_->setAllowedAreas(Qt::TopToolBarArea | Qt::BottomToolBarArea);
  AddCommands(*styles_, kStyleCommands);
  styles_->addSeparator();
  AddCommands(*styles_, kAlignCommands);
  ListenToStyles();

  AddBar(Qt::TopToolBarArea, standard, "&Standard Toolbar", "Show or hide the Standard Toolbar");
  AddBar(Qt::LeftToolBarArea, tools, "&Form Toolbar", "Show or hide the Form Toolbar");
  AddBar(Qt::TopToolBarArea, styles_, "S&tyle Toolbar", "Show or hide the Style Toolbar");
  QAction* status = viewMenu_->addAction("Status &Bar");
  status->setStatusTip("Show or hide the Status Bar");
  status->setCheckable(true);
  status->setChecked(true);
  connect(status, &QAction::toggled, this, [this](bool isShown) { statusBar()->setVisible(isShown); });
}

void CMainFrame::AddBar(Qt::ToolBarArea area, QToolBar* bar, const char* text, const char* prompt) {
  bar->setObjectName(bar->windowTitle());  // saveState needs it
  addToolBar(area, bar);
  // Qt keeps this action in step with the bar's visibility, so it needs no connection of its own,
  // unlike the one for the status bar.
  QAction* toggle = bar->toggleViewAction();
  toggle->setText(text);
  toggle->setStatusTip(prompt);
  viewMenu_->addAction(toggle);
}

// Each handler asks for the active view when the signal comes, not when it is connected: forms
// come and go while the bar stays, and there may be none.
void CMainFrame::ListenToStyles() {
  connect(styles_, &CStyleBar::FocusChanged, this, [this](bool isFocused, Qt::FocusReason reason) {
    if (CLKFormsView* view = GetActiveView()) view->OnStyleBarFocus(isFocused, reason);
    UpdateState();
  });
  connect(styles_, &CStyleBar::FaceChosen, this, [this](const std::string& face) {
    if (CLKFormsView* view = GetActiveView()) view->SetFaceName(face);
  });
  connect(styles_, &CStyleBar::SizeChosen, this, [this](int twips) {
    if (CLKFormsView* view = GetActiveView()) view->SetSizeTwips(twips);
  });
  connect(styles_, &CStyleBar::Returned, this, [this] {
    if (CLKFormsView* view = GetActiveView()) view->TakeFocus();
    UpdateState();  // the size that counts comes back in place of a refused one
  });
}

void CMainFrame::AddForm(std::unique_ptr<CLKFormsDoc> document) {
  std::string name;
  // Only a document without a title uses up a number: the first becomes Form1, the next Form2,
  // also when Form1 has been closed meanwhile.
  if (document->GetTitle().empty()) name = "Form" + std::to_string(++untitledForms_);
  CChildFrame* form = new CChildFrame(std::move(document), std::move(name));
  CLKFormsView& view = form->GetView();
  QList<QAction*> pageActions;
  for (const auto& [command, action] : actions_) {
    if (GetCommandInfo(command).isForPage) pageActions.push_back(action);
  }
  view.AddPageActions(pageActions);
  connect(&view, &CLKFormsView::StateChanged, this, &CMainFrame::UpdateState);
  connect(&view, &CLKFormsView::PropertiesWanted, this, &CMainFrame::ShowObjectProperties);
  connect(&view, &CLKFormsView::ContextMenuWanted, this, &CMainFrame::ShowContextMenu);
  connect(&form->GetDocument(), &CLKFormsDoc::ModifiedChanged, this, &CMainFrame::UpdateState);
  connect(&form->GetDocument(), &CLKFormsDoc::PlaceChanged, this, &CMainFrame::UpdateState);
  // Rejecting the properties window sends finished and so updates the state; OnActivate then gives
  // the focus to the form that GetForms now names last.
  connect(form, &CChildFrame::Closed, this, [this] {
    HideObjectProperties();
    OnActivate();
  });
  forms_->addSubWindow(form);
  form->showMaximized();
  // Called directly, because subWindowActivated can't be relied on while the whole window is
  // inactive.
  OnActivate();
}

std::vector<CChildFrame*> CMainFrame::GetForms() const {
  std::vector<CChildFrame*> forms;
  for (QMdiSubWindow* window : forms_->subWindowList(QMdiArea::ActivationHistoryOrder)) {
    // The cast holds because AddForm is the only place that adds windows to the area, and it adds
    // nothing but CChildFrame.
    forms.push_back(static_cast<CChildFrame*>(window));
  }
  return forms;
}

bool CMainFrame::ActivateForm(const std::string& path) {
  for (CChildFrame* form : GetForms()) {
    if (!form->GetDocument().IsAt(path)) continue;
    forms_->setActiveSubWindow(form);
    return true;
  }
  return false;
}

// Qt knows an active form only while the whole window is active.
CChildFrame* CMainFrame::GetActiveForm() const {
  const std::vector<CChildFrame*> forms = GetForms();
  return forms.empty() ? nullptr : forms.back();
}

CLKFormsView* CMainFrame::GetActiveView() const {
  const CChildFrame* form = GetActiveForm();
  return form ? &form->GetView() : nullptr;
}

// Also when the program comes back to the front: then the user goes on with what he was typing.
void CMainFrame::OnActivate() {
  UpdateState();
  CLKFormsView* view = GetActiveView();
  // Someone typing in the style bar keeps the focus there. With no focus widget isAncestorOf gives
  // false, and the view takes the focus.
  if (view && !styles_->isAncestorOf(focusWidget())) view->TakeFocus();
}

void CMainFrame::OnClipboardChange() {
  CLKFormsView::UpdateClipboardFormats();
  UpdateState();
}

// The one place that enables and checks commands, and brings the bars and the properties up to date.
void CMainFrame::UpdateState() {
  for (const auto& [command, action] : actions_) {
    const CommandState state = GetCommandState(command);
    action->setEnabled(state.isEnabled);
    // setChecked sends toggled but not triggered, so updating a check mark doesn't carry out its
    // command.
    action->setChecked(state.isChecked);
  }
  const CLKFormsView* view = GetActiveView();
  styles_->SyncToSelection(view ? &view->GetSelection() : nullptr);
  if (properties_) properties_->ShowSelection(view ? view->GetSelection() : CSelectedObjectList());

  const CChildFrame* form = GetActiveForm();
  const QString program = EditorString(EditorText::kProgramTitle);
  // Qt puts its mark for unsaved changes in place of [*] and otherwise leaves the placeholder out;
  // setWindowModified needs it in the title.
  setWindowTitle(form ? DisplayText(form->GetName()) + "[*] - " + program : program);
  setWindowModified(form && form->GetDocument().IsModified());
}

CommandState CMainFrame::GetCommandState(Command command) const {
  const CLKFormsView* view = GetActiveView();
  switch (command) {
    case Command::kFileNew:
    case Command::kFileOpen:
    case Command::kPrintSetup:
    case Command::kExit:
    case Command::kAbout:
      return {.isEnabled = true};
    case Command::kProperties:
      // This depends on the window's visibility, so UpdateState has to run after the properties
      // are shown and again after they are closed.
      return {.isEnabled = !properties_ || !properties_->isVisible()};
    case Command::kFileClose:
    case Command::kFileSave:
    case Command::kFileSaveAs:
    case Command::kPrint:
    case Command::kPrintPreview:
      return {.isEnabled = view != nullptr};
    default:
      return view ? view->GetCommandState(command) : CommandState();
  }
}

// The form is null while none is open, and the cases that use it don't test for that.
// GetCommandState disables closing, saving and printing then, and a disabled action can't be
// triggered; code that calls this directly must see to an open form itself.
void CMainFrame::DoCommand(Command command) {
  CChildFrame* form = GetActiveForm();
  switch (command) {
    case Command::kFileNew:
      emit NewWanted();
      break;
    case Command::kFileOpen:
      emit OpenWanted();
      break;
    case Command::kAbout:
      emit AboutWanted();
      break;
    case Command::kExit:
      close();
      break;
    case Command::kPrintSetup:
      OnPrintSetup();
      break;
    case Command::kProperties:
      ShowObjectProperties();
      break;
    case Command::kFileClose:
      form->close();
      break;
    case Command::kFileSave:
      form->GetDocument().DoSave(form->GetDocument().GetPathName());
      break;
    case Command::kFileSaveAs:
      form->GetDocument().DoSave("");
      break;
    case Command::kPrint:
      OnPrint();
      break;
    case Command::kPrintPreview:
      OnPrintPreview();
      break;
    default:
      form->GetView().DoCommand(command);
      break;
  }
}

void CMainFrame::ShowObjectProperties() {
  // Made at first need and then kept, as closing only hides it. The finished signal makes the
  // Properties command available again.
  if (!properties_) {
    properties_ = new CPropertySheetFrame(this);
    connect(properties_, &QDialog::finished, this, &CMainFrame::UpdateState);
  }
  properties_->show();
  // After show, since GetCommandState asks whether the window is visible. This also fills the
  // sheet with the current selection before its first page is shown.
  UpdateState();
  properties_->Sheet().ShowFirstPage();
  properties_->raise();
  properties_->activateWindow();
}

void CMainFrame::HideObjectProperties() {
  // Unlike a plain hide, reject sends finished, which UpdateState is waiting for.
  if (properties_) properties_->reject();
}

void CMainFrame::SetRecentForms(const std::vector<RecentForm>& forms) {
  for (QAction* action : recent_) {
    fileMenu_->removeAction(action);
    action->deleteLater();  // it may have been chosen just now
  }
  recent_.clear();
  for (const RecentForm& form : forms) {
    const QString number = QString::number(recent_.size() + 1);
    const QString path = QString::fromStdString(HostPath(form.path));
    // Two forms with the title Order would look alike in the menu, so both appear with their
    // paths, as does a form without a title.
    const bool isUnique = std::ranges::count(forms, form.title, &RecentForm::title) == 1;
    QString name = isUnique && !form.title.empty() ? DisplayText(form.title) : path;
    // The number becomes the access key, and doubled ampersands are shown as one: a third form
    // titled Bed & Bath gets the text "&3 Bed && Bath".
    QAction* action = new QAction("&" + number + " " + name.replace('&', "&&"), this);
    action->setStatusTip(path);
    // The signal carries the path as it was given, not the HostPath form that the menu shows.
    connect(action, &QAction::triggered, this, [this, path = form.path] { emit RecentFormWanted(path); });
    fileMenu_->insertAction(recentEnd_, action);
    recent_.push_back(action);
  }
}

void CMainFrame::ShowContextMenu(const QPoint& point, bool isOnObject) {
  (isOnObject ? itemMenu_ : pageMenu_).popup(point);
}

// Made at first use and kept as long as the window, so that what one dialog sets is there for the
// next.
QPrinter& CMainFrame::Printer() {
  if (!printer_) printer_ = std::make_unique<QPrinter>(QPrinter::HighResolution);
  return *printer_;
}

void CMainFrame::Print(QPrinter& printer) {
  // Needs an open form. The name is set before the view draws, because a print job takes it when
  // it begins.
  printer.setDocName(DisplayText(GetActiveForm()->GetName()));
  if (!GetActiveView()->Print(printer)) TellOfFailedPrint();
}

void CMainFrame::ProposeFile() {
  const QString last = Printer().outputFileName();
  // The folder follows the last file name and starts as the home folder. After /tmp/out/A.pdf, a
  // form named In/Out is proposed as /tmp/out/In_Out.pdf; its slash would otherwise count as a
  // folder.
  if (!last.isEmpty()) printFolder_ = QFileInfo(last).path();
  const QString title = DisplayText(GetActiveForm()->GetName()).replace('/', '_');
  // QPrinter::setOutputFileName would also choose the file in place of the printer.
  Printer().printEngine()->setProperty(QPrintEngine::PPK_OutputFileName, printFolder_ + "/" + title + ".pdf");
}

void CMainFrame::OnPrint() {
  QPrinter& printer = Printer();
  const QPrinter::OutputFormat format = printer.outputFormat();
  printer.setOutputFormat(QPrinter::NativeFormat);  // the dialog would do so, and lose the file's name
  // Only after the format is set: a change of format exchanges the print engine, which is what
  // holds the proposed name.
  ProposeFile();
  QPrintDialog dialog(&printer, this);
  printer.setOutputFormat(format);  // a file that was chosen last stays chosen
  dialog.setMinMax(1, 1);
  if (RunDialog(dialog) == QDialog::Accepted) Print(printer);
}

// Needs an open form, since Print names the job after it. A printer that is found stays chosen for
// later prints, because the QPrinter is shared.
void CMainFrame::PrintTo(const std::string& printer) {
  const QString name = QString::fromStdString(printer);
  Printer().setPrinterName(name);
  // For an unknown name Qt keeps the default printer.
  if (Printer().printerName() == name) {
    Print(Printer());
  } else {
    TellOfFailedPrint();
  }
}

void CMainFrame::OnPrintPreview() {
  // The preview has a print button of its own, so a file is proposed here as well.
  ProposeFile();
  QPrintPreviewDialog dialog(&Printer(), this);
  // The dialog asks for the pages whenever it has to draw them anew, for example after a change of
  // the page layout, so Print can run several times for one preview.
  connect(&dialog, &QPrintPreviewDialog::paintRequested, this,
          [this](QPrinter* printer) { Print(*printer); });
  RunDialog(dialog);
}

void CMainFrame::OnPrintSetup() {
  QPageSetupDialog dialog(&Printer(), this);
  // The answer isn't needed: the dialog writes accepted settings into the shared printer itself.
  RunDialog(dialog);
}

bool CMainFrame::SaveAllModified() {
  // Activating a form changes the activation history, but the loop goes through the list as it was
  // at the start.
  for (CChildFrame* form : GetForms()) {
    // Brings the form to the front before SaveModified, so that the user sees which one is meant.
    if (form->GetDocument().IsModified()) forms_->setActiveSubWindow(form);
    // The first refusal ends the round; forms saved before it stay saved.
    if (!form->SaveModified()) return false;
  }
  return true;
}

void CMainFrame::closeEvent(QCloseEvent* event) {
  // Exit comes through here as well, by way of close(). A refusal for one form keeps the window
  // open, and Closed isn't sent.
  event->setAccepted(SaveAllModified());
  if (event->isAccepted()) emit Closed();
}

// A second start of the program brings this window to the front: what is open above it comes along.
bool CMainFrame::event(QEvent* event) {
  if (event->type() == QEvent::WindowActivate) {
    if (QWidget* dialog = QApplication::activeModalWidget()) {
      dialog->raise();
      dialog->activateWindow();
    }
  }
  // Raising the dialog is only an addition: without this call the window would handle no events,
  // closeEvent included.
  return QMainWindow::event(event);
}

}  // namespace lark
