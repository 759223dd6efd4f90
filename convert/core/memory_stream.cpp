/*
 * Appends to one growing string and reads it through a fixed block.
 */
#include "convert/core/memory_stream.h"

namespace lark {

void ByteBuffer::AppendStream(ByteStream& stream) {
  while (!stream.AtEnd()) Write(stream.TakeBlock());
}

void ByteBuffer::Reset() {
  DropWindow();
  readOffset_ = 0;
}

bool ByteBuffer::Refill() {
  // readOffset_ never passes the end of the data, so copy cannot throw.
  size_t size = data_.copy(block_.data(), block_.size(), readOffset_);
  readOffset_ += size;
  SetWindow(block_.data(), size);
  return size > 0;
}

}  // namespace lark
