/*
 * Computes MD5 digests of data that may arrive in pieces. MD5Init sets the start state, MD5Update
 * may follow any number of times, and MD5Final pads the data, writes the digest and clears the
 * context. The context carries the state, the count of bits so far and the bytes of an unfinished
 * block from call to call.
 */
#include "foundation/md5.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>

namespace lark {
namespace {

constexpr size_t kBlockSize = 64;
// The last 8 bytes of the final block hold the message length.
constexpr size_t kLengthOffset = 56;

// The sine of 1 to 64, as RFC 1321 defines it.
const std::array<uint32_t, 64>& SineTable() {
  // Built on first use and then kept.
  static const std::array<uint32_t, 64> table = [] {
    std::array<uint32_t, 64> sines{};
    for (size_t i = 0; i < sines.size(); i++) {
      sines[i] = static_cast<uint32_t>(4294967296.0 * std::fabs(std::sin(static_cast<double>(i + 1))));
    }
    return sines;
  }();
  return table;
}

uint32_t LoadLittleEndian(const uint8_t* bytes) {
  // The top byte is widened before the shift, as 0x80 or more shifted by 24 doesn't fit in a
  // signed int.
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<uint32_t>(bytes[3]) << 24;
}

void StoreLittleEndian(uint8_t* bytes, uint32_t value) {
  for (int i = 0; i < 4; i++) bytes[i] = static_cast<uint8_t>(value >> (8 * i));
}

// Mixes one block of 64 bytes into the state, in four rounds of 16 steps. Each round has its own
// mixing function, shifts and order of words.
void Transform(uint32_t (&state)[4], const uint8_t* block) {
  static constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  const auto& sines = SineTable();
  uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
  for (uint32_t i = 0; i < 64; i++) {
    uint32_t mix = 0;
    uint32_t word = 0;
    switch (i / 16) {
      case 0:
        mix = (b & c) | (~b & d);
        word = i;
        break;
      case 1:
        mix = (b & d) | (c & ~d);
        word = 5 * i + 1;
        break;
      case 2:
        mix = b ^ c ^ d;
        word = 3 * i + 5;
        break;
      default:
        mix = c ^ (b | ~d);
        word = 7 * i;
        break;
    }
    // The word index is reduced here: step 16 reads word 81 % 16 = 1.
    const uint32_t sum = a + mix + sines[i] + LoadLittleEndian(block + 4 * (word % 16));
    // The order matters: each variable is handed on before it is overwritten, and b is added to
    // its own old value last.
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kShifts[i / 16][i % 4]);
  }
  state[0] += a;
  state[1] += b;
  state[2] += c;
  state[3] += d;
}

// The low half of the count is enough, because the position in a block depends only on its lowest
// 9 bits.
size_t PendingBytes(const MD5Context& context) { return context.count[0] / 8 % kBlockSize; }

}  // namespace

void MD5Init(MD5Context& context) { context = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, {}, {}}; }

void MD5Update(MD5Context& context, const void* bytes, size_t length) {
  const auto* input = static_cast<const uint8_t*>(bytes);
  // Must be read before the count below moves on.
  size_t pending = PendingBytes(context);
  // Added in 64 bits so that the carry reaches the upper half.
  const uint64_t bits = (uint64_t{context.count[1]} << 32 | context.count[0]) + uint64_t{length} * 8;
  context.count[0] = static_cast<uint32_t>(bits);
  context.count[1] = static_cast<uint32_t>(bits >> 32);

  // With 10 bytes pending, 100 new ones fill the block with 54, and the other 46 wait in the
  // buffer. A length of 0 touches nothing.
  while (length > 0) {
    const size_t taken = std::min(length, kBlockSize - pending);
    std::memcpy(context.buffer + pending, input, taken);
    input += taken;
    length -= taken;
    pending += taken;
    if (pending < kBlockSize) return;
    Transform(context.state, context.buffer);
    pending = 0;
  }
}

void MD5Final(std::span<uint8_t, 16> digest, MD5Context& context) {
  static constexpr uint8_t kPadding[kBlockSize] = {0x80};
  uint8_t length[8];
  // The length is saved before the padding, which MD5Update counts as well.
  StoreLittleEndian(length, context.count[0]);
  StoreLittleEndian(length + 4, context.count[1]);
  const size_t pending = PendingBytes(context);
  // Pads up to byte 56 of a block, always by at least one byte: 3 pending bytes take 53 more. With
  // 60 pending the length no longer fits, so 60 more bytes reach byte 56 of the next block.
  MD5Update(context, kPadding, (pending < kLengthOffset ? 0 : kBlockSize) + kLengthOffset - pending);
  MD5Update(context, length, sizeof(length));
  for (size_t i = 0; i < 4; i++) StoreLittleEndian(&digest[4 * i], context.state[i]);
  // The cleared context needs MD5Init before it is used again.
  context = {};
}

std::array<uint8_t, 16> MD5Digest(std::string_view text) {
  MD5Context context;
  MD5Init(context);
  MD5Update(context, text.data(), text.size());
  std::array<uint8_t, 16> digest;
  MD5Final(digest, context);
  return digest;
}

std::string MD5HexDigest(std::string_view text) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string hex;
  for (uint8_t byte : MD5Digest(text)) {
    // The high half comes first, so 0x0F gives "0f".
    hex += kDigits[byte >> 4];
    hex += kDigits[byte & 0xF];
  }
  return hex;
}

}  // namespace lark
