/*
 * Carries the output of a conversion step to the reader of the stream. ByteFilter lets Convert
 * fill its block and shows that block as the window; ConcatStream shows the blocks of its parts
 * without copying.
 */
#include "convert/core/byte_filter.h"

#include <algorithm>

#include "convert/core/errors.h"

namespace lark {

// At least doubles, so that many small writes copy little: a full block of 4096 becomes 8192.
// Pointers from an earlier Room are invalid afterwards.
void OutputBlock::Grow(size_t count) {
  constexpr size_t kSmallest = 4096;
  size_t size = Size();
  size_t capacity = std::max({kSmallest, 2 * static_cast<size_t>(limit_ - begin_.get()), size + count});
  auto larger = std::make_unique_for_overwrite<char[]>(capacity);
  if (size > 0) std::memcpy(larger.get(), begin_.get(), size);
  begin_ = std::move(larger);
  end_ = begin_.get() + size;
  limit_ = begin_.get() + capacity;
}

ByteFilter::ByteFilter(std::unique_ptr<ByteStream> source)
    : source_(source ? std::move(source) : std::make_unique<ByteStream>()) {}

void ByteFilter::Reset() {
  DropWindow();
  finished_ = false;
  source_->Reset();
}

// What Convert wrote before the source ran out is still shown; finished_ then keeps it from being
// called again.
bool ByteFilter::Refill() {
  block_.Clear();
  while (block_.IsEmpty() && !finished_) {
    try {
      finished_ = !Convert(block_);
    } catch (const vello_stream_no_data&) {
      finished_ = true;
    }
  }
  SetWindow(block_.Bytes());
  return !block_.IsEmpty();
}

void ConcatStream::Reset() {
  DropWindow();
  if (first_) first_->Reset();
  if (second_) second_->Reset();
}

bool ConcatStream::Refill() {
  for (auto* part : {&first_, &second_}) {
    if (*part && !(*part)->AtEnd()) {
      SetWindow((*part)->TakeBlock());
      return true;
    }
    // The window lies in the part's memory, so a part is deleted only here, when the window is
    // used up and nothing follows.
    part->reset();
  }
  DropWindow();
  return false;
}

}  // namespace lark
