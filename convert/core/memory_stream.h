#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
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

// A stream in memory that is written first and then read, from the start again after Reset. Bytes may be
// added while it is being read.
class ByteBuffer : public ByteStream {
 public:
  ByteBuffer() = default;
  explicit ByteBuffer(std::string bytes) : data_(std::move(bytes)) {}

  void PutByte(uint8_t byte) { data_.push_back(static_cast<char>(byte)); }
  void Write(std::string_view bytes) { data_.append(bytes); }
  void AppendStr255(const Str255& text) { Write(text.View()); }
  // Reads the other stream to its end.
  void AppendStream(ByteStream& stream);

  // All bytes written so far.
  std::string_view Bytes() const { return data_; }

  // The size of all data, read or not.
  int64_t Available() const override { return static_cast<int64_t>(data_.size()); }
  void Reset() override;

 protected:
  bool Refill() override;

 private:
  std::string data_;
  size_t readOffset_ = 0;
  // Read bytes are copied here, so that writing never moves them.
  std::array<char, 1024> block_;
};

}  // namespace lark
