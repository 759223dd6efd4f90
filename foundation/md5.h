#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace lark {

// The MD5 digest of RFC 1321: MD5Init, MD5Update for every piece of the input, MD5Final.
struct MD5Context {
  uint32_t state[4];
  uint32_t count[2];  // bits hashed so far, low word first
  uint8_t buffer[64];
};

void MD5Init(MD5Context& context);
void MD5Update(MD5Context& context, const void* bytes, size_t length);
// Clears the context, which may hold a part of a password.
void MD5Final(std::span<uint8_t, 16> digest, MD5Context& context);

// The digest of a whole text, and the same as 32 small hexadecimal digits.
std::array<uint8_t, 16> MD5Digest(std::string_view text);
std::string MD5HexDigest(std::string_view text);

}  // namespace lark
