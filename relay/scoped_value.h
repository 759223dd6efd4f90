#pragma once

namespace lark {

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
