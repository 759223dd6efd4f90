/*
 * Drives a running form editor with keys, mouse and menu commands, and checks what reaches its
 * windows, files and settings. Most tests build on EditorWindowTest. Answers are arranged
 * beforehand: boxes_.Expect scripts the next message box and ExpectDialog the next dialog, since
 * the action that opens one doesn't return until it is closed. The tests named EditorStart and
 * FormsFolders do without the fixture and set up their own temporary home, to check the start of
 * the program and the choice of folders and file names.
 */
#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPrintDialog>
#include <QPushButton>
#include <QRadioButton>
#include <csignal>

#include "formeditor/editor_test_support.h"
#include "formeditor/form_dialogs.h"
#include "formeditor/forms_folders.h"
#include "formeditor/recent_forms.h"
#include "foundation/program_messages.h"
#include "platform/files.h"
#include "platform/message_queue.h"
#include "platform/settings.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

// Compares the beginning of the text without its "&", so a caller needs to know neither the
// underlined letter nor what follows. The first match wins, so the text must be long enough to
// tell buttons apart.
template <typename Button>
Button& FindButton(QDialog& dialog, const QString& text) {
  for (Button* button : dialog.findChildren<Button*>()) {
    if (button->text().remove('&').startsWith(text)) return *button;
  }
  // The result is a reference and can't be null; the exception makes the test fail with the name
  // of the missing button.
  throw std::runtime_error("no button " + text.toStdString());
}

// click() does nothing on a disabled button, so the dialog then simply stays open.
void PressButton(QDialog& dialog, const char* text) { FindButton<QPushButton>(dialog, text).click(); }

// Types into the first line edit that the dialog yields, so a dialog with several would need to be
// searched by name.
void SaveAs(QDialog& dialog, const char* name) {
  QTest::keyClicks(dialog.findChild<QLineEdit*>(), name);
  PressButton(dialog, "Save");
}

class EditorWindowTest : public EditorTest {
 protected:
  // Gives the form the edit text field without which the editor refuses to save, as the first test
  // below shows.
  void DrawSubject() { Draw(Command::kEditTextTool, {40, 40, 300, 24}); }
  void SaveNewForm(const char* name) {
    // The handler must be in place before the key is pressed, because the dialog runs inside that
    // key press. name is copied into it as a pointer and has to last until then.
    ExpectDialog([=](QDialog& dialog) { SaveAs(dialog, name); });
    Press(Qt::Key_S, Qt::ControlModifier);
  }
  // The text must match in full, with the "&" and the number that the menu puts before the title.
  // If there is no such entry the test fails but goes on.
  void ChooseRecent(const char* text) {
    for (QAction* action : Frame().findChildren<QAction*>()) {
      if (action->text() == text) return action->trigger();
    }
    ADD_FAILURE() << "not in the menu: " << text;
  }
};

TEST_F(EditorWindowTest, ANewFormIsDrawnFilledAndSavedForAllUsers) {
  int notices = 0;
  // Plays the part of the mail program: a window of its class that counts the notices about
  // changed forms.
  const WindowHandle client = CreateMessageWindow(
      kClientMainWindowClass, "", [&](WindowHandle, uint32_t message, uint32_t wParam, uint32_t) -> uint32_t {
        if (message == kNoticeMessage && wParam == kFormsChanged) ++notices;
        return 0;
      });
  Press(Qt::Key_N, Qt::ControlModifier);
  // The fixture has opened one form already, so the new one is the second.
  EXPECT_EQ(Frame().GetForms().size(), 2u);

  // The form is still empty, so the first attempt to save ends in this message instead of the
  // dialog.
  boxes_.Expect("at least one edit text field", kAnswerOk);
  Press(Qt::Key_S, Qt::ControlModifier);
  Draw(Command::kEditTextTool, {40, 40, 300, 24});
  Click({60, 50});
  Type("Order of books");
  Draw(Command::kEditTextTool, {40, 80, 300, 200});
  Draw(Command::kCheckboxTool, {40, 300, 200, 20});
  Click({60, 310});
  Draw(Command::kEllipseTool, {40, 340, 100, 50});
  SaveNewForm("Order/1");

  // The slash can't be part of a file name and becomes "_", while the title inside the file and in
  // the window keeps it.
  const std::string path = GetDataPath() + "\\Forms\\Order_1.frm";
  EXPECT_EQ(Form().GetPathName(), path);
  EXPECT_FALSE(Form().IsModified());
  EXPECT_EQ(Frame().windowTitle(), "Order/1[*] - Larkspire Form Editor");
  CLKFormsDoc saved;
  ASSERT_TRUE(saved.OnOpenDocument(path));
  EXPECT_EQ(saved.GetTitle(), "Order/1");
  ASSERT_EQ(saved.GetObjects().size(), 4u);
  EXPECT_EQ(saved.GetSubjectField()->GetText(), "Order of books");
  EXPECT_TRUE(saved.GetBodyField());
  // The saved order isn't the order of drawing: the checkbox and the ellipse come before the two
  // edit texts, which were drawn earlier than the ellipse.
  EXPECT_TRUE(dynamic_cast<CCheckbox&>(*saved.GetObjects()[0]).IsChecked());
  EXPECT_EQ(saved.GetObjects()[1]->GetBounds(), QRect(40, 340, 100, 50));

  // Changes the form, so that the second save has something to write. It goes to the same path
  // without a dialog and must send no further notice. The message queue is emptied before the
  // count, or a late notice would be missed.
  Press(Qt::Key_Down);
  Press(Qt::Key_S, Qt::ControlModifier);
  EXPECT_FALSE(Form().IsModified());
  while (const std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
  EXPECT_EQ(notices, 1) << "only a new name is news";
  DestroyWindow(client);
}

// Follows a personal form through saving, opening and saving under another name. The owners are
// sorted by surname, so Bob Adams is offered first and one press of the down key leads to Ann Lee,
// whose data lie in the folder "first".
TEST_F(EditorWindowTest, APersonalFormGoesToItsOwnerAndIsFoundThere) {
  AddMailUser("first", "Ann", "Lee");
  AddMailUser("second", "Bob", "Adams");
  DrawSubject();
  ExpectDialog([](QDialog& dialog) {
    FindButton<QRadioButton>(dialog, "Personal").click();
    QComboBox& owners = *dialog.findChild<QComboBox*>();
    ASSERT_EQ(owners.count(), 2);
    EXPECT_EQ(owners.currentText(), "Bob Adams");
    QTest::keyClick(&owners, Qt::Key_Down);
    SaveAs(dialog, "Holiday");
  });
  Press(Qt::Key_S, Qt::ControlModifier);
  const std::string path = GetDataPath() + "\\first\\LKMail\\Holiday.frm";
  EXPECT_TRUE(FileExists(path));

  Press(Qt::Key_W, Qt::ControlModifier);
  EXPECT_EQ(Frame().GetActiveView(), nullptr);
  ExpectDialog([](QDialog& dialog) {
    QListWidget& forms = *dialog.findChild<QListWidget*>();
    FindButton<QRadioButton>(dialog, "Personal").click();
    EXPECT_EQ(forms.count(), 0) << "Bob has none";
    QTest::keyClick(dialog.findChild<QComboBox*>(), Qt::Key_Down);
    ASSERT_EQ(forms.count(), 1);
    // Until a form is chosen in the list there is nothing to open.
    EXPECT_FALSE(FindButton<QPushButton>(dialog, "Open").isEnabled());
    forms.setFocus();
    QTest::keyClick(&forms, Qt::Key_Down);
    PressButton(dialog, "Open");
  });
  Choose(Command::kFileOpen);
  // Runs once for the form opened through the dialog and once for the form from the recent list.
  // Both ways must find out that it belongs to Ann, or "Save As" would offer Bob as the first in
  // the list.
  const auto expectOwnPlaceOffered = [&] {
    EXPECT_EQ(Form().GetPathName(), path);
    ExpectDialog([](QDialog& dialog) {
      EXPECT_EQ(dialog.findChild<QComboBox*>()->currentText(), "Ann Lee");
      PressButton(dialog, "Cancel");
    });
    Choose(Command::kFileSaveAs);
  };
  expectOwnPlaceOffered();
  Choose(Command::kFileClose);
  ChooseRecent("&1 Holiday");
  expectOwnPlaceOffered();
}

TEST_F(EditorWindowTest, PersonalFormsAreListedForTheLastOwnerAlsoAfterASharedOne) {
  AddMailUser("first", "Ann", "Lee");
  AddMailUser("second", "Bob", "Adams");
  for (const std::string& folder : {GetInstallFolder(), GetUserFormsFolder("Lee|Ann")}) {
    // The folder names end with a backslash, which suits the file name added below but is cut off
    // for creating the folder.
    CreateMissingFolders(folder.substr(0, folder.size() - 1));
    WriteWholeFile(folder + "any.frm", "");
  }
  // A negative owner leaves the choice of owner as it is, for shared forms. The dialog is a new
  // one at each call, so what the last one knew must have been kept outside it.
  const auto open = [](const char* access, int owner) {
    COpenForm dialog;
    FindButton<QRadioButton>(dialog, access).click();
    QComboBox& owners = *dialog.findChild<QComboBox*>();
    if (owner >= 0) {
      owners.setCurrentIndex(owner);
      // Qt sends activated only when a user chooses, not for setCurrentIndex, so the test has to
      // send it.
      emit owners.activated(owner);
    }
    dialog.findChild<QListWidget*>()->setCurrentRow(0);
    PressButton(dialog, "Open");
    EXPECT_NE(dialog.GetPath(), "");
  };
  open("Personal", 1);
  open("Shared", -1);
  // Opening a shared form in between must not make the program forget Ann, who was chosen at index
  // 1.
  COpenForm dialog;
  FindButton<QRadioButton>(dialog, "Personal").click();
  EXPECT_EQ(dialog.findChild<QComboBox*>()->currentText(), "Ann Lee");
}

// With no users at all the dialog falls back to shared forms after a message. With one user, the
// remembered owner 7 is out of range and becomes 0.
TEST_F(EditorWindowTest, OffersWhatIsThereWhenUsersAreGone) {
  boxes_.Expect("Cannot find any Larkspire Pro user data files", kAnswerOk);
  EXPECT_EQ(CSaveForm("Form", FormAccess::kPersonal, 0, FormKind::kPlain).Access(), FormAccess::kShared);
  AddMailUser("first", "Ann", "Lee");
  CSaveForm dialog("Form", FormAccess::kPersonal, 7, FormKind::kPlain);
  EXPECT_EQ(dialog.Access(), FormAccess::kPersonal);
  EXPECT_EQ(dialog.Owner(), 0);
}

TEST_F(EditorWindowTest, APastedTitleStaysOnOneLine) {
  CSaveForm dialog("", FormAccess::kShared, 0, FormKind::kPlain);
  QApplication::clipboard()->setText("Order\nof books\n");
  dialog.findChild<QLineEdit*>()->paste();
  // Each line break turns into a space, also the one at the end.
  EXPECT_EQ(dialog.Title(), "Order of books ");
}

TEST_F(EditorWindowTest, AReplyFormIsSharedOnlyOnPurpose) {
  CSaveForm dialog("Reply", FormAccess::kShared, 0, FormKind::kReply);
  dialog.show();
  for (const auto& [answer, result] : {std::pair(kAnswerNo, -1), {kAnswerYes, 1}, {kAnswerCancel, 0}}) {
    SCOPED_TRACE(answer);
    // Closing the dialog sets 1 for accepted or 0 for rejected, so a result that is still -1 shows
    // that "No" left it open.
    dialog.setResult(-1);
    boxes_.Expect("only displays Personal-Reply forms", answer);
    PressButton(dialog, "Save");
    EXPECT_EQ(dialog.result(), result);
  }
}

// File names are compared without regard to case, so "order" meets the existing "Order".
TEST_F(EditorWindowTest, ReplacesAnotherFormOnlyWhenTheUserAgrees) {
  DrawSubject();
  SaveNewForm("Order");
  const std::string folder = GetInstallFolder();
  const std::string before = *ReadWholeFile(folder + "Order.frm");
  Choose(Command::kFileNew);
  DrawSubject();
  // The extra line makes the second form differ from the first, so that comparing the contents
  // shows which of them the file holds.
  Draw(Command::kLineTool, {40, 100, 200, 8});
  // "No" returns to the dialog for another name, whereas "Cancel" gives up the whole save. Neither
  // may touch the file.
  ExpectDialog([&](QDialog& dialog) {
    boxes_.Expect("already used", kAnswerNo);
    SaveAs(dialog, "order");
    EXPECT_TRUE(dialog.isVisible());
    boxes_.Expect("already used", kAnswerCancel);
    PressButton(dialog, "Save");
  });
  Choose(Command::kFileSave);
  EXPECT_EQ(ReadWholeFile(folder + "Order.frm"), before);
  boxes_.Expect("already used", kAnswerYes);
  SaveNewForm("order");
  // The new form takes the place of the old one; a second file beside it would make two entries
  // here.
  EXPECT_EQ(FindFiles(folder + "*")->size(), 1u);
  const std::string after = *ReadWholeFile(folder + "Order.frm");
  EXPECT_NE(after, before);

  // Back to the first form, whose file now holds the other one. Saving it has to ask for a name
  // again, as writing to its old path would destroy the form that replaced it.
  Frame().findChild<QMdiArea*>()->activatePreviousSubWindow();
  ASSERT_EQ(Form().GetTitle(), "Order");
  EXPECT_TRUE(Form().IsModified()) << "it lies in no file any more";
  ExpectDialog([](QDialog& dialog) { PressButton(dialog, "Cancel"); });
  Choose(Command::kFileSave);
  EXPECT_EQ(ReadWholeFile(folder + "Order.frm"), after);
}

TEST_F(EditorWindowTest, AFormThatWasReplacedLiesInNoFileAnyMore) {
  DrawSubject();
  SaveNewForm("Order");
  // Puts a form with the title "Order" into a file of another name. Since Order.frm is gone, the
  // clash below can come only from the title inside std1.frm.
  const std::string old = GetInstallFolder() + "std1.frm";
  WriteWholeFile(old, *ReadWholeFile(Form().GetPathName()));
  DeleteFile(Form().GetPathName());
  Choose(Command::kFileClose);
  ASSERT_TRUE(editor_.OpenDocumentFile(old));
  // The reference stays usable because this form is left open while the next one replaces its
  // file.
  CLKFormsDoc& replaced = Form();
  EXPECT_FALSE(replaced.IsModified());
  Choose(Command::kFileNew);
  DrawSubject();
  boxes_.Expect("already used", kAnswerYes);
  SaveNewForm("Order");
  EXPECT_FALSE(FileExists(old));
  EXPECT_EQ(replaced.GetPathName(), "");
  EXPECT_TRUE(replaced.IsModified()) << "its window holds the only copy";
}

// Goes through the three answers in turn. "Cancel" keeps the window; "Yes" followed by a cancelled
// save dialog keeps the form; "No" closes it without saving.
TEST_F(EditorWindowTest, AsksBeforeChangesAreLost) {
  DrawSubject();
  boxes_.Expect("Save changes to Form1?", kAnswerCancel);
  Frame().close();
  EXPECT_TRUE(Frame().isVisible());
  boxes_.Expect("Save changes to Form1?", kAnswerYes);
  ExpectDialog([](QDialog& dialog) { PressButton(dialog, "Cancel"); });
  Choose(Command::kFileClose);
  EXPECT_EQ(Form().GetObjects().size(), 1u) << "a form that wasn't saved stays open";
  boxes_.Expect("Save changes to Form1?", kAnswerNo);
  Choose(Command::kFileClose);
  EXPECT_EQ(Frame().GetActiveView(), nullptr);
  EXPECT_FALSE(IsEnabled(Command::kFileSave));
  // No form is left, so no question is expected, and closing the window ends the event loop with
  // 0.
  Frame().close();
  EXPECT_FALSE(Frame().isVisible());
  EXPECT_EQ(desktop_.Run(), 0);
}

TEST_F(EditorWindowTest, TheNextFormTakesThePlaceOfAClosedOne) {
  for (int i = 0; i < 3; ++i) Choose(Command::kFileNew);
  QMdiArea& area = *Frame().findChild<QMdiArea*>();
  while (Frame().GetForms().size() > 1) {
    // The form before the last one, which has to come to the front when the last is closed.
    const std::string before = Frame().GetForms().end()[-2]->GetName();
    Choose(Command::kFileClose);
    EXPECT_EQ(Frame().GetForms().back()->GetName(), before);
    // Closed windows are deleted later by a posted event. The test sends it now, so that the look
    // at the middle of the area finds what a user would see.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(View().isAncestorOf(area.childAt(area.rect().center()))) << "what is seen is what is edited";
    EXPECT_TRUE(Frame().GetForms().back()->isMaximized());
  }
}

TEST_F(EditorWindowTest, AFormStaysAsItIsWhileAQuestionAboutItIsOpen) {
  DrawSubject();
  // Replaces the scripted answers with the real message box, as the test needs an open one that
  // blocks the window. The old handler is put back at the end.
  const MessageBoxHandler script = SetMessageBoxHandler(ShowMessageBox);
  // Frame().close() below waits in the box's own event loop, and the timer fires there, while the
  // question is open.
  QTimer::singleShot(100, &Frame(), [this] {
    const QWidget* button = Frame()
                                .findChild<QToolBar*>("Standard Toolbar")
                                ->widgetForAction(Frame().GetAction(Command::kFileNew));
    // The click goes to the window and not straight to the button, so that Qt can hold it back
    // because of the modal box. If it got through, there would be a second form.
    QTest::mouseClick(Frame().windowHandle(), Qt::LeftButton, {},
                      button->mapTo(&Frame(), button->rect().center()));
    EXPECT_EQ(Frame().GetForms().size(), 1u);
    QApplication::activeModalWidget()->close();
  });
  QApplication::setActiveWindow(nullptr);  // another program is in front
  Frame().close();
  SetMessageBoxHandler(script);
  EXPECT_TRUE(Frame().isVisible());
}

// The second instance declines to start and leaves a message for the first, whose window is
// restored once the queue is worked off.
TEST_F(EditorWindowTest, ASecondEditorOnlyBringsTheFirstToTheFront) {
  Frame().showMinimized();
  CLKFormsApp second;
  EXPECT_FALSE(second.InitInstance({"/any.frm"}));
  while (const std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
  EXPECT_FALSE(Frame().isMinimized());
}

// Damaged files are reported one by one. With no other file the start fails; a single good one is
// enough for the editor to open.
TEST(EditorStart, ShowsTheFormsThatCanBeOpened) {
  const TemporaryHome home;
  OffscreenApplication();
  const Desktop desktop;
  ScriptedBoxes boxes;
  const std::string good = HostPath(home.Path("good.frm"));
  const std::string damaged = HostPath(home.Path("damaged.frm"));
  CLKFormsDoc form;
  Add<CEditText>(form, {10, 10, 100, 20});
  ASSERT_TRUE(form.DoSave(home.Path("good.frm")));
  home.Write("damaged.frm", "x");
  boxes.Expect("error occurred opening", kAnswerOk);
  EXPECT_FALSE(CLKFormsApp().InitInstance({damaged}));
  boxes.Expect("error occurred opening", kAnswerOk);
  CLKFormsApp editor;
  EXPECT_TRUE(editor.InitInstance({good, damaged}));
  EXPECT_TRUE(editor.GetMainFrame().isVisible());
}

TEST_F(EditorWindowTest, PrintsTheFormOnOnePage) {
  DrawSubject();
  // Lies far down and to the right, so that a form which wasn't fitted to the paper would spill
  // onto a second page.
  Draw(Command::kEllipseTool, {600, 900, 100, 50});
  QPrinter printer;
  printer.setOutputFormat(QPrinter::PdfFormat);
  printer.setOutputFileName(QString::fromStdString(HostPath(home_.Path("form.pdf"))));
  View().Print(printer);
  const std::string pdf = home_.Read("form.pdf");
  EXPECT_TRUE(pdf.starts_with("%PDF"));
  // In a PDF the page tree states the number of pages under /Count.
  EXPECT_NE(pdf.find("/Count 1\n"), pdf.npos);
}

TEST_F(EditorWindowTest, PrintsUnderTheNameOfTheFormAndOnNoOtherPrinterThanTheOneChosen) {
  QPrinter* printer = nullptr;
  ExpectDialog([&](QDialog& dialog) {
    printer = dynamic_cast<QPrintDialog&>(dialog).printer();
    printer->setOutputFileName(QString::fromStdString(HostPath(home_.Path("form.pdf"))));
    dialog.done(QDialog::Accepted);
  });
  Choose(Command::kPrint);
  EXPECT_TRUE(home_.Read("form.pdf").starts_with("%PDF"));
  EXPECT_EQ(printer->docName(), "Form1");

  // Removes the first output, so that a file found at the end could come only from printing to a
  // printer that doesn't exist.
  DeleteFile(home_.Path("form.pdf"));
  boxes_.Expect("could not be printed", kAnswerOk);
  Frame().PrintTo("No such printer");
  EXPECT_FALSE(FileExists(home_.Path("form.pdf")));
}

// The proposed file name comes from the title: the slash becomes "_", and the part after the dot
// isn't mistaken for an extension. In the first round the folder is the home directory; in the
// second it is where the first print went, though the name "any" chosen there isn't taken over.
TEST_F(EditorWindowTest, PrintsToAFileWithTheFormsTitleBesideTheLastOne) {
  DrawSubject();
  SaveNewForm("Order 1.2/b");
  const QString folder = QString::fromStdString(HostPath(home_.MakeFolder("Printed")));
  for (const QString& place : {QDir::homePath(), folder}) {
    ExpectDialog([&](QDialog& dialog) {
      EXPECT_EQ(dialog.findChild<QLineEdit*>("filename")->text(), place + "/Order 1.2_b.pdf");
      dynamic_cast<QPrintDialog&>(dialog).printer()->setOutputFileName(folder + "/any.pdf");
      dialog.done(QDialog::Accepted);
    });
    Choose(Command::kPrint);
  }
}

TEST_F(EditorWindowTest, AsksBeforeTheSessionEnds) {
  DrawSubject();
  // The first round is refused and the editor must still be there for the second, which ends it.
  for (const int answer : {kAnswerCancel, kAnswerNo}) {
    EXPECT_TRUE(Frame().isVisible());
    boxes_.Expect("Save changes to Form1?", answer);
    // Counted before the signal, because the box appears some time after raise() returns; the wait
    // ends as soon as there is one more.
    const size_t boxes = boxes_.Seen().size();
    raise(SIGTERM);
    EXPECT_TRUE(QTest::qWaitFor([&] { return boxes_.Seen().size() > boxes; }, kPatience));
  }
  EXPECT_EQ(desktop_.Run(), 0);
  EXPECT_FALSE(Frame().isVisible());
  // The arrangement of the bars is stored at this kind of end too.
  EXPECT_TRUE(ReadRegistryText(RegistryRoot::kCurrentUser, kEditorKey, "BarSettings"));
}

// The signal comes while the About box holds the program in Choose, which returns only after the
// box is closed.
TEST_F(EditorWindowTest, EndsWithTheSessionWhileABoxIsOpen) {
  QTimer::singleShot(100, [] {
    EXPECT_TRUE(QApplication::activeModalWidget());
    raise(SIGTERM);
  });
  Choose(Command::kAbout);
  EXPECT_EQ(desktop_.Run(), 0);
  EXPECT_FALSE(Frame().isVisible());
}

// Five forms are saved, so "a" drops out and the others stand with the newest first.
TEST_F(EditorWindowTest, RemembersTheLastFourForms) {
  for (const char* name : {"a", "b", "c", "d", "e"}) {
    Choose(Command::kFileNew);
    DrawSubject();
    SaveNewForm(name);
  }
  const std::string folder = GetInstallFolder();
  EXPECT_EQ(LoadRecentForms(),
            (std::vector{folder + "e.frm", folder + "d.frm", folder + "c.frm", folder + "b.frm"}));
  // Choosing a form that is open brings its window forward and leaves the order of the list alone:
  // "b" is still the fourth afterwards. Once it has been closed and is really opened again, it
  // moves to the first place.
  const size_t open = Frame().GetForms().size();
  ChooseRecent("&4 b");
  EXPECT_EQ(Frame().GetForms().size(), open) << "it was open already";
  EXPECT_EQ(Form().GetTitle(), "b");
  Choose(Command::kFileClose);
  ChooseRecent("&4 b");
  EXPECT_EQ(Form().GetTitle(), "b");
  ChooseRecent("&1 b");

  boxes_.Expect("error occurred opening", kAnswerOk);
  DeleteFile(folder + "a.frm");
  EXPECT_FALSE(editor_.OpenDocumentFile(folder + "gone.frm"));
}

// Two of the files share the title "Order" and one has no title, so the menu has to show the paths
// for all three.
TEST_F(EditorWindowTest, RecentFormsShowTheirFilesWhereTitlesDontTellThemApart) {
  DrawSubject();
  SaveNewForm("Order");
  const std::string paths[] = {home_.Path("untitled.frm"), home_.Path("copy.frm"), Form().GetPathName()};
  WriteWholeFile(paths[1], *ReadWholeFile(paths[2]));
  CLKFormsDoc untitled;
  Add<CEditText>(untitled, {10, 10, 100, 20});
  ASSERT_TRUE(untitled.DoSave(paths[0]));
  // Opened in reverse, so that the recent list, which has the newest first, runs in the order of
  // paths.
  for (const int i : {1, 0}) EXPECT_TRUE(editor_.OpenDocumentFile(paths[i]));
  for (const int i : {0, 1, 2}) {
    ChooseRecent(("&" + std::to_string(i + 1) + " " + HostPath(paths[i])).c_str());
    EXPECT_TRUE(Form().IsAt(paths[i])) << i;
  }
}

// Letters are compared within one menu at a time, since different menus may use the same one.
// Entries without a letter give an empty key sequence and are passed over.
TEST_F(EditorWindowTest, NoLetterStandsForTwoEntriesOfAMenu) {
  for (const QMenu* menu : Frame().findChildren<QMenu*>()) {
    QStringList letters;
    for (const QAction* action : menu->actions()) {
      const QString letter = QKeySequence::mnemonic(action->text()).toString();
      if (letter.isEmpty()) continue;
      EXPECT_FALSE(letters.contains(letter)) << action->text().toStdString();
      letters.push_back(letter);
    }
  }
}

TEST(FormsFolders, NewFilesGetNamesThatStayInTheFolder) {
  const TemporaryHome home;
  const std::string folder = home.MakeFolder("Forms");
  const std::string longest(32, 'x');
  for (const std::string& name : {std::string("Order"), std::string("Order1"), longest}) {
    home.Write("Forms\\" + name + ".frm", "");
  }
  // replaced is the path of the file that the form may take over, or empty if there is none.
  struct Case {
    std::string title;
    std::string replaced;
    std::string file;
  };
  // "Order" and "Order1" are taken whatever their case, so "order" becomes "order2"; if it
  // replaces Order.frm, that name counts as free. A name of 32 letters leaves no room for a
  // number, so it loses its last letter to the 1. Backslashes, the slash and the control character
  // each become "_", which leaves no way out of the folder.
  const Case cases[] = {
      {"New", "", "New.frm"},
      {"order", "", "order2.frm"},
      {"order", folder + "Order.frm", "order.frm"},
      {longest, "", std::string(31, 'x') + "1.frm"},
      {"..\\..\\up/\x01", "", ".._.._up__.frm"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.title);
    EXPECT_EQ(MakeUniqueFileName(folder, c.title, c.replaced), folder + c.file);
  }
}

TEST(FormsFolders, WithoutTheRecordedInstallationNothingIsListedOrSaved) {
  const TemporaryHome home;
  ScriptedBoxes boxes;
  // Records an installation folder that doesn't exist, which must count the same as none.
  WriteRegistryText(RegistryRoot::kUsers, ".DEFAULT\\Software\\Zenoby\\Larkspire", "InstallPath", "C:\\gone");
  boxes.Expect("Can't find the installation path", kAnswerOk);
  EXPECT_EQ(GetInstallFolder(), "");
  // An unknown user yields an empty path too, so callers have to check for that before they add a
  // file name.
  EXPECT_EQ(GetUserFormsFolder("Nobody|"), "");
}

}  // namespace
}  // namespace lark
