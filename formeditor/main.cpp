#include <QApplication>
#include <cstdlib>
#include <exception>
#include <iostream>
#include <string>
#include <vector>

#include "formeditor/editor_icons.h"
#include "formeditor/lk_forms_app.h"
#include "platform/desktop/desktop.h"

namespace lark {
namespace {

bool IsSet(const char* variable) {
  const char* value = std::getenv(variable);
  return value && *value;
}

int Run(const std::vector<std::string>& files, char* program) {
  // The last choice shows nothing. Without it, a screen that can't be reached would end the program with a
  // crash.
  static char option[] = "-platform";
  static char platforms[] = "wayland;xcb;minimal";
  static char platformsOfX[] = "xcb;minimal";
  char* arguments[] = {program, option, IsSet("WAYLAND_DISPLAY") ? platforms : platformsOfX, nullptr};
  int count = IsSet("QT_QPA_PLATFORM") ? 1 : 3;
  QApplication application(count, arguments);
  if (QApplication::platformName() == "minimal") {
    std::cerr << "larkdraft: there is no screen to draw on" << std::endl;
    return 1;
  }
  Desktop desktop;
  QApplication::setWindowIcon(MakeIcon(EditorIcon::kProgram));
  CLKFormsApp editor;
  return editor.InitInstance(files) ? desktop.Run() : 0;
}

}  // namespace
}  // namespace lark

int main(int count, char* arguments[]) {
  try {
    return lark::Run({arguments + 1, arguments + count}, arguments[0]);
  } catch (const std::exception& error) {
    std::cerr << "larkdraft: " << error.what() << std::endl;
    return 1;
  }
}
