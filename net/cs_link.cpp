/*
 * Passes a session's requests on to one connection and brings its reports back. Opening,
 * connecting and patience go to the stream, blocks to the protocol; block reports go to the
 * client, states to the observer. Requests check IsOk first because the connection may be null,
 * and reports make do without a client.
 */
#include "net/cs_link.h"

#include <utility>

#include "net/cs_tcpip_protocol.h"
#include "net/cs_win_sock_stream.h"

namespace lark {

std::unique_ptr<CsConnection> CsConnectionFactory::CreateConnection(CsConnectionEntry& entry,
                                                                    CsNotifier& link,
                                                                    const CsWinPlatformData& platformData,
                                                                    CsConnectionChooser& chooser) {
  if (!chooser.FillEntry(entry) || entry.ConnectionType() != ConnectionType::kTcpIp) return nullptr;
  std::unique_ptr<CsConnection> connection = CreateAcceptedConnection();
  connection->SetLink(&link);
  connection->SetStream(std::make_unique<CsWinSockStream>(*connection, entry, platformData));
  return connection;
}

std::unique_ptr<CsConnection> CsConnectionFactory::CreateAcceptedConnection() {
  auto connection = std::make_unique<CsConnection>();
  connection->SetProtocol(std::make_unique<CsTCPIPProtocol>(*connection));
  return connection;
}

// connection_ is initialized first, so this link's address is handed out while its other members
// are still unset. Creating the connection must not call back into the link.
CsLink::CsLink(CsConnectionEntry& entry, const CsWinPlatformData& platformData, CsConnectionChooser& chooser,
               CxStateHandler& observer)
    : connection_(CsConnectionFactory::CreateConnection(entry, *this, platformData, chooser)),
      entry_(entry),
      platformData_(platformData),
      observer_(observer) {}

CsLink::CsLink(std::unique_ptr<CsConnection> connection, CsConnectionEntry& entry,
               const CsWinPlatformData& platformData, CsNotifier* client, CxStateHandler& observer)
    : connection_(std::move(connection)),
      entry_(entry),
      platformData_(platformData),
      client_(client),
      observer_(observer) {
  // An accepted connection comes without a link; from here on its reports reach this one.
  connection_->SetLink(this);
}

bool CsLink::Open(OpenMode mode) { return IsOk() && connection_->Stream().Open(mode); }
bool CsLink::Connect() { return IsOk() && connection_->Stream().Connect(); }
bool CsLink::Disconnect() { return IsOk() && connection_->Stream().Disconnect(); }
bool CsLink::Close() { return !IsOk() || connection_->Stream().Close(); }

void CsLink::SendBlock(CsDataBlock& block, std::chrono::milliseconds patience) {
  if (!IsOk()) return;
  // Patience is set first because the protocol may already ask the stream to send within
  // SendBlock.
  connection_->Stream().SetPatience(patience);
  connection_->Protocol().SendBlock(block);
}

void CsLink::SendNow() {
  if (IsOk()) connection_->Stream().SendNow();
}

void CsLink::ForgetBlock(const CsDataBlock& block) {
  if (IsOk()) connection_->Protocol().ForgetBlock(block);
}

// Reads from the stream straight into the client's reply block, past the protocol, so the position
// has to be set here. Each round overwrites the buffer from its start, and only kFromStart asks
// for another; kAppend ends the loop, too.
void CsLink::ReceiveRest() {
  CsDataBlock* block = NextIncomingBlock();
  if (!IsOk() || !block) return;
  Verdict verdict = Verdict::kFromStart;
  while (verdict == Verdict::kFromStart) {
    const int32_t size = connection_->Stream().ReceiveRest(block->SendBuffer(), block->SendCapacity());
    // Nothing left or a failure ends the loop without a report.
    if (size <= 0) return;
    block->SetPosition(size);
    verdict = BlockDone(*block, Direction::kReceived);
  }
}

std::unique_ptr<CsConnectionEntry> CsLink::LocalHostEntry() {
  return IsOk() ? connection_->Stream().LocalHostEntry() : nullptr;
}

std::unique_ptr<CsLink> CsLink::AcceptLink(CxStateHandler& observer, CsNotifier* client) {
  if (!IsOk()) return nullptr;
  std::unique_ptr<CsConnection> connection = CsConnectionFactory::CreateAcceptedConnection();
  // The new stream reports to the new connection, not to the listening one. If there is none, the
  // unfinished connection goes with its pointer.
  std::unique_ptr<CsConnectionStream> stream = connection_->Stream().Accept(*connection);
  if (!stream) return nullptr;
  connection->SetStream(std::move(stream));
  // Both links refer to the same entry and settings, which must therefore outlive both.
  return std::make_unique<CsLink>(std::move(connection), entry_, platformData_, client, observer);
}

CsDataBlock* CsLink::NextIncomingBlock() { return client_ ? client_->NextIncomingBlock() : nullptr; }

void CsLink::FixedBlockDone(CsDataBlock& block, Direction direction) {
  if (client_) client_->FixedBlockDone(block, direction);
}

Verdict CsLink::BlockDone(CsDataBlock& block, Direction direction) {
  // Without a client the protocol gets kNobody and ends the transfer.
  return client_ ? client_->BlockDone(block, direction) : Verdict::kNobody;
}

// Without a client the answer is true, which stops a file upload at its next progress report.
bool CsLink::BlockProgress(CsDataBlock& block) { return !client_ || client_->BlockProgress(block); }

void CsLink::NotifyState(StreamState state, const ZNString& text) { observer_.OnLinkState(state, text); }

}  // namespace lark
