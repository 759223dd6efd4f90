/*
 * Builds the reading operations on the window that a stream shows. FillWindow gets the next window
 * through Refill, TakeBlock hands out pieces of it, and copying, skipping and reading numbers are
 * loops over TakeBlock.
 */
#include "convert/core/byte_stream.h"

#include <array>
#include <cstring>

#include "convert/core/errors.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

// Bytes taken before the data ended are not put back.
template <size_t count>
std::array<uint8_t, count> ReadExactly(ByteStream& stream) {
  std::array<uint8_t, count> bytes;
  if (stream.Read(bytes.data(), count) < count) ThrowStreamDamaged();
  return bytes;
}

}  // namespace

// A Refill may answer true with an empty window, so it is asked until there are bytes or the end
// comes. Only vello_stream_no_data is caught; other errors must not look like the end.
bool ByteStream::FillWindow() {
  try {
    while (Refill()) {
      if (cur_ != end_) return true;
    }
  } catch (const vello_stream_no_data&) {
  }
  return false;
}

void ByteStream::ThrowNoData() { throw vello_stream_no_data(); }

std::string_view ByteStream::TakeBlock(size_t limit) {
  if (limit == 0) return {};
  std::string_view block = PeekBlock().substr(0, limit);
  Consume(block.size());
  return block;
}

size_t ByteStream::Read(void* buffer, size_t count) {
  size_t done = 0;
  while (done < count) {
    std::string_view block = TakeBlock(count - done);
    // The limit is above 0 here, so an empty block can only mean the end of the data.
    if (block.empty()) break;
    std::memcpy(static_cast<char*>(buffer) + done, block.data(), block.size());
    done += block.size();
  }
  return done;
}

std::string ByteStream::ReadToEnd() {
  std::string bytes;
  while (!AtEnd()) bytes += TakeBlock();
  return bytes;
}

int16_t ByteStream::ReadInt16BE() {
  return static_cast<int16_t>(BigEndianReader(ReadExactly<2>(*this)).Word());
}
int32_t ByteStream::ReadInt32BE() { return static_cast<int32_t>(ReadUInt32BE()); }
uint32_t ByteStream::ReadUInt32BE() { return BigEndianReader(ReadExactly<4>(*this)).Long(); }

void ByteStream::Skip(int64_t count) {
  while (count > 0) {
    std::string_view block = TakeBlock(static_cast<size_t>(count));
    if (block.empty()) return;
    count -= static_cast<int64_t>(block.size());
  }
}

}  // namespace lark
