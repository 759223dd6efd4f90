/*
 * Notes a block's length and the current tick when its transfer begins.
 */
#include "net/cx_progress.h"

#include "net/cs_data_block.h"
#include "platform/clock.h"

namespace lark {

void CxProgress::Reset(const CsDataBlock& block) {
  total_ = block.Length();
  startTick_ = GetTickCount();
}

}  // namespace lark
