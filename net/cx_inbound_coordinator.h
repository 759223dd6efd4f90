#pragma once

#include "net/cx_transfer_handler.h"

namespace lark {

// Knows the current transaction of a link, so that blocks and states find their way to it. How a transaction
// is started is up to the coordinator of a protocol: it gives the distributor a tracker for the transaction
// and one for its reply block, takes away those of the transaction before, and lets it send itself.
class CxInboundCoordinator {
 public:
  virtual ~CxInboundCoordinator() = default;

  // `block` is null when no transaction waits for data. With a handler the distributor tracks the block too;
  // a coordinator that has done so already leaves it null.
  struct IncomingBlock {
    CsDataBlock* block = nullptr;
    CxTransferHandler* handler = nullptr;
  };
  virtual IncomingBlock NextIncomingBlock() = 0;

  // `handler` is null when the block is tracked no more.
  virtual Verdict BlockDone(CsDataBlock& block, CxTransferHandler* handler, Direction direction) = 0;
  virtual void FixedBlockDone(CsDataBlock& block, Direction direction) = 0;
  virtual void NotifyState(StreamState state, const ZNString* text) = 0;
};

}  // namespace lark
