#pragma once

#include <cstring>
#include <memory>
#include <string_view>

#include "convert/core/byte_stream.h"

namespace lark {

// What a filter step writes to: bytes at the end of a block that grows as needed and keeps its memory.
class OutputBlock {
 public:
  void Put(uint8_t byte) {
    if (end_ == limit_) Grow(1);
    *end_++ = static_cast<char>(byte);
  }
  void Append(std::string_view bytes) {
    if (bytes.empty()) return;
    std::memcpy(Room(bytes.size()), bytes.data(), bytes.size());
    end_ += bytes.size();
  }

  // Room for at least `count` more bytes, for loops that write through a pointer of their own; Advance then
  // tells where they stopped.
  char* Room(size_t count) {
    if (static_cast<size_t>(limit_ - end_) < count) Grow(count);
    return end_;
  }
  void Advance(const char* newEnd) { end_ += newEnd - end_; }

  std::string_view Bytes() const { return {begin_.get(), Size()}; }
  size_t Size() const { return static_cast<size_t>(end_ - begin_.get()); }
  bool IsEmpty() const { return end_ == begin_.get(); }
  void Clear() { end_ = begin_.get(); }

 private:
  void Grow(size_t count);

  std::unique_ptr<char[]> begin_;
  char* end_ = nullptr;
  char* limit_ = nullptr;
};

// A stream that converts the bytes of the stream below it, which it owns. A new filter implements one
// operation:
//
//   bool Convert(OutputBlock& out) override {
//     std::string_view in = Source().TakeBlock();
//     for (uint8_t byte : in) out.Put(table_[byte]);
//     return !in.empty();
//   }
//
// and Reset when it keeps state from one call to the next. It catches nothing: errors and cancels pass
// through.
class ByteFilter : public ByteStream {
 public:
  int PercentDone() override { return source_->PercentDone(); }
  void Reset() override;

 protected:
  // Without a source the filter reads as one over no data.
  explicit ByteFilter(std::unique_ptr<ByteStream> source);

  // Converts the next bytes of the source, about a block at a time, and appends the result to `out`. A call
  // may write nothing (it is called again) or much. The answer is false when nothing follows what was
  // written. A vello_stream_no_data of the source, as GetByte throws it, means the same.
  virtual bool Convert(OutputBlock& out) = 0;

  ByteStream& Source() { return *source_; }

 private:
  bool Refill() final;

  std::unique_ptr<ByteStream> source_;
  OutputBlock block_;
  bool finished_ = false;
};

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
