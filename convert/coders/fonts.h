#pragma once

#include <functional>
#include <string_view>

namespace lark {

// Answers whether a font face is installed. Letter case doesn't count.
using FontLookup = std::function<bool(std::string_view face)>;

// Has FontAvailable ask the desktop from now on. An empty function restores the built-in answer.
void SetFontLookup(FontLookup lookup);

// Whether text may use this face. Without a desktop to ask, the usual Windows faces count as installed.
bool FontAvailable(std::string_view face);

}  // namespace lark
