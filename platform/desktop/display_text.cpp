#include "platform/desktop/display_text.h"

#include <QFontDatabase>
#include <QGuiApplication>

namespace lark {

bool IsFontInstalled(std::string_view face) { return qGuiApp && QFontDatabase::hasFamily(DisplayText(face)); }

}  // namespace lark
