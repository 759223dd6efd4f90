#include "convert/core/digest_text.h"

#include <array>

#include "foundation/md5.h"

namespace lark {

std::string MD5DigestToText(std::string_view text, DigestForm form) {
  MD5Context context;
  std::array<uint8_t, 16> digest;
  MD5Init(context);
  MD5Update(context, text.data(), text.size());
  MD5Final(digest, context);
  if (form == DigestForm::kBytes) return std::string(digest.begin(), digest.end());

  constexpr char kDigits[] = "0123456789abcdef";
  std::string hex;
  for (uint8_t byte : digest) {
    hex.push_back(kDigits[byte >> 4]);
    hex.push_back(kDigits[byte & 15]);
  }
  return hex;
}

}  // namespace lark
