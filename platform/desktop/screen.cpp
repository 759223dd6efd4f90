#include "platform/desktop/screen.h"

#include <string>

namespace lark {
namespace {

bool IsSet(const char* variable) { return !qEnvironmentVariableIsEmpty(variable); }

}  // namespace

std::unique_ptr<QApplication> OpenScreen(const std::vector<char*>& arguments, Screen preferred) {
  const std::string wayland = IsSet("WAYLAND_DISPLAY") ? "wayland;" : "";
  const std::string x = IsSet("DISPLAY") ? "xcb;" : "";
  const bool isChosen = IsSet("QT_QPA_PLATFORM");
  if (!isChosen && wayland.empty() && x.empty()) return nullptr;

  // The last choice shows nothing. Without it, a screen that can't be reached would end the program with a
  // crash. Qt keeps the arguments and their count.
  static std::string platforms;
  platforms = (preferred == Screen::kX ? x + wayland : wayland + x) + "minimal";
  static char option[] = "-platform";
  static std::vector<char*> all;
  all = arguments;
  if (!isChosen) all.insert(all.end(), {option, platforms.data()});
  static int count;
  count = static_cast<int>(all.size());
  all.push_back(nullptr);
  auto application = std::make_unique<QApplication>(count, all.data());
  if (QApplication::platformName() == "minimal") return nullptr;
  return application;
}

}  // namespace lark
