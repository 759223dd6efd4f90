#pragma once

#include <memory>

#include "net/cs_connection_stream.h"
#include "net/cs_io_mediator.h"
#include "net/cs_transfer_protocol.h"

namespace lark {

// Joins a stream, a protocol and the link that listens to both. Needs stream and protocol before anything
// else is called; the link may be missing, then nobody hears of states and no data are taken.
class CsConnection : public CsIoMediator {
 public:
  CsConnection() = default;
  ~CsConnection() override;
  CsConnection(const CsConnection&) = delete;
  CsConnection& operator=(const CsConnection&) = delete;

  void SetLink(CsNotifier* link) { link_ = link; }
  void SetStream(std::unique_ptr<CsConnectionStream> stream) { stream_ = std::move(stream); }
  void SetProtocol(std::unique_ptr<CsTransferProtocol> protocol) { protocol_ = std::move(protocol); }

  // The link's way to the other two.
  CsConnectionStream& Stream() { return *stream_; }
  CsTransferProtocol& Protocol() { return *protocol_; }

  int32_t ReceiveBufferSize() override;
  int32_t SendBufferSize() override;
  void Send(const char* data, int32_t size) override;
  void Receive(char* buffer, int32_t size) override;
  void CancelRequests() override;
  CsDataBlock* NextIncomingBlock() override;
  void FixedBlockDone(CsDataBlock& block, Direction direction) override;
  Verdict BlockDone(CsDataBlock& block, Direction direction) override;
  bool BlockProgress(CsDataBlock& block) override;
  void OnDataSent(int32_t size) override;
  void OnDataReceived(int32_t size) override;
  void OnDataWaiting() override;
  void OnStreamState(StreamState state, const ZNString& text) override;

 private:
  CsNotifier* link_ = nullptr;
  std::unique_ptr<CsTransferProtocol> protocol_;
  std::unique_ptr<CsConnectionStream> stream_;
};

}  // namespace lark
