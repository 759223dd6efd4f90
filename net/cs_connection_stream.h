#pragma once

#include <cstdint>
#include <memory>

#include "net/cs_connection_entry.h"
#include "net/stream_state.h"

namespace lark {

class CsIoMediator;

// Moves bytes over a line, and reports to its owner: OnDataSent, OnDataReceived, OnDataWaiting and
// OnStreamState. At most one request in each direction is under way.
class CsConnectionStream {
 public:
  explicit CsConnectionStream(CsIoMediator& owner) : owner_(owner) {}
  virtual ~CsConnectionStream() = default;
  CsConnectionStream(const CsConnectionStream&) = delete;
  CsConnectionStream& operator=(const CsConnectionStream&) = delete;

  virtual bool Open(OpenMode mode) = 0;
  virtual bool Close() = 0;
  virtual bool Connect() = 0;
  virtual bool Disconnect() = 0;
  virtual bool Listen() { return false; }
  virtual StreamState State() const = 0;

  virtual int32_t ReceiveBufferSize() const = 0;
  virtual int32_t SendBufferSize() const = 0;

  // Buffers must stay until the report comes or the requests are cancelled. Either request may move less than
  // asked. Room needs one byte more than `size`, for a zero byte behind the data.
  virtual void Receive(char* buffer, int32_t size) = 0;
  virtual void Send(const char* data, int32_t size) = 0;
  // Nothing that has come from the peer gets lost.
  virtual void CancelRequests() = 0;

  virtual std::unique_ptr<CsConnectionEntry> LocalHostEntry() = 0;
  virtual std::unique_ptr<CsConnectionStream> Accept(CsIoMediator& owner) = 0;

 protected:
  CsIoMediator& Owner() const { return owner_; }

 private:
  CsIoMediator& owner_;
};

}  // namespace lark
