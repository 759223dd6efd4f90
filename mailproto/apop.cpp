/*
 * Finds the time stamp in a greeting, hashes it with the password and writes the digest as
 * hexadecimal text.
 */
#include "mailproto/apop.h"

#include <array>
#include <cstdint>

#include "foundation/md5.h"

namespace lark {

std::optional<ZNString> MakeApopDigest(std::string_view greeting, std::string_view password) {
  const size_t start = greeting.find('<');
  if (start == greeting.npos) return std::nullopt;
  // Searching from `start` passes over a '>' that stands before the '<'.
  const size_t end = greeting.find('>', start);
  if (end == greeting.npos) return std::nullopt;

  MD5Context context;
  MD5Init(context);
  // Both angle brackets are hashed too, hence end + 1. The password must come second, or the
  // digest would differ from the server's.
  MD5Update(context, greeting.data() + start, end + 1 - start);
  MD5Update(context, password.data(), password.size());
  std::array<uint8_t, 16> digest;
  MD5Final(digest, context);

  constexpr std::string_view kDigits = "0123456789abcdef";
  ZNString text;
  for (uint8_t byte : digest) {
    text += kDigits[byte >> 4];
    text += kDigits[byte & 0xF];
  }
  return text;
}

}  // namespace lark
