#pragma once

#include <exception>
#include <iostream>
#include <string_view>

namespace lark {

// For window procedures and timers, where no exception may leave: what still fails there ends this one call,
// and is told on standard error.
template <class Action>
void GuardedCall(std::string_view what, Action action) {
  try {
    action();
  } catch (const std::exception& error) {
    std::cerr << "larkrelay: " << what << ": " << error.what() << std::endl;
  }
}

}  // namespace lark
