#pragma once

#include <chrono>
#include <functional>
#include <string_view>

namespace lark {

// Starts to play a sound file and returns at once. `whenFailed` is called when there is no such file, or, as
// a message of this thread, when no player can play it. What still plays after `limit` is ended: some players
// wait for ever where there is no sound.
void PlaySound(std::string_view path, std::function<void()> whenFailed,
               std::chrono::seconds limit = std::chrono::minutes(1));

}  // namespace lark
