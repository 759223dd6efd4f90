#pragma once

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

}  // namespace lark
