#pragma once

#include <exception>
#include <iostream>
#include <string_view>

namespace lark {

// For window procedures, timers and mail sessions, which no exception may leave: what still fails there ends
// this one call, and is told on standard error. The answer is false then.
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

// Sets a value, and puts back the one from before on every way out.
template <class Value>
class ScopedValue {
 public:
  ScopedValue(Value& place, Value value) : place_(place), before_(place) { place_ = value; }
  ~ScopedValue() { place_ = before_; }
  ScopedValue(const ScopedValue&) = delete;
  ScopedValue& operator=(const ScopedValue&) = delete;

 private:
  Value& place_;
  const Value before_;
};

}  // namespace lark
