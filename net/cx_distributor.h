#pragma once

#include <memory>
#include <vector>

#include "net/cs_notifier.h"
#include "net/cx_inbound_coordinator.h"

namespace lark {

// The client of a link: finds the transaction that a moving block belongs to, and takes everything else to
// the link's coordinator.
class CxDistributor : public CsNotifier {
 public:
  explicit CxDistributor(CxInboundCoordinator& coordinator) : coordinator_(coordinator) {}

  // The handler hears of the block's progress until the tracker is removed. The first tracker of a block
  // counts. Neither block nor handler is owned: remove the trackers of a transaction before deleting it.
  void AddTracker(CxTransferHandler& handler, CsDataBlock& block);
  // One tracker of the block, if there is any.
  void RemoveTracker(const CsDataBlock& block);

  CsDataBlock* NextIncomingBlock() override;
  void FixedBlockDone(CsDataBlock& block, Direction direction) override;
  Verdict BlockDone(CsDataBlock& block, Direction direction) override;
  // An untracked block is stopped.
  bool BlockProgress(CsDataBlock& block) override;
  void NotifyState(StreamState state, const ZNString* text) override;

 private:
  struct CxTransferTracker {
    CsDataBlock* block;
    CxTransferHandler* handler;
    CxProgress progress;
  };
  // Shared, so that a report can go on when the tracker is removed meanwhile.
  using Trackers = std::vector<std::shared_ptr<CxTransferTracker>>;

  Trackers::iterator FindTracker(const CsDataBlock& block);

  CxInboundCoordinator& coordinator_;
  Trackers trackers_;
};

}  // namespace lark
