#pragma once

#include <string_view>

namespace lark {

// Whether text may use this face: the usual Windows faces count as installed. Letter case doesn't count.
bool FontAvailable(std::string_view face);

}  // namespace lark
