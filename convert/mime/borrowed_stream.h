#pragma once

#include "convert/core/byte_stream.h"

namespace lark {

// Lets a filter read a stream that somebody else keeps and may want to read again.
class BorrowedStream : public ByteStream {
 public:
  explicit BorrowedStream(ByteStream& lender) : lender_(lender) {}

  int PercentDone() override { return lender_.PercentDone(); }
  void Reset() override {
    DropWindow();
    lender_.Reset();
  }

 protected:
  bool Refill() override {
    SetWindow(lender_.TakeBlock());
    return cur_ != end_;
  }

 private:
  ByteStream& lender_;
};

}  // namespace lark
