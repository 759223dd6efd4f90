#include "platform/desktop/screen.h"

#include <QSessionManager>
#include <string>

namespace lark {
namespace {

bool IsSet(const char* variable) { return !qEnvironmentVariableIsEmpty(variable); }

}  // namespace

std::unique_ptr<QApplication> OpenScreen(char* program, Screen preferred) {
  const std::string wayland = IsSet("WAYLAND_DISPLAY") ? "wayland;" : "";
  const std::string x = IsSet("DISPLAY") ? "xcb;" : "";
  const bool isChosen = IsSet("QT_QPA_PLATFORM");
  if (!isChosen && wayland.empty() && x.empty()) return nullptr;

  // The last choice shows nothing. Without it, a screen that can't be reached would end the program with a
  // crash. Qt keeps the arguments.
  static std::string platforms;
  platforms = (preferred == Screen::kX ? x + wayland : wayland + x) + "minimal";
  static char option[] = "-platform";
  static char* arguments[] = {program, option, platforms.data(), nullptr};
  static int count = isChosen ? 1 : 3;
  auto application = std::make_unique<QApplication>(count, arguments);
  if (QApplication::platformName() == "minimal") return nullptr;
  // A desktop that brings back the last session would start the program with options that it doesn't know.
  QObject::connect(application.get(), &QApplication::saveStateRequest,
                   [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
  return application;
}

}  // namespace lark
