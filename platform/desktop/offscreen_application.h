#pragma once

#include <QApplication>
#include <cstdlib>

// Fontconfig keeps what it read until the program ends, out of the leak checker's sight.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }

namespace lark {

// For tests: the one QApplication of the test program, with a display in memory that nobody needs to see.
inline QApplication& OffscreenApplication() {
  static int count = 1;
  static char name[] = "test";
  static char* arguments[] = {name, nullptr};
  static QApplication* application = [] {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    return new QApplication(count, arguments);
  }();
  return *application;
}

}  // namespace lark
