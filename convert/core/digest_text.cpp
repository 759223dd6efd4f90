/*
 * Gives the MD5 digest of a text as digits or raw bytes; the bytes may include zeros, so go by the
 * string's size.
 */
#include "convert/core/digest_text.h"

#include "foundation/md5.h"

namespace lark {

std::string MD5DigestToText(std::string_view text, DigestForm form) {
  if (form == DigestForm::kHex) return MD5HexDigest(text);
  const std::array<uint8_t, 16> digest = MD5Digest(text);
  return std::string(digest.begin(), digest.end());
}

}  // namespace lark
