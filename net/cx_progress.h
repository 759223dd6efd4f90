#pragma once

#include <cstdint>

namespace lark {

class CsDataBlock;

// What a progress display needs to know about a block that moves: when its transfer began, in ticks of
// GetTickCount, and how much there is to move.
class CxProgress {
 public:
  void Reset(const CsDataBlock& block);
  int64_t Total() const { return total_; }
  uint32_t StartTick() const { return startTick_; }

 private:
  int64_t total_ = 0;
  uint32_t startTick_ = 0;
};

}  // namespace lark
