#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "net/cs_notifier.h"

namespace lark {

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

// How a transaction hears about its blocks, its own and that of its reply.
class CxTransferHandler {
 public:
  virtual ~CxTransferHandler() = default;

  // The transaction was sent, or a piece of the reply is there.
  virtual Verdict EvaluateReply(CsDataBlock& block) = 0;

  // A part of a block has moved. May pump messages. True stops the upload of a file.
  virtual bool Progress(CsDataBlock& block, const CxProgress& progress) = 0;

  // For a display; called by the transaction's own Progress.
  virtual bool ReportProgress(CsDataBlock& block, const CxProgress& progress) = 0;
};

// Knows the current transaction of a link, so that blocks find their way to it. How a transaction
// is started is up to the coordinator of a protocol: it gives the distributor a tracker for the transaction
// and one for its reply block, takes away those of the transaction before, and lets it send itself.
class CxInboundCoordinator {
 public:
  virtual ~CxInboundCoordinator() = default;

  // Null when no transaction waits for data.
  virtual CsDataBlock* NextIncomingBlock() = 0;
  virtual Verdict BlockDone(CsDataBlock& block, Direction direction) = 0;
  virtual void FixedBlockDone(CsDataBlock& block, Direction direction) = 0;
};

// The client of a link: tells a transaction how its blocks move, and takes everything else to the link's
// coordinator.
class CxDistributor : public CsNotifier {
 public:
  explicit CxDistributor(CxInboundCoordinator& coordinator) : coordinator_(coordinator) {}

  // The handler hears of the block's progress until the tracker is removed. The first tracker of a block
  // counts. Neither block nor handler is owned: remove the trackers of a transaction before deleting it.
  void AddTracker(CxTransferHandler& handler, CsDataBlock& block);
  // One tracker of the block, if there is any.
  void RemoveTracker(const CsDataBlock& block);

  CsDataBlock* NextIncomingBlock() override { return coordinator_.NextIncomingBlock(); }
  void FixedBlockDone(CsDataBlock& block, Direction direction) override {
    coordinator_.FixedBlockDone(block, direction);
  }
  Verdict BlockDone(CsDataBlock& block, Direction direction) override {
    return coordinator_.BlockDone(block, direction);
  }
  // An untracked block is stopped.
  bool BlockProgress(CsDataBlock& block) override;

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
