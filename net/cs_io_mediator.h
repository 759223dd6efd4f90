#pragma once

#include <cstdint>

#include "net/cs_notifier.h"

namespace lark {

// What stands between the three parts of a connection: stream, protocol and link know only this.
class CsIoMediator {
 public:
  virtual ~CsIoMediator() = default;

  // The protocol's way to the stream.
  virtual int32_t ReceiveBufferSize() = 0;
  virtual int32_t SendBufferSize() = 0;
  virtual void Send(const char* data, int32_t size) = 0;
  virtual void Receive(char* buffer, int32_t size) = 0;
  virtual void CancelRequests() = 0;

  // The protocol's way to the link.
  virtual CsDataBlock* NextIncomingBlock() = 0;
  virtual void FixedBlockDone(CsDataBlock& block, Direction direction) = 0;
  virtual Verdict BlockDone(CsDataBlock& block, Direction direction) = 0;
  virtual bool BlockProgress(CsDataBlock& block) = 0;

  // The stream's way to the protocol.
  virtual void OnDataSent(int32_t size) = 0;
  virtual void OnDataReceived(int32_t size) = 0;
  virtual void OnDataWaiting() = 0;

  // The stream's way to both.
  virtual void OnStreamState(StreamState state, const ZNString& text) = 0;
};

}  // namespace lark
