#include "prefs/mapping_sections.h"

namespace lark {

std::vector<EncodingSettings> BuiltInEncodings() {
  struct Row {
    int32_t id;
    const char* name;
    uint8_t foen, tefo, fifo, fien;
  };
  constexpr Row kRows[] = {
      {-1, "Larkspire", 1, 0, 2, 0}, {-2, "MacOS", 0, 1, 2, 0},      {-3, "Windows", 0, 1, 4, 1},
      {-4, "Unix", 0, 0, 1, 3},      {-5, "Compatible", 0, 0, 1, 1},
  };
  std::vector<EncodingSettings> sets;
  for (const Row& row : kRows) {
    sets.push_back({.id = row.id,
                    .name = row.name,
                    .foen = row.foen,
                    .tefo = row.tefo,
                    .textCharset = "iso-8859-1",
                    .fifo = row.fifo,
                    .fien = row.fien});
  }
  return sets;
}

}  // namespace lark
