#pragma once

#include <array>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/str255.h"

namespace lark {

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
