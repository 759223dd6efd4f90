#pragma once

#include "net/cs_notifier.h"
#include "net/cx_progress.h"

namespace lark {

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

}  // namespace lark
