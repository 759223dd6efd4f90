#pragma once

#include <cstdint>
#include <string>

#include "convert/core/four_char_code.h"

namespace lark {

// Numbers as the file formats of the Macintosh hold them, most significant byte first.

inline void AppendLong(std::string& to, uint32_t number) { to += FourCharText(number); }

inline void AppendWord(std::string& to, uint16_t number) {
  to.push_back(static_cast<char>(number >> 8));
  to.push_back(static_cast<char>(number));
}

}  // namespace lark
