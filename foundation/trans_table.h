#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace lark {

// Turns Windows-1252 text into Macintosh Roman, in which the mail store keeps its record keys. A program may
// bring its own table as resource "TransTable_ANSI".
class TransTable {
 public:
  static const TransTable& Instance();

  // In place; answers the buffer. Double-byte texts stay as they are.
  char* Translate(char* buffer, size_t length) const;

 private:
  TransTable();

  std::array<uint8_t, 256> windowsToMac_;
};

}  // namespace lark
