/*
 * Opens the screen, turns the command line into file names and hands them to the editor, whose
 * answer decides whether the desktop's event loop runs at all. A missing screen and an exception
 * that escapes both end in a message and exit code 1.
 */
#include <QSessionManager>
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

int Run(const std::vector<char*>& arguments) {
  const std::unique_ptr<QApplication> application = OpenScreen(arguments, Screen::kWayland);
  if (!application) {
    std::cerr << "larkdraft: there is no screen to draw on" << std::endl;
    return 1;
  }
  // The desktop would start the editor again with its next session, but without its forms.
  QObject::connect(application.get(), &QApplication::saveStateRequest,
                   [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
  Desktop desktop;
  QApplication::setWindowIcon(MakeIcon(EditorIcon::kProgram));
  std::vector<std::string> files;
  // mid(1) skips the program's own name. Qt has already taken out the options it knows, so the
  // rest counts as files.
  for (const QString& file : QApplication::arguments().mid(1)) files.push_back(file.toStdString());
  // Declared last so that it goes first, while the application still exists.
  CLKFormsApp editor;
  return editor.InitInstance(files) ? desktop.Run() : 0;
}

}  // namespace
}  // namespace lark

int main(int count, char* arguments[]) {
  try {
    return lark::Run({arguments, arguments + count});
  } catch (const std::exception& error) {
    std::cerr << "larkdraft: " << error.what() << std::endl;
    return 1;
  }
}
