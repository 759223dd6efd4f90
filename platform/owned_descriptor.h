#pragma once

#include <unistd.h>

#include <utility>

namespace lark {

// Owns what a call of the host has opened, and closes it at the end. Stands for its number in other calls;
// below 0 nothing is open.
class OwnedDescriptor {
 public:
  OwnedDescriptor() = default;
  explicit OwnedDescriptor(int number) : number_(number) {}
  ~OwnedDescriptor() {
    if (number_ >= 0) close(number_);
  }
  OwnedDescriptor(OwnedDescriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  OwnedDescriptor& operator=(OwnedDescriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }

  operator int() const { return number_; }

 private:
  int number_ = -1;
};

}  // namespace lark
