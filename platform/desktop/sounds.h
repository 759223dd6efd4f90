#pragma once

#include <string_view>

namespace lark {

// Starts to play a sound file and returns at once. False when there is no such file, or no program to play
// it.
bool PlaySound(std::string_view path);

}  // namespace lark
