#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

namespace lark {

// Says whether texts are single-byte. The one double-byte code page is 932 (Japanese): there texts are
// stepped through in pairs and not translated to the Macintosh character set.
class ZnCountry {
 public:
  static ZnCountry& Instance();

  // The system is asked once; the answer holds for the life of the process.
  bool IsSingleByte();

 private:
  std::optional<bool> isSingleByte_;
};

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
