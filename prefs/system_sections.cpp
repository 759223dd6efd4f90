#include "prefs/system_sections.h"

#include <algorithm>

namespace lark {
namespace {

struct PlacedNumber {
  size_t offset;
  size_t width;
  uint32_t bprf;
  uint32_t sprf;
};

// All other bytes are 0.
constexpr PlacedNumber kDefaultNumbers[] = {
    {0, 4, 50, 50},   {4, 4, 50, 50},    {8, 4, 750, 750},  {12, 4, 550, 550}, {17, 1, 0, 1},
    {19, 1, 3, 3},    {86, 2, 125, 125}, {88, 2, 125, 125}, {90, 2, 100, 100}, {92, 2, 210, 210},
    {94, 2, 25, 125}, {96, 2, 200, 25},  {98, 2, 1, 0},
};

ClientBlock BlockOf(uint32_t PlacedNumber::*column) {
  ClientBlock block{};
  for (const PlacedNumber& number : kDefaultNumbers) {
    for (size_t i = 0; i < number.width; ++i) {
      block[number.offset + i] = static_cast<uint8_t>(number.*column >> 8 * i);
    }
  }
  return block;
}

}  // namespace

ClientBlock DefaultBprf() { return BlockOf(&PlacedNumber::bprf); }
ClientBlock DefaultSprf() { return BlockOf(&PlacedNumber::sprf); }

int32_t RelaySendReceivePrefs::SizeLimitBytes() const {
  constexpr int32_t kMaxKilobytes = INT32_MAX / 1024;
  return std::clamp(sizeLimitKilobytes, 0, kMaxKilobytes) * 1024;
}

}  // namespace lark
