#include "net/cx_distributor.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

struct Handler : CxTransferHandler {
  Verdict EvaluateReply(CsDataBlock&) override { return Verdict::kComplete; }
  bool Progress(CsDataBlock&, const CxProgress& progress) override {
    total = progress.Total();
    return false;
  }
  bool ReportProgress(CsDataBlock&, const CxProgress&) override { return false; }
  int64_t total = -1;
};

struct Coordinator : CxInboundCoordinator {
  IncomingBlock NextIncomingBlock() override { return next; }
  Verdict BlockDone(CsDataBlock&, CxTransferHandler* handler, Direction) override {
    seen = handler;
    return Verdict::kAppend;
  }
  void FixedBlockDone(CsDataBlock&, Direction) override {}
  void NotifyState(StreamState, const ZNString*) override {}
  IncomingBlock next;
  CxTransferHandler* seen = nullptr;
};

TEST(CxDistributor, FindsTheTransactionOfABlockUntilItsTrackerIsGone) {
  Coordinator coordinator;
  CxDistributor distributor(coordinator);
  Handler first;
  Handler second;
  CxTransaction block;
  block.SetLength(12);
  distributor.AddTracker(first, block);
  distributor.AddTracker(second, block);

  EXPECT_FALSE(distributor.BlockProgress(block));
  EXPECT_EQ(first.total, 12);
  EXPECT_EQ(distributor.BlockDone(block, Direction::kSent), Verdict::kAppend);
  EXPECT_EQ(coordinator.seen, &first);
  distributor.RemoveTracker(block);
  distributor.BlockDone(block, Direction::kSent);
  EXPECT_EQ(coordinator.seen, &second);
  distributor.RemoveTracker(block);
  distributor.RemoveTracker(block);
  EXPECT_TRUE(distributor.BlockProgress(block)) << "a block that nobody tracks is stopped";
  distributor.BlockDone(block, Direction::kSent);
  EXPECT_EQ(coordinator.seen, nullptr);

  coordinator.next = {&block, &first};
  EXPECT_EQ(distributor.NextIncomingBlock(), &block);
  EXPECT_FALSE(distributor.BlockProgress(block));
}

}  // namespace
}  // namespace lark
