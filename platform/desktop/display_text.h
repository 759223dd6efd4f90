#pragma once

#include <QString>
#include <string_view>

#include "platform/text_tables.h"

namespace lark {

// A text of the program as Qt shows it.
inline QString DisplayText(std::string_view text) { return QString::fromStdString(WindowsToUtf8(text)); }

// Whether the screen can show a face, in letters of either case. None can be shown without a screen.
bool IsFontInstalled(std::string_view face);

}  // namespace lark
