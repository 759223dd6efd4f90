#pragma once

#include <string>
#include <string_view>

#include "convert/core/four_char_code.h"

namespace lark {

// A copy of a block of bytes that is compiled into the program. In its name hyphens and full stops don't
// count, and a blank stands for an underscore. Empty when there is no such block.
std::string LoadResourceToMemHandle(FourCharCode type, std::string_view name);

}  // namespace lark
