#include "platform/desktop/display_text.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <map>
#include <string>

namespace lark {

// Qt asks the system each time, and every mail names a font. Its list of fonts stays what it was at the
// start. Mails may name any number of faces: those that are remembered are dropped when they get too many.
bool IsFontInstalled(std::string_view face) {
  constexpr size_t kMostRemembered = 1000;
  static std::map<std::string, bool, std::less<>>& remembered = *new std::map<std::string, bool, std::less<>>;
  if (!qGuiApp) return false;
  if (const auto known = remembered.find(face); known != remembered.end()) return known->second;
  if (remembered.size() == kMostRemembered) remembered.clear();
  return remembered[std::string(face)] = QFontDatabase::hasFamily(DisplayText(face));
}

}  // namespace lark
