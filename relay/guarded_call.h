#pragma once

#include <exception>
#include <iostream>
#include <string_view>

namespace lark {

// For window procedures and timers, where no exception may leave: what still fails there ends this one call,
// and is told on standard error. The answer is false then.
template <class Action>
bool GuardedCall(std::string_view what, Action action) {
  try {
    action();
    return true;
  } catch (const std::exception& error) {
    std::cerr << "larkrelay: " << what << ": " << error.what() << std::endl;
    return false;
  }
}

}  // namespace lark
