#pragma once

#include <cstdint>

#include "net/cs_io_mediator.h"

namespace lark {

// Cuts blocks into requests to the stream, and puts what arrives into the blocks that the link supplies.
class CsTransferProtocol {
 public:
  explicit CsTransferProtocol(CsIoMediator& mediator) : mediator_(mediator) {}
  virtual ~CsTransferProtocol() = default;
  CsTransferProtocol(const CsTransferProtocol&) = delete;
  CsTransferProtocol& operator=(const CsTransferProtocol&) = delete;

  virtual void SendBlock(CsDataBlock& block) = 0;
  virtual void ForgetBlock(const CsDataBlock& block) = 0;

  virtual void OnSent(int32_t size) = 0;
  virtual void OnReceived(int32_t size) = 0;
  // Data wait in the stream.
  virtual void StartIncoming() = 0;
  virtual void OnLinkState(StreamState state) = 0;

 protected:
  CsIoMediator& Mediator() const { return mediator_; }

 private:
  CsIoMediator& mediator_;
};

}  // namespace lark
