#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/str255.h"

namespace lark {

// Reads bytes that belong to the caller and must outlive the stream.
class ByteStreamOnMemory : public ByteStream {
 public:
  explicit ByteStreamOnMemory(std::string_view bytes) : bytes_(bytes), rest_(bytes) {}

  int64_t Available() const override { return std::ssize(bytes_) - Tell(); }
  void Reset() override {
    DropWindow();
    rest_ = bytes_;
  }

 protected:
  // Shown in blocks, so that the filters above get along with small ones of their own.
  bool Refill() override {
    constexpr size_t kBlock = 16384;
    SetWindow(rest_.substr(0, kBlock));
    rest_.remove_prefix(std::min(rest_.size(), kBlock));
    return cur_ != end_;
  }

 private:
  std::string_view bytes_;
  std::string_view rest_;
};

// Reads the text of a caller's string.
class ByteStreamOnPascal : public ByteStreamOnMemory {
 public:
  explicit ByteStreamOnPascal(const Str255& text) : ByteStreamOnMemory(text.View()) {}
  explicit ByteStreamOnPascal(Str255&&) = delete;
};

}  // namespace lark
