#pragma once

#include <chrono>
#include <cstdint>
#include <memory>

#include "net/cs_connection_entry.h"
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

// Moves bytes over a line, and reports to its owner: OnDataSent, OnDataReceived, OnDataWaiting and
// OnStreamState. At most one request in each direction is under way.
class CsConnectionStream {
 public:
  // How long the peer may move no byte although something is awaited.
  static constexpr std::chrono::milliseconds kPatience{240000};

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
  void SetPatience(std::chrono::milliseconds patience) { patience_ = patience; }

  virtual int32_t ReceiveBufferSize() const = 0;
  virtual int32_t SendBufferSize() const = 0;

  // Buffers must stay until the report comes or the requests are cancelled. Either request may move less than
  // asked. Room needs one byte more than `size`, for a zero byte behind the data.
  virtual void Receive(char* buffer, int32_t size) = 0;
  virtual void Send(const char* data, int32_t size) = 0;
  // Does within the call what Send leaves to the message loop, the report too.
  virtual void SendNow() = 0;
  // Nothing that has come from the peer gets lost.
  virtual void CancelRequests() = 0;
  // For a connection that has ended: what the peer had said before, as far as nobody has received it. Answers
  // its size, 0 or less when there is nothing. Room as for Receive.
  virtual int32_t ReceiveRest(char* buffer, int32_t size) = 0;

  virtual std::unique_ptr<CsConnectionEntry> LocalHostEntry() = 0;
  virtual std::unique_ptr<CsConnectionStream> Accept(CsIoMediator& owner) = 0;

 protected:
  CsIoMediator& Owner() const { return owner_; }
  std::chrono::milliseconds Patience() const { return patience_; }

 private:
  CsIoMediator& owner_;
  std::chrono::milliseconds patience_ = kPatience;
};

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
