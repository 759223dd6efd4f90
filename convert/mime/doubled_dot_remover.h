#pragma once

#include <cstdint>

#include "convert/core/byte_filter.h"

namespace lark {

// Takes out the dots that POP3 puts before lines that begin with one. Every other byte stays, which a
// CRLFConverter can't promise.
class DoubledDotRemover : public ByteFilter {
 public:
  explicit DoubledDotRemover(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

  void Reset() override {
    lastBytes_ = kLineEnd;
    ByteFilter::Reset();
  }

 protected:
  bool Convert(OutputBlock& out) override {
    const std::string_view in = Source().TakeBlock();
    for (uint8_t byte : in) {
      const bool isSecondDot = byte == '.' && (lastBytes_ & 0xFFFFFF) == (kLineEnd << 8 | '.');
      if (!isSecondDot) out.Put(byte);
      lastBytes_ = lastBytes_ << 8 | byte;
    }
    return !in.empty();
  }

 private:
  static constexpr uint32_t kLineEnd = '\r' << 8 | '\n';

  uint32_t lastBytes_ = kLineEnd;
};

}  // namespace lark
