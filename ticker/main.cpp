#include <QApplication>
#include <algorithm>
#include <cstdlib>
#include <exception>
#include <iostream>
#include <string_view>

#include "platform/text_tables.h"
#include "ticker/lk_ticker_dlg.h"
#include "ticker/ticker_pictures.h"

namespace lark {
namespace {

bool IsSet(const char* variable) {
  const char* value = std::getenv(variable);
  return value && *value;
}

// Started as a server for others: there is nothing to serve, and no window is wanted.
bool IsServerStart(std::string_view argument) {
  if (!argument.starts_with('-') && !argument.starts_with('/')) return false;
  return StringEqualsNoCase(argument.substr(1), "Embedding") ||
         StringEqualsNoCase(argument.substr(1), "Automation");
}

int Run(char* program) {
  // An X display comes first, also beside Wayland: there a window can't place itself or stay above others.
  // The last choice shows nothing. Without it, a screen that can't be reached would end the program with a
  // crash.
  static char option[] = "-platform";
  static char platforms[] = "xcb;wayland;minimal";
  char* arguments[] = {program, option, platforms, nullptr};
  int count = IsSet("QT_QPA_PLATFORM") ? 1 : 3;
  QApplication application(count, arguments);
  if (QApplication::platformName() == "minimal") {
    std::cerr << "larkmarquee: there is no screen to show anything on" << std::endl;
    return 1;
  }
  Desktop desktop;
  QApplication::setWindowIcon(TickerIcon());
  return TickerMain(desktop);
}

}  // namespace
}  // namespace lark

int main(int count, char* arguments[]) {
  if (std::any_of(arguments + 1, arguments + count, lark::IsServerStart)) return 0;
  try {
    return lark::Run(arguments[0]);
  } catch (const std::exception& error) {
    std::cerr << "larkmarquee: " << error.what() << std::endl;
    return 1;
  }
}
