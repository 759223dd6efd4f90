#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "convert/core/byte_filter.h"

namespace lark {

// The run-length code under BinHex. Behind the marker stands how many times in all the byte before it counts;
// 0 there stands for the marker itself as a byte.
inline constexpr uint8_t kBinHexRunMarker = 0x90;

class ByteRunEncoder : public ByteFilter {
 public:
  explicit ByteRunEncoder(std::unique_ptr<ByteStream> source, uint8_t marker = kBinHexRunMarker)
      : ByteFilter(std::move(source)), marker_(marker) {}

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  const uint8_t marker_;
};

class ByteRunDecoder : public ByteFilter {
 public:
  explicit ByteRunDecoder(std::unique_ptr<ByteStream> source, uint8_t marker = kBinHexRunMarker)
      : ByteFilter(std::move(source)), marker_(marker) {}

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  const uint8_t marker_;
  uint8_t lastByte_ = 0;
  bool afterMarker_ = false;
};

}  // namespace lark
