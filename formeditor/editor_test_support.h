#pragma once

#include <gtest/gtest.h>

#include <QTest>
#include <string>

#include "formeditor/form_test_support.h"
#include "formeditor/lk_forms_app.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/desktop_test_support.h"
#include "platform/message_box_test_support.h"
#include "prefs/account_sections.h"
#include "prefs/pref_store.h"

namespace lark {

inline void AddMailUser(const char* folder, std::string_view first, std::string_view last) {
  AccountsPrefs accounts;
  accounts.mainAccount.person.firstName = first;
  accounts.mainAccount.person.lastName = last;
  SetLoggedUserName(folder);
  WritePrefSection(PrefStore::kRelay, "Accounts", ToTagged(accounts));
  SetLoggedUserName("");
}

// The whole editor with one new form, used by mouse and keys. Points are in form units.
class EditorTest : public testing::Test {
 protected:
  static constexpr int kPatience = 60000;  // milliseconds, where a moment is enough on an idle machine

  EditorTest() {
    EXPECT_TRUE(editor_.InitInstance({}));
    EXPECT_TRUE(QTest::qWaitForWindowActive(&Frame(), kPatience));
  }

  CMainFrame& Frame() { return editor_.GetMainFrame(); }
  CLKFormsView& View() { return *Frame().GetActiveView(); }
  CLKFormsDoc& Form() { return View().GetDocument(); }

  // By menu or tool bar: nothing happens while the command is disabled.
  void Choose(Command command) { Frame().GetAction(command)->trigger(); }
  bool IsEnabled(Command command) { return Frame().GetAction(command)->isEnabled(); }
  bool IsChecked(Command command) { return Frame().GetAction(command)->isChecked(); }

  void Drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers keys = {}) {
    QTest::mousePress(View().widget(), Qt::LeftButton, keys, OnPage(from));
    for (const QPoint& point : {(from + to) / 2, to}) {
      QMouseEvent move(QEvent::MouseMove, OnPage(point), View().widget()->mapToGlobal(OnPage(point)),
                       Qt::NoButton, Qt::LeftButton, keys);
      QApplication::sendEvent(View().widget(), &move);
    }
    QTest::mouseRelease(View().widget(), Qt::LeftButton, keys, OnPage(to));
  }
  void Click(const QPoint& point, Qt::KeyboardModifiers keys = {}) {
    QTest::mouseClick(View().widget(), Qt::LeftButton, keys, OnPage(point));
  }
  // To whatever has the focus.
  void Press(Qt::Key key, Qt::KeyboardModifiers keys = {}) { QTest::keyClick(Focus(), key, keys); }
  void Type(const char* text) { QTest::keyClicks(Focus(), text); }

  // Waits until the dialog has the focus before it is used.
  void ExpectDialog(const ScriptedDialogs::Step& use) {
    dialogs_.Expect([use](QDialog& dialog) {
      EXPECT_TRUE(QTest::qWaitFor([&] { return dialog.isActiveWindow(); }, kPatience));
      use(dialog);
    });
  }

  CBaseObject& Draw(Command tool, const QRect& bounds) {
    Choose(tool);
    Drag(bounds.topLeft(), bounds.topLeft() + QPoint(bounds.width(), bounds.height()));
    return *Form().GetObjects().back();
  }

  TemporaryHome home_;
  QApplication& application_ = OffscreenApplication();
  Desktop desktop_;
  ScriptedBoxes boxes_;
  ScriptedDialogs dialogs_;
  CLKFormsApp editor_;

 private:
  // On a real desktop the window manager gives the focus back after a dialog; here nobody else does.
  QWidget* Focus() {
    if (!QApplication::focusWidget()) Frame().activateWindow();
    EXPECT_TRUE(QTest::qWaitFor([] { return QApplication::focusWidget() != nullptr; }, kPatience));
    return QApplication::focusWidget();
  }

  // The page has a margin.
  static QPoint OnPage(const QPoint& point) { return point + QPoint(16, 16); }
};

}  // namespace lark
