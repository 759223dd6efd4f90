#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace lark {

// How many zero bytes lie in memory before the first other one.
constexpr size_t CountBytesBefore(uint64_t bytes) {
  const int bits =
      std::endian::native == std::endian::little ? std::countr_zero(bytes) : std::countl_zero(bytes);
  return static_cast<size_t>(bits) / 8;
}

// The place of the first byte that passes a test, or the size of the text. Most text passes the converters in
// long runs, so 16 bytes are tested at once. The test gets single bytes and whole vectors of them, so its
// comparisons are joined by & and |:
//
//   FindByte(text, [](auto byte) { return (byte == '\r') | (byte == '\n'); });
template <typename Test>
size_t FindByte(std::string_view text, Test isWanted) {
  using Piece [[gnu::vector_size(16)]] = uint8_t;
  size_t place = 0;
  for (; text.size() - place >= sizeof(Piece); place += sizeof(Piece)) {
    Piece piece;
    std::memcpy(&piece, text.data() + place, sizeof piece);
    const auto [first, second] = std::bit_cast<std::array<uint64_t, 2>>(isWanted(piece));
    if (first != 0) return place + CountBytesBefore(first);
    if (second != 0) return place + sizeof first + CountBytesBefore(second);
  }
  while (place < text.size() && !isWanted(static_cast<uint8_t>(text[place]))) ++place;
  return place;
}

}  // namespace lark
