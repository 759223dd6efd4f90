#include <exception>
#include <iostream>
#include <memory>
#include <string>
#include <vector>

#include "formeditor/editor_icons.h"
#include "formeditor/lk_forms_app.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/screen.h"

namespace lark {
namespace {

int Run(const std::vector<std::string>& files, char* program) {
  const std::unique_ptr<QApplication> application = OpenScreen(program, Screen::kWayland);
  if (!application) {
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
