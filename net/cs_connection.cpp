/*
 * Passes calls between stream, protocol and link, which know each other only through this object.
 * Stream and protocol are used without a test and must be set first; the link may be null, and
 * each call to it checks for that.
 */
#include "net/cs_connection.h"

namespace lark {

// The link is being destroyed and hears nothing more; a stream may still use the protocol.
CsConnection::~CsConnection() {
  // Cleared first, so that whatever the stream reports while it is destroyed reaches only the
  // protocol, which still exists.
  link_ = nullptr;
  stream_.reset();
}

int32_t CsConnection::ReceiveBufferSize() { return stream_->ReceiveBufferSize(); }
int32_t CsConnection::SendBufferSize() { return stream_->SendBufferSize(); }
void CsConnection::Send(const char* data, int32_t size) { stream_->Send(data, size); }
void CsConnection::Receive(char* buffer, int32_t size) { stream_->Receive(buffer, size); }
void CsConnection::CancelRequests() { stream_->CancelRequests(); }

CsDataBlock* CsConnection::NextIncomingBlock() { return link_ ? link_->NextIncomingBlock() : nullptr; }

void CsConnection::FixedBlockDone(CsDataBlock& block, Direction direction) {
  if (link_) link_->FixedBlockDone(block, direction);
}

Verdict CsConnection::BlockDone(CsDataBlock& block, Direction direction) {
  return link_ ? link_->BlockDone(block, direction) : Verdict::kNobody;
}

// Without a link the answer is true, so a missing listener doesn't count as an objection.
bool CsConnection::BlockProgress(CsDataBlock& block) { return !link_ || link_->BlockProgress(block); }

void CsConnection::OnDataSent(int32_t size) { protocol_->OnSent(size); }
void CsConnection::OnDataReceived(int32_t size) { protocol_->OnReceived(size); }
void CsConnection::OnDataWaiting() { protocol_->StartIncoming(); }

// The link hears of the state before the protocol does.
void CsConnection::OnStreamState(StreamState state, const ZNString& text) {
  if (link_) link_->NotifyState(state, text);
  protocol_->OnLinkState(state);
}

}  // namespace lark
