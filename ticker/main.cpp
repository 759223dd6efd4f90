#include <algorithm>
#include <chrono>
#include <exception>
#include <iostream>
#include <memory>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/desktop/screen.h"
#include "platform/text_tables.h"
#include "ticker/lk_ticker_dlg.h"
#include "ticker/ticker_pictures.h"

namespace lark {
namespace {

// Started as a server for others: there is nothing to serve, and no window is wanted.
bool IsServerStart(std::string_view argument) {
  if (!argument.starts_with('-') && !argument.starts_with('/')) return false;
  return StringEqualsNoCase(argument.substr(1), "Embedding") ||
         StringEqualsNoCase(argument.substr(1), "Automation");
}

int Run(const std::vector<char*>& arguments) {
  // An X display comes first, also beside Wayland: there a window can't place itself or stay above others.
  const std::unique_ptr<QApplication> application = OpenScreen(arguments, Screen::kX);
  if (!application) {
    std::cerr << "larkmarquee: there is no screen to show anything on" << std::endl;
    return 1;
  }
  // The desktop may be starting the relay just now. Without the wait, the ticker would start another.
  if (application->isSessionRestored()) std::this_thread::sleep_for(std::chrono::seconds(2));
  Desktop desktop;
  QApplication::setWindowIcon(TickerIcon());
  return TickerMain(desktop);
}

}  // namespace
}  // namespace lark

int main(int count, char* arguments[]) {
  if (std::any_of(arguments + 1, arguments + count, lark::IsServerStart)) return 0;
  try {
    return lark::Run({arguments, arguments + count});
  } catch (const std::exception& error) {
    std::cerr << "larkmarquee: " << error.what() << std::endl;
    return 1;
  }
}
