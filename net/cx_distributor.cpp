/*
 * Pairs blocks with the handlers that hear of their progress. A tracker notes its block's length
 * and a start tick when it is added; a report then looks the block up and hands these figures to
 * its handler.
 */
#include "net/cx_distributor.h"

#include <algorithm>

#include "net/cs_data_block.h"
#include "platform/clock.h"

namespace lark {

void CxProgress::Reset(const CsDataBlock& block) {
  total_ = block.Length();
  startTick_ = GetTickCount();
}

CxDistributor::Trackers::iterator CxDistributor::FindTracker(const CsDataBlock& block) {
  // Blocks are told apart by address, so the block must stay where it is while it is tracked.
  return std::find_if(trackers_.begin(), trackers_.end(),
                      [&block](const auto& tracker) { return tracker->block == &block; });
}

void CxDistributor::AddTracker(CxTransferHandler& handler, CsDataBlock& block) {
  trackers_.push_back(std::make_shared<CxTransferTracker>(CxTransferTracker{&block, &handler, {}}));
  trackers_.back()->progress.Reset(block);
}

void CxDistributor::RemoveTracker(const CsDataBlock& block) {
  const auto tracker = FindTracker(block);
  if (tracker != trackers_.end()) trackers_.erase(tracker);
}

bool CxDistributor::BlockProgress(CsDataBlock& block) {
  const auto found = FindTracker(block);
  if (found == trackers_.end()) return true;
  // The handler may pump messages and remove its own tracker meanwhile; this copy keeps the
  // progress it was given alive until it returns.
  const std::shared_ptr<CxTransferTracker> tracker = *found;
  return tracker->handler->Progress(block, tracker->progress);
}

}  // namespace lark
