#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <cstdlib>
#include <deque>
#include <string>

#include "platform/desktop/dialogs.h"

// Fontconfig keeps what it read until the program ends, out of the leak checker's sight.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }

namespace lark {

// For tests: the one QApplication of the test program, with a display in memory that nobody needs to see. The
// first call may choose a platform with other screens.
inline QApplication& OffscreenApplication(const std::string& platform = "offscreen") {
  static int count = 1;
  static char name[] = "test";
  static char* arguments[] = {name, nullptr};
  static QApplication* application = [&] {
    setenv("QT_QPA_PLATFORM", platform.c_str(), 1);
    unsetenv("QT_SCALE_FACTOR");  // tests count pixels
    unsetenv("QT_SCREEN_SCALE_FACTORS");
    unsetenv("QT_FONT_DPI");
    return new QApplication(count, arguments);
  }();
  return *application;
}

// While it lives, a test's script uses the modal dialogs. A dialog that nobody expected fails the test, and
// so does one that didn't come or that the script leaves open.
class ScriptedDialogs {
 public:
  // Fills in fields and presses buttons; must end the dialog.
  using Step = std::function<void(QDialog&)>;

  ScriptedDialogs() {
    before_ = SetDialogHandler([this](QDialog& dialog) { return Use(dialog); });
  }
  ~ScriptedDialogs() {
    SetDialogHandler(std::move(before_));
    EXPECT_TRUE(steps_.empty()) << steps_.size() << " expected dialogs didn't come";
  }
  ScriptedDialogs(const ScriptedDialogs&) = delete;
  ScriptedDialogs& operator=(const ScriptedDialogs&) = delete;

  void Expect(Step step) { steps_.push_back(std::move(step)); }

 private:
  int Use(QDialog& dialog) {
    if (steps_.empty()) {
      ADD_FAILURE() << "unexpected dialog: " << dialog.windowTitle().toStdString();
      return QDialog::Rejected;
    }
    const Step step = std::move(steps_.front());
    steps_.pop_front();
    dialog.setModal(true);
    dialog.show();
    step(dialog);
    if (dialog.isVisible()) {
      ADD_FAILURE() << "the script left this dialog open: " << dialog.windowTitle().toStdString();
      dialog.reject();
    }
    return dialog.result();
  }

  std::deque<Step> steps_;
  DialogHandler before_;
};

}  // namespace lark
