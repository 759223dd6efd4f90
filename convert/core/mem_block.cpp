/*
 * Finds a compiled-in block by its normalised name and copies it into a string.
 */
#include "convert/core/mem_block.h"

#include "platform/resources.h"

namespace lark {

std::string LoadResourceToMemHandle(FourCharCode type, std::string_view name) {
  std::string resourceName;
  // The name "a-b c.d" is looked up as "ab_cd".
  for (char c : name) {
    if (c != '-' && c != '.') resourceName.push_back(c == ' ' ? '_' : c);
  }
  auto bytes = FindResource(FourCharText(type), resourceName);
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

}  // namespace lark
