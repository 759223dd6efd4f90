/*
 * Hands on the blocks of the first stream until it ends, frees it, and goes on with the second.
 */
#include "convert/core/concat_stream.h"

namespace lark {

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
    part->reset();
  }
  DropWindow();
  return false;
}

}  // namespace lark
