/*
 * Tests how Qt's event loop and the thread's message queue serve each other, and what builds on
 * them: message boxes, dialogs, menus, the tray icon, window presence, icons, fonts and sounds.
 * The fixture owns a message window that passes its messages to onMessage_, which a test can set.
 * Calls that block, such as MessageBox, are driven from within: a timer tick or a posted message
 * arrives while the box is open, and the handler presses a button or closes the box so that the
 * call returns.
 */
#include "platform/desktop/desktop.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QCheckBox>
#include <QDialog>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMessageBox>
#include <ctime>
#include <fstream>
#include <thread>

#include "platform/desktop/desktop_test_support.h"
#include "platform/desktop/dialogs.h"
#include "platform/desktop/display_text.h"
#include "platform/desktop/popup_menu.h"
#include "platform/desktop/sounds.h"
#include "platform/desktop/tray_icon.h"
#include "platform/desktop/window_presence.h"
#include "platform/message_box_test_support.h"
#include "platform/message_queue.h"
#include "platform/paths.h"
#include "platform/resources.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

// Limits the waits that could otherwise hang. A wait that goes well ends as soon as its condition
// holds, so the length costs nothing.
constexpr milliseconds kPatience{60000};

// Members are built in the order of their declaration: the QApplication has to exist before
// Desktop, whose constructor installs an event filter on it. The window is made after them, in the
// constructor's body, and destroyed while they still live.
class DesktopTest : public testing::Test {
 protected:
  DesktopTest() {
    window_ = CreateMessageWindow(
        "Test", "the test", [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
          // Looked up anew for each message, so a test may set the handler after the window
          // exists; an empty one is skipped.
          if (onMessage_) onMessage_(message, wParam, lParam);
          return DefWindowProc(window, message, wParam, lParam);
        });
  }
  ~DesktopTest() override { DestroyWindow(window_); }

  // Null when no modal widget is open or the active one isn't a message box.
  static QMessageBox* OpenBox() { return qobject_cast<QMessageBox*>(QApplication::activeModalWidget()); }

  // Serves messages until it is so.
  static void PumpUntil(const std::function<bool()>& isSo) {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    while (!isSo()) {
      // A timeout leaves only this function; the test that called it goes on with its next line.
      ASSERT_LT(std::chrono::steady_clock::now(), end);
      while (std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
      // The limit of 50 ms has the condition checked again even when the change came from Qt and
      // no message was posted for it.
      if (!isSo()) WaitMessage(milliseconds(50));
    }
  }

  TemporaryHome home_;
  QApplication& application_ = OffscreenApplication();
  Desktop desktop_;
  WindowHandle window_ = kNoWindow;
  std::function<void(uint32_t, uint32_t, uint32_t)> onMessage_;
};

TEST_F(DesktopTest, AnOpenBoxServesTimersAndMessagesAndAnswersByItsButton) {
  int ticks = 0;
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    // Compares with exactly 3, because the timer goes on: a later tick may come when the box is
    // gone and OpenBox() answers null.
    if (message == kWmTimer && ++ticks == 3) OpenBox()->button(QMessageBox::Yes)->click();
  };
  SetTimer(window_, 1, 10);
  EXPECT_EQ(MessageBox(kNoWindow, "<b>Go on?</b>", "Question", kBoxYesNo | kBoxIconQuestion), kAnswerYes);
  EXPECT_GE(ticks, 3);
}

TEST_F(DesktopTest, AnOpenBoxUsesNoProcessorTimeWhileNothingHappens) {
  std::clock_t before = 0;
  std::clock_t used = 0;
  int ticks = 0;
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message != kWmTimer) return;
    if (++ticks == 1) before = std::clock();
    if (ticks < 3) return;
    used = std::clock() - before;
    OpenBox()->button(QMessageBox::Ok)->click();
  };
  SetTimer(window_, 1, 500);
  MessageBox(kNoWindow, "Done.", "Test", kBoxOk);
  // About one second passes between the first and the third tick. std::clock counts processor
  // time, so a loop that spins would use nearly all of that second, against the fifth allowed
  // here.
  EXPECT_LT(used, CLOCKS_PER_SEC / 5);
}

TEST_F(DesktopTest, ABoxWithAShortTextShowsItsWholeCaption) {
  const std::string caption = "Larkspire Relaymate Error";
  int width = 0;
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message != kWmTimer) return;
    width = OpenBox()->width();
    OpenBox()->button(QMessageBox::Ok)->click();
  };
  SetTimer(window_, 1, 10);
  MessageBox(kNoWindow, "No.", caption, kBoxOk);
  // The title bar is estimated: bold letters at 1.2 times the size of the application's font, and
  // 60 pixels for its buttons.
  QFont titleFont = QApplication::font();
  titleFont.setBold(true);
  titleFont.setPointSizeF(titleFont.pointSizeF() * 1.2);
  constexpr int kButtons = 60;
  EXPECT_GE(width, QFontMetrics(titleFont).horizontalAdvance(QString::fromStdString(caption)) + kButtons);
}

TEST_F(DesktopTest, EnterPressesTheFirstButtonWhereverADesktopPutsIt) {
  application_.setStyleSheet("QDialogButtonBox { button-layout: 3 }");  // GNOME's
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message != kWmTimer) return;
    // The key goes to the box itself and not to a button, so the box's default button decides the
    // answer.
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(OpenBox(), &enter);
  };
  SetTimer(window_, 1, 10);
  EXPECT_EQ(MessageBox(kNoWindow, "Save?", "Test", kBoxYesNoCancel), kAnswerYes);
  EXPECT_EQ(MessageBox(kNoWindow, "Replace?", "Test", kBoxYesNo | kBoxSecondIsDefault), kAnswerNo);
  // The application is shared by the tests of this program, so the style must not stay behind.
  application_.setStyleSheet({});
}

TEST_F(DesktopTest, ABoxIsClosedFromOutsideByItsCaption) {
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message != kWmUser) return;
    EXPECT_EQ(OpenBox()->text(), "The server is gone");
    PostMessage(FindWindow("", "Larkspire Error"), kWmClose, 0, 0);
  };
  PostMessage(window_, kWmUser, 0, 0);
  // Closing presses no button, and a box with only Yes and No then answers No.
  EXPECT_EQ(MessageBox(kNoWindow, "The server is gone", "Larkspire Error", kBoxYesNo), kAnswerNo);
}

// Both messages wait before the outer box opens. Its loop serves the first, whose handler opens
// the inner box; the loop of that one serves the second, which posts the quit. OnQuit rejects both
// boxes, and the outer one answers Cancel.
TEST_F(DesktopTest, AQuitEndsOpenBoxesAndStaysForTheMainLoop) {
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message == kWmUser) MessageBox(kNoWindow, "inner", "Test", kBoxOk);
    if (message == kWmUser + 1) PostQuitMessage(5);
  };
  PostMessage(window_, kWmUser, 0, 0);
  PostMessage(window_, kWmUser + 1, 0, 0);
  EXPECT_EQ(MessageBox(kNoWindow, "outer", "Test", kBoxYesNoCancel), kAnswerCancel);
  // OnQuit leaves the quit in the queue, so GetMessage still finds it and answers false.
  Message message;
  EXPECT_FALSE(GetMessage(message));
  EXPECT_EQ(message.wParam, 5u);

  // Run, unlike the boxes, removes the quit when it ends, so the queue is empty afterwards.
  PostMessage(window_, kWmUser + 1, 0, 0);
  EXPECT_EQ(desktop_.Run(), 5);
  EXPECT_EQ(PeekMessage(Peek::kKeep), std::nullopt);
}

TEST_F(DesktopTest, AQuitAlsoEndsWhatOpensAfterIt) {
  bool wasLeftOpen = false;
  QTimer guard;
  // Without this a loop that misses the quit would hang the test. The guard rejects an open box,
  // or ends Run with -1 when there is none, and the flag makes the test fail.
  QObject::connect(&guard, &QTimer::timeout, [&] {
    wasLeftOpen = true;
    OpenBox() ? OpenBox()->reject() : QCoreApplication::exit(-1);
  });
  guard.start(kPatience);
  // This single quit has to close both boxes and then end Run, which is the first to take it.
  PostQuitMessage(5);
  for (const char* text : {"first", "second"}) {
    // Puts an ordinary message beside the quit, so each box opens with both in the queue.
    PostMessage(window_, kWmUser, 0, 0);
    EXPECT_EQ(MessageBox(kNoWindow, text, "Test", kBoxYesNo), kAnswerNo);
  }
  EXPECT_EQ(desktop_.Run(), 5);
  EXPECT_FALSE(wasLeftOpen);
}

TEST_F(DesktopTest, AWaitForMessagesLetsQtWork) {
  bool hasFired = false;
  // The queue is empty when GetMessage starts to wait, so its message can only come from this Qt
  // timer.
  QTimer::singleShot(20, [&] {
    hasFired = true;
    PostMessage(window_, kWmUser, 0, 0);
  });
  Message message;
  ASSERT_TRUE(GetMessage(message));
  EXPECT_EQ(message.message, kWmUser);
  EXPECT_TRUE(hasFired);

  // Nor does a queue that is never empty keep Qt out.
  hasFired = false;
  QTimer::singleShot(1, [&] { hasFired = true; });
  while (!hasFired) {
    PostMessage(window_, kWmUser, 0, 0);
    ASSERT_TRUE(GetMessage(message));
  }

  // The queue is empty again, so the wait must last its full limit; Qt's own work in between may
  // not cut it short.
  const auto start = std::chrono::steady_clock::now();
  while (WaitMessage(milliseconds(100))) continue;
  EXPECT_GE(std::chrono::steady_clock::now() - start, milliseconds(100));
}

TEST_F(DesktopTest, TheMenuPostsTheChosenCommand) {
  PopupMenu menu(window_);
  menu.Append(110, "Open Larkspire\tCtrl+O");
  menu.Append(108, "Open LK Pro Scrollbell");
  menu.AppendSeparator();
  menu.Append(105, "&Work Online");
  // A separator is listed as command 0.
  EXPECT_EQ(menu.Commands(), (std::vector<uint32_t>{110, 108, 0, 105}));
  menu.Modify(105, "Immediately Cancel", false);
  EXPECT_EQ(menu.Text(105), "Immediately Cancel");
  EXPECT_FALSE(menu.IsEnabled(105));

  std::vector<uint32_t> commands;
  onMessage_ = [&](uint32_t message, uint32_t wParam, uint32_t) {
    // The item was disabled above and is enabled only here. Nothing pumps the queue between
    // popup() and the Return key, so this message has to arrive without waiting in it.
    if (message == kWmInitMenuPopup) menu.Enable(105, true);
    if (message == kWmCommand) commands.push_back(wParam);
  };
  menu.Widget().popup({});
  menu.Widget().setActiveAction(menu.Widget().actions().back());
  QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
  QApplication::sendEvent(&menu.Widget(), &enter);
  PumpUntil([&] { return !commands.empty(); });
  EXPECT_EQ(commands, std::vector<uint32_t>{105});
}

TEST_F(DesktopTest, TheTrayIconTellsOfDoubleClicks) {
  std::vector<uint32_t> clicks;
  onMessage_ = [&](uint32_t message, uint32_t wParam, uint32_t lParam) {
    if (message == kWmUser + 3 && wParam == 100) clicks.push_back(lParam);
  };
  TrayIcon icon(window_, 100, kWmUser + 3, 3000, "Larkspire Relaymate");
  auto* shown = application_.findChild<QSystemTrayIcon*>();
  ASSERT_TRUE(shown);
  EXPECT_EQ(shown->toolTip(), "Larkspire Relaymate");
  // This desktop draws the picture itself, and may tell of a double click in any of these ways.
  QApplication::setDoubleClickInterval(100);
  for (const int tellings : {1, 2}) {
    // One signal alone counts as a double click, and so do two in quick succession: three signals
    // make two messages.
    for (int i = 0; i < tellings; ++i) emit shown->activated(QSystemTrayIcon::Trigger);
    // Longer than the double click interval of 100 ms, so that the second round isn't taken for a
    // part of the first.
    std::this_thread::sleep_for(milliseconds(150));
  }
  emit shown->activated(QSystemTrayIcon::Context);
  PumpUntil([&] { return clicks.size() == 2; });
  EXPECT_EQ(clicks, (std::vector<uint32_t>{kWmLeftButtonDoubleClick, kWmLeftButtonDoubleClick}));
}

TEST_F(DesktopTest, AWindowOnTheScreenCanBeFoundRestoredAndClosed) {
  QWidget widget;
  widget.setWindowTitle("Form 1");
  WindowPresence presence(widget, "LarkspireFormEditorClass");
  const WindowHandle found = FindWindow("LarkspireFormEditorClass", "");
  ASSERT_EQ(found, presence.Handle());
  // The window can be found from the moment its presence is made, before the widget is first
  // shown.
  EXPECT_FALSE(IsWindowVisible(found));
  widget.showMinimized();
  EXPECT_TRUE(IsIconic(found));
  widget.setWindowTitle("Form 2");
  EXPECT_EQ(GetWindowText(found), "Form 2");
  ShowWindow(found, Show::kRestore);
  // The change need not have happened yet when ShowWindow returns, so the test serves messages
  // until it has.
  PumpUntil([&] { return !widget.isMinimized(); });
  EXPECT_TRUE(widget.isVisible());
  EXPECT_FALSE(IsIconic(found));
  widget.showMaximized();
  widget.showMinimized();
  ShowWindow(found, Show::kRestore);
  PumpUntil([&] { return !widget.isMinimized(); });
  EXPECT_TRUE(widget.isMaximized()) << "as it was before";
  PostMessage(found, kWmClose, 0, 0);
  PumpUntil([&] { return !widget.isVisible(); });
  EXPECT_FALSE(IsWindowVisible(found));
}

TEST_F(DesktopTest, AScriptAnswersBoxesEvenWhenItWasThereFirst) {
  ScriptedBoxes boxes;
  // The fixture's Desktop was made before the script, this one after it. Its constructor finds a
  // handler in place and puts it back, so the script goes on answering.
  Desktop another;
  boxes.Expect("Go on?", kAnswerYes);
  EXPECT_EQ(MessageBox(kNoWindow, "Go on?", "Question", kBoxYesNo), kAnswerYes);
}

TEST_F(DesktopTest, AScriptUsesDialogs) {
  ScriptedDialogs script;
  script.Expect([](QDialog& dialog) {
    dialog.findChild<QCheckBox*>()->setChecked(true);
    dialog.accept();
  });
  QDialog dialog;
  // A child on the stack must be declared after its dialog: it is destroyed first and leaves its
  // parent, which would otherwise delete it.
  QCheckBox box("Sound", &dialog);
  EXPECT_EQ(RunDialog(dialog), QDialog::Accepted);
  EXPECT_TRUE(box.isChecked());
}

// On Wayland anything can cover a dialog without an owner, and a sheet has no title bar.
TEST_F(DesktopTest, DialogsAndBoxesBelongToTheWindowThatTheyStop) {
  QMainWindow window;
  // OwnerOfDialog takes the active window or else a visible main window, so a hidden one would not
  // become the owner.
  window.show();
  ScriptedDialogs script;
  script.Expect([&](QDialog& dialog) {
    EXPECT_EQ(dialog.parentWidget(), &window);
    dialog.accept();
  });
  // RunDialog makes this dialog a child of `window`, so it too has to be declared after its
  // parent.
  QDialog dialog;
  RunDialog(dialog);
  onMessage_ = [&](uint32_t message, uint32_t, uint32_t) {
    if (message != kWmTimer) return;
    EXPECT_EQ(OpenBox()->parentWidget(), &window);
    EXPECT_EQ(OpenBox()->windowType(), Qt::Dialog);
    OpenBox()->button(QMessageBox::Ok)->click();
  };
  SetTimer(window_, 1, 10);
  MessageBox(kNoWindow, "Done.", "Test", kBoxOk);
}

TEST_F(DesktopTest, PicturesComeFromTheProgramsResources) {
  // A picture of two by two red pixels in XPM text. It is static, like the span and the block
  // below, because resources point at the bytes and don't copy them; the span leaves out the
  // closing zero.
  static constexpr char kPicture[] = "/* XPM */ static char*a[]={\"2 2 1 1\",\"x c #ff0000\",\"xx\",\"xx\"};";
  static const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(kPicture),
                                              sizeof kPicture - 1);
  static const ByteBlocks blocks{{"ICON", "3999", bytes}};
  EXPECT_EQ(LoadIcon(3999).pixmap(2, 2).toImage().pixelColor(1, 1), QColor(255, 0, 0));
  EXPECT_TRUE(LoadIcon(3998).isNull());
}

TEST_F(DesktopTest, InstalledFontsAreKnownInEitherCase) {
  const QStringList families = QFontDatabase::families();
  ASSERT_FALSE(families.isEmpty());
  EXPECT_TRUE(IsFontInstalled(families[0].toUpper().toStdString())) << families[0].toStdString();
  EXPECT_FALSE(IsFontInstalled("No Such Face"));
}

TEST_F(DesktopTest, ASoundGoesToThePlayerThatCanPlayIt) {
  const std::string folder = HostPath(home_.MakeFolder("bin"));
  const std::string pathBefore = std::getenv("PATH");
  // The folder comes first, so the scripts written below are found before players installed on the
  // machine.
  setenv("PATH", (folder + ":" + pathBefore).c_str(), 1);
  const std::string sound = home_.Write("new mail.wav", "x");
  // Writes a shell script in place of a player. It adds its name and first argument to the file
  // "played", then runs the given lines, whose exit code tells whether the sound was played.
  const auto install = [&folder](const char* player, const std::string& does) {
    std::ofstream(folder + player) << "#!/bin/sh\necho " << player << " \"$1\" >> " << folder << "played\n"
                                   << does;
    ASSERT_EQ(chmod((folder + player).c_str(), 0700), 0);
  };
  const auto played = [&folder] {
    std::ifstream file(folder + "played");
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  int failures = 0;
  const auto count = [&failures] { ++failures; };
  // Each player fails, so the next is tried, and the failure is counted once, after the last.
  install("paplay", "exit 1\n");
  install("pw-play", "exit 1\n");
  install("aplay", "exit 1\n");
  PlaySound(sound, count);
  PumpUntil([&] { return failures == 1; });
  const std::string file = " " + HostPath(sound) + "\n";
  EXPECT_EQ(played(), "paplay" + file + "pw-play" + file + "aplay" + file);
  // An empty name and a missing file are reported before PlaySound returns: nothing serves
  // messages here, yet the count goes from 1 to 3.
  PlaySound("", count);
  PlaySound(home_.Path("gone.wav"), count);
  EXPECT_EQ(failures, 3);

  // paplay still fails, so the turn comes to this player, which hangs for longer than the limit of
  // one second given below.
  install("pw-play", "sleep 60\necho never >> " + folder + "played\n");
  // A window of this class exists while a sound is being played, so the end shows by its absence.
  const auto isOver = [] { return FindWindow("LkSound", "") == kNoWindow; };
  const auto start = std::chrono::steady_clock::now();
  PlaySound(sound, count, std::chrono::seconds(1));
  PumpUntil(isOver);
  // 30 seconds lie well between the limit of 1 and the script's sleep of 60, which leaves room for
  // a slow machine. Stopping the player doesn't count as a failure.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30)) << "a player that hangs";
  EXPECT_EQ(failures, 3);
  setenv("PATH", pathBefore.c_str(), 1);
}

}  // namespace
}  // namespace lark
