#pragma once

#include <string_view>

namespace lark {

// Whether the screen can show a face, in letters of either case. None can be shown without a screen.
bool IsFontInstalled(std::string_view face);

}  // namespace lark
