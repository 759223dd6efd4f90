#include <QEvent>
#include <QSessionManager>
#include <chrono>
#include <exception>
#include <iostream>
#include <memory>
#include <thread>
#include <vector>

#include "foundation/program_messages.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/screen.h"
#include "platform/desktop/tray_icon.h"
#include "relay/lk_backgrnd.h"
#include "relay/relay_icons.h"
#include "relay/relay_texts.h"

namespace lark {
namespace {

WindowHandle MainWindow() { return FindWindow(LoadString(RelayText::kMainWindowClass), ""); }

// The user logs off from his desktop. A transfer may hold that up: the main window decides.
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

int Run(const std::vector<char*>& arguments) {
  const std::unique_ptr<QApplication> application = OpenScreen(arguments, Screen::kWayland);
  if (!application) return AppMain();
  if (application->isSessionRestored()) {
    // A restored relay gives way to one that the ticker, the client or the desktop has started.
    std::this_thread::sleep_for(std::chrono::seconds(5));
    if (MainWindow() != kNoWindow) return 0;
  }
  const Desktop desktop;
  AddRelayPictures();
  SetProgramIcon(kIconIdle);
  QObject::connect(application.get(), &QApplication::commitDataRequest, OnSessionEnd);
  EndWithSession endWithSession;
  application->installEventFilter(&endWithSession);
  return AppMain();
}

}  // namespace
}  // namespace lark

int main(int count, char* arguments[]) {
  try {
    return lark::Run({arguments, arguments + count});
  } catch (const std::exception& error) {
    std::cerr << "larkrelay: " << error.what() << std::endl;
    return 1;
  }
}
