#pragma once

#include <string>
#include <string_view>

namespace lark {

enum class DigestForm { kHex, kBytes };

// The MD5 digest of a text: 32 lower-case hexadecimal digits, or the 16 bytes themselves.
std::string MD5DigestToText(std::string_view text, DigestForm form = DigestForm::kHex);

}  // namespace lark
