#pragma once

#include <memory>

#include "convert/core/byte_stream.h"

namespace lark {

// Two streams read one after the other; either may be missing. A part is deleted when it is used up, so Reset
// rewinds only the parts that are left.
class ConcatStream : public ByteStream {
 public:
  ConcatStream(std::unique_ptr<ByteStream> first, std::unique_ptr<ByteStream> second)
      : first_(std::move(first)), second_(std::move(second)) {}

  void Reset() override;

 protected:
  bool Refill() override;

 private:
  std::unique_ptr<ByteStream> first_;
  std::unique_ptr<ByteStream> second_;
};

}  // namespace lark
