/*
 * Starts the form editor, connects the frame's commands to the code that carries them out, and
 * ends it with the desktop session. A form gets into the frame through MakeDocument, which gives
 * it the save dialog and listens for its place. When that place changes, OnPlaceChanged detaches
 * other open forms whose file is gone or taken over and brings the list of recent forms up to
 * date. InitInstance has to run first, since the other commands use the frame it makes.
 */
#include "formeditor/lk_forms_app.h"

#include <QApplication>
#include <QFileInfo>

#include "formeditor/editor_icons.h"
#include "formeditor/editor_texts.h"
#include "formeditor/form_catalogue.h"
#include "formeditor/form_dialogs.h"
#include "formeditor/form_texts.h"
#include "formeditor/forms_folders.h"
#include "formeditor/recent_forms.h"
#include "foundation/program_messages.h"
#include "platform/desktop/about_library.h"
#include "platform/desktop/about_pictures.h"
#include "platform/desktop/dialogs.h"
#include "platform/files.h"
#include "platform/message_box.h"
#include "platform/message_queue.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/windows.h"

namespace lark {
namespace {

// A relative name counts from the current folder. The result is in the program's own path form,
// which the functions for folders and recent forms work with.
std::string PathOfArgument(const std::string& file) {
  return PathFromHost(QFileInfo(QString::fromStdString(file)).absoluteFilePath().toStdString());
}

}  // namespace

// The window's callback uses this object and its frame, so the window goes before the members do.
CLKFormsApp::~CLKFormsApp() { DestroyWindow(session_); }

// The search for another editor comes before presence_ is made under the same window class; the
// other way round, the program could find itself. The frame is shown last, so nothing appears when
// there is only something to print or no form could be opened.
bool CLKFormsApp::InitInstance(const std::vector<std::string>& arguments) {
  if (!ActivatePreviousInstance()) return false;
  frame_ = std::make_unique<CMainFrame>();
  presence_ = std::make_unique<WindowPresence>(*frame_, kFormEditorWindowClass);
  // A window without a picture, there to receive the message that the session ends. The default
  // handling still follows.
  session_ = CreateMessageWindow(
      "", "", [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
        if (message == kWmEndSession) OnEndSession();
        return DefWindowProc(window, message, wParam, lParam);
      });
  SendSessionEndTo(session_);
  QObject::connect(frame_.get(), &CMainFrame::NewWanted, [this] { OnFileNew(); });
  QObject::connect(frame_.get(), &CMainFrame::OpenWanted, [this] { OnFileOpen(); });
  QObject::connect(frame_.get(), &CMainFrame::AboutWanted, [this] { ShowAbout(); });
  QObject::connect(frame_.get(), &CMainFrame::RecentFormWanted,
                   [this](const std::string& path) { OpenDocumentFile(path); });
  QObject::connect(frame_.get(), &CMainFrame::Closed, [] { PostQuitMessage(0); });
  // With the frame as context, the connection ends when the frame is deleted, although the
  // application object lives on.
  QObject::connect(qApp, &QGuiApplication::commitDataRequest, frame_.get(),
                   [this](QSessionManager& session) { OnCommitData(session); });
  ShowRecentForms();

  // This takes "-pt" as well; Print tells the two apart.
  if (!arguments.empty() && arguments[0].starts_with("-p")) {
    Print(arguments);
    return false;
  }
  // A file that can't be opened is passed over and the next one tried. An empty form appears only
  // when no file was named, so if none of the named files opens, the frame has no forms and the
  // program ends.
  for (const std::string& file : arguments) OpenDocumentFile(PathOfArgument(file));
  if (arguments.empty()) OnFileNew();
  if (frame_->GetForms().empty()) return false;
  frame_->show();
  return true;
}

bool CLKFormsApp::ActivatePreviousInstance() {
  const WindowHandle other = FindWindow(kFormEditorWindowClass, "");
  if (other == kNoWindow) return true;
  // Bringing a minimised window to the top would leave it minimised, so it is restored first.
  if (IsIconic(other)) ShowWindow(other, Show::kRestore);
  BringWindowToTop(other);
  return false;
}

std::unique_ptr<CLKFormsDoc> CLKFormsApp::MakeDocument() {
  auto document = std::make_unique<CLKFormsDoc>();
  document->SetPlaceChooser(ChoosePlace);
  // The connection ends with the document that sends the signal, so the captured pointer can't
  // outlive it.
  QObject::connect(document.get(), &CLKFormsDoc::PlaceChanged,
                   [this, form = document.get()] { OnPlaceChanged(*form); });
  return document;
}

void CLKFormsApp::OnPlaceChanged(const CLKFormsDoc& form) {
  const std::string& path = form.GetPathName();
  if (path.empty()) return;
  // Saving this form may have replaced the file of another open one, or deleted it for its equal title.
  for (const CChildFrame* window : frame_->GetForms()) {
    CLKFormsDoc& other = window->GetDocument();
    const std::string& file = other.GetPathName();
    // IsAt finds a form whose file was written over, FileExists one whose file was deleted. If
    // such a form kept its path, saving it would put its old content over the new form or bring
    // the deleted file back.
    if (&other != &form && !file.empty() && (other.IsAt(path) || !FileExists(file))) other.LeaveFile();
  }
  AddRecentForm(path);
  ShowRecentForms();
}

void CLKFormsApp::OnFileNew() { frame_->AddForm(MakeDocument()); }

void CLKFormsApp::OnFileOpen() {
  COpenForm dialog;
  if (RunDialog(dialog) == QDialog::Accepted) OpenDocumentFile(dialog.GetPath());
}

// A form that is open already is only activated, so that no two documents work on the same file.
// Access and owner come from the folder and are set before reading. A path that fails to open also
// leaves the list of recent forms.
bool CLKFormsApp::OpenDocumentFile(const std::string& path) {
  if (frame_->ActivateForm(path)) return true;
  std::unique_ptr<CLKFormsDoc> document = MakeDocument();
  if (const std::optional<int> owner = FindOwner(path)) document->SetAccess(FormAccess::kPersonal, *owner);
  if (!document->OnOpenDocument(path)) {
    RemoveRecentForm(path);
    ShowRecentForms();
    return false;
  }
  frame_->AddForm(std::move(document));
  return true;
}

void CLKFormsApp::ShowRecentForms() {
  std::vector<CMainFrame::RecentForm> forms;
  for (const std::string& path : LoadRecentForms()) forms.push_back({ReadFormTitle(path), path});
  frame_->SetRecentForms(forms);
}

// An accepted dialog may still have no path. The user is told then, and the answer is the same as
// for a cancelled one. The client is notified here, before the caller has saved; the message is
// posted, so nothing waits for the client to handle it.
std::optional<FormPlace> CLKFormsApp::ChoosePlace(const FormPlace& proposal) {
  CSaveForm dialog(proposal.title, proposal.access, proposal.owner, FormKind::kPlain);
  if (RunDialog(dialog) != QDialog::Accepted) return std::nullopt;
  const FormPlace place{.title = dialog.Title(),
                        .access = dialog.Access(),
                        .owner = dialog.Owner(),
                        .path = dialog.GetFormPath(),
                        .replacedPath = dialog.ReplacedForm()};
  if (place.path.empty()) {
    MessageBox(kNoWindow, LoadString(FormString::kSaveFailed), LoadString(FormString::kSaveErrorCaption),
               kBoxOk | kBoxIconExclamation);
    return std::nullopt;
  }
  NotifyClient();
  return place;
}

bool CLKFormsApp::NotifyClient() {
  return PostMessage(FindWindow(kClientMainWindowClass, ""), kNoticeMessage, kFormsChanged, 0);
}

void CLKFormsApp::ShowAbout() {
  constexpr uint32_t kFramedPicture = 155;
  constexpr uint32_t kPlainPicture = 156;
  // The pictures have to be registered before the box asks for them by the same two numbers.
  AddAboutPictures({.framedPicture = kFramedPicture,
                    .plainPicture = kPlainPicture,
                    .emblem = AboutEmblem::kForm,
                    .name = LoadString(EditorText::kProgramTitle),
                    .purpose = LoadString(EditorText::kPurpose)});
  const AboutBox about = {.library = "LARKCREDITS.DLL",
                          .exportName = LoadString(EditorText::kAboutExport),
                          .framedPicture = kFramedPicture,
                          .plainPicture = kPlainPicture,
                          .version = LoadString(EditorText::kVersion),
                          .entries = LoadString(EditorText::kAboutCredits)};
  ShowAboutFromLibrary(about, frame_.get());
}

// Needs a file behind the option. When "-pt" comes without a printer's name, it prints like "-p".
void CLKFormsApp::Print(const std::vector<std::string>& arguments) {
  if (arguments.size() < 2 || !OpenDocumentFile(PathOfArgument(arguments[1]))) return;
  if (arguments[0] == "-pt" && arguments.size() > 2) {
    frame_->PrintTo(arguments[2]);
  } else {
    frame_->DoCommand(Command::kPrint);
  }
}

// The desktop asks before the session ends.
void CLKFormsApp::OnCommitData(QSessionManager& session) {
  // SaveAllModified may have to ask the user, which the session manager must allow first. If the
  // user doesn't let it finish, the end of the session is cancelled. The release lets other
  // programs ask their questions.
  if (!session.allowsInteraction()) return;
  if (!frame_->SaveAllModified()) session.cancel();
  session.release();
}

// The bars start where they always do; their layout is kept for other programs.
void CLKFormsApp::OnEndSession() {
  // Stored as hex digits because the state is binary and the registry value is text.
  WriteRegistryText(RegistryRoot::kCurrentUser, kEditorKey, "BarSettings",
                    frame_->saveState().toHex().toStdString());
  frame_->close();
}

}  // namespace lark
