/*
 * Answers from Qt's font database, and is false while no QGuiApplication exists.
 */
#include "platform/desktop/fonts.h"

#include <QFontDatabase>
#include <QGuiApplication>

#include "platform/desktop/display_text.h"

namespace lark {

bool IsFontInstalled(std::string_view face) { return qGuiApp && QFontDatabase::hasFamily(DisplayText(face)); }

}  // namespace lark
