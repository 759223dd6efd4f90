/*
 * Checks which handler hears of a block that is tracked twice: the one added first, then the other
 * once the first tracker is gone. The stubs at the top supply fixed answers, and the handler
 * records the total it was given.
 */
#include "net/cx_distributor.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

struct Handler : CxTransferHandler {
  Verdict EvaluateReply(CsDataBlock&) override { return Verdict::kComplete; }
  bool Progress(CsDataBlock&, const CxProgress& progress) override {
    total = progress.Total();
    // The opposite of what an untracked block gets, so the result alone shows whether a handler
    // was asked.
    return false;
  }
  bool ReportProgress(CsDataBlock&, const CxProgress&) override { return false; }
  // No call yet; a reported length would replace it.
  int64_t total = -1;
};

struct Coordinator : CxInboundCoordinator {
  CsDataBlock* NextIncomingBlock() override { return nullptr; }
  Verdict BlockDone(CsDataBlock&, Direction) override { return Verdict::kAppend; }
  void FixedBlockDone(CsDataBlock&, Direction) override {}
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
  EXPECT_EQ(second.total, -1);
  distributor.RemoveTracker(block);
  EXPECT_FALSE(distributor.BlockProgress(block));
  EXPECT_EQ(second.total, 12);
  distributor.RemoveTracker(block);
  // No tracker is left by now, and removing one must still do no harm.
  distributor.RemoveTracker(block);
  EXPECT_TRUE(distributor.BlockProgress(block)) << "a block that nobody tracks is stopped";
}

}  // namespace
}  // namespace lark
