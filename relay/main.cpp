#include <QApplication>
#include <QEvent>
#include <QSessionManager>
#include <cstdlib>
#include <exception>
#include <iostream>

#include "foundation/program_messages.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/tray_icon.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_icons.h"
#include "relay/relay_texts.h"

namespace lark {
namespace {

bool IsSet(const char* variable) {
  const char* value = std::getenv(variable);
  return value && *value;
}

WindowHandle MainWindow() { return FindWindow(LoadString(RelayText::kMainWindowClass), ""); }

// A session that ends waits for a transfer: the main window decides.
void OnSessionEnd(QSessionManager& session) {
  const WindowHandle relay = MainWindow();
  if (relay != kNoWindow && SendMessage(relay, kWmQueryEndSession, 0, 0) == 0) session.cancel();
}

// Ends the program in order when the session is over. Qt would only leave its own loop, which doesn't run.
class EndWithSession : public QObject {
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Quit) return false;
    PostMessage(MainWindow(), kWmEndSession, 1, 0);
    return true;
  }
};

int RunOnScreen(char* program) {
  // The last choice shows nothing. Without it, a screen that can't be reached would end the program.
  static char option[] = "-platform";
  static char platforms[] = "wayland;xcb;minimal";
  static char platformsOfX[] = "xcb;minimal";
  char* arguments[] = {program, option, IsSet("WAYLAND_DISPLAY") ? platforms : platformsOfX, nullptr};
  int count = IsSet("QT_QPA_PLATFORM") ? 1 : 3;
  QApplication application(count, arguments);
  if (QApplication::platformName() == "minimal") return AppMain();
  const Desktop desktop;
  AddRelayPictures();
  SetProgramIcon(kIconIdle);
  QObject::connect(&application, &QApplication::commitDataRequest, OnSessionEnd);
  EndWithSession endWithSession;
  application.installEventFilter(&endWithSession);
  return AppMain();
}

int Run(char* program) {
  const bool hasScreen = IsSet("QT_QPA_PLATFORM") || IsSet("WAYLAND_DISPLAY") || IsSet("DISPLAY");
  return hasScreen ? RunOnScreen(program) : AppMain();
}

}  // namespace
}  // namespace lark

int main(int, char* arguments[]) {
  try {
    return lark::Run(arguments[0]);
  } catch (const std::exception& error) {
    std::cerr << "larkrelay: " << error.what() << std::endl;
    return 1;
  }
}
