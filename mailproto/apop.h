#pragma once

#include <optional>
#include <string_view>

#include "foundation/zn_string.h"

namespace lark {

// What APOP sends in the place of the password: the MD5 digest of the time stamp "<...>" in the server's
// greeting and the password, as 32 small hexadecimal digits. None when the greeting has no time stamp: the
// server knows no APOP then.
std::optional<ZNString> MakeApopDigest(std::string_view greeting, std::string_view password);

}  // namespace lark
