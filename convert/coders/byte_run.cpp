/*
 * Packs repeated bytes into byte, marker and count, and unpacks them again. The encoder finds runs
 * within the block it has just read, while the decoder carries its last byte and a pending marker
 * from call to call, so a marker and its count may arrive in different blocks. Both return false
 * once their source yields nothing.
 */
#include "convert/coders/byte_run.h"

#include <algorithm>

namespace lark {
namespace {

constexpr size_t kLongestRun = 255;  // runs never reach from one such block into the next
constexpr size_t kShortestRun = 3;
constexpr size_t kBlockSize = 2048;

}  // namespace

bool ByteRunEncoder::Convert(OutputBlock& out) {
  char block[kLongestRun];
  const char* const end = block + Source().Read(block, sizeof block);
  for (const char* from = block; from < end;) {
    const auto byte = static_cast<uint8_t>(*from);
    const char* runEnd = std::find_if(from, end, [byte](uint8_t other) { return other != byte; });
    const auto length = static_cast<size_t>(runEnd - from);
    const bool isRun = length >= kShortestRun;
    for (size_t i = 0; i < (isRun ? 1 : length); ++i) {
      out.Put(byte);
      // The 0 is needed even ahead of a count: four bytes of 0x90 become 90 00 90 04.
      if (byte == marker_) out.Put(0);
    }
    if (isRun) {
      out.Put(marker_);
      out.Put(static_cast<uint8_t>(length));
    }
    from = runEnd;
  }
  return end != block;
}

void ByteRunDecoder::Reset() {
  lastByte_ = 0;
  afterMarker_ = false;
  ByteFilter::Reset();
}

bool ByteRunDecoder::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock(kBlockSize);
  for (uint8_t byte : in) {
    if (!afterMarker_) {
      afterMarker_ = byte == marker_;
      if (!afterMarker_) out.Put(lastByte_ = byte);
      continue;
    }
    afterMarker_ = false;
    if (byte == 0) {
      out.Put(lastByte_ = marker_);
    } else {
      // The first byte of the run went out before the marker came, so a count of 5 adds four.
      const size_t copies = byte - 1u;
      out.Advance(std::fill_n(out.Room(copies), copies, static_cast<char>(lastByte_)));
    }
  }
  return !in.empty();
}

}  // namespace lark
