/*
 * Moves one block at a time as a chain of requests: each report from the stream is added up and
 * leads to the next request or to the end of the block. After a sent block it begins to receive
 * into the block that the link offers, except after a file. Reports to the link may start or end
 * transfers before they return, so the transfer number is noted before such a call and checked
 * after it, before the block is touched again.
 */
#include "net/cs_tcpip_protocol.h"

#include <algorithm>

namespace lark {
namespace {

// A stream tells the sizes of the system's buffers, which may be anything.
constexpr int32_t kSmallestChunk = 1024;
constexpr int32_t kLargestChunk = 32768;

}  // namespace

void CsTCPIPProtocol::Begin(CsDataBlock& block, State state) {
  block_ = &block;
  state_ = state;
  // A new number tells callers further up the stack that their transfer is over.
  ++transfer_;
  transferred_ = 0;
  // The smaller buffer counts, within the limits: 8192 and 65536 give 8192, 0 gives 1024, and two
  // of 1000000 give 32768.
  chunkLimit_ = std::clamp(std::min(Mediator().ReceiveBufferSize(), Mediator().SendBufferSize()),
                           kSmallestChunk, kLargestChunk);
}

// Lets go of the block without a report. Whoever still needs it must keep a reference, and must
// note the transfer number after this call.
void CsTCPIPProtocol::FinishTransfer(State state) {
  block_ = nullptr;
  state_ = state;
  ++transfer_;
  if (file_.IsOpen()) file_.Close();
}

void CsTCPIPProtocol::GiveUp() {
  // The stream may still be using the block's buffer, so its requests end before the block is let
  // go.
  if (block_) Mediator().CancelRequests();
  FinishTransfer(State::kIdle);
}

void CsTCPIPProtocol::PrepareBuffer(char* buffer, int32_t size) {
  cursor_ = buffer;
  total_ = size;
  count_ = 0;
}

void CsTCPIPProtocol::RequestNext() {
  // With a limit of 32768, a block of 70000 bytes goes as 32768, 32768 and 4464, if each request
  // moves all it was asked to.
  const int32_t size = std::min(total_ - count_, chunkLimit_);
  const bool isReceiving = state_ == State::kReceivingFixed || state_ == State::kReceivingBuffer;
  if (isReceiving) {
    Mediator().Receive(cursor_, size);
  } else {
    Mediator().Send(cursor_, size);
  }
}

void CsTCPIPProtocol::Account(int32_t size) {
  cursor_ += size;
  count_ += size;
  transferred_ += size;
}

void CsTCPIPProtocol::SendBlock(CsDataBlock& block) {
  // Also turns kFileSent back into kIdle, without which no reply would be received after this
  // block.
  GiveUp();
  if (block.ReceiveSize() != 0) {
    Begin(block, State::kSendingFixed);
    PrepareBuffer(block.ReceiveBuffer(), block.ReceiveSize());
  } else if (block.SendMode() == CsDataBlock::Mode::kBuffer) {
    Begin(block, State::kSendingBuffer);
    PrepareBuffer(block.SendBuffer(), block.SendCapacity());
  } else if (block.SendMode() == CsDataBlock::Mode::kFile) {
    Begin(block, State::kSendingFile);
    file_.OpenPath(block.SendFile(), kOpenRead | kOpenBinary);
    // Begin must have come before, as a failed read sets the status of block_. No request has been
    // made yet, so there is nothing to cancel.
    if (!ReadFileChunk()) {
      block.SetStatus(CsDataBlock::Status::kFileFailed);
      return FinishTransfer(State::kIdle);
    }
  } else {
    return;
  }
  RequestNext();
}

void CsTCPIPProtocol::ForgetBlock(const CsDataBlock& block) {
  if (block_ == &block) GiveUp();
}

bool CsTCPIPProtocol::ReadFileChunk() {
  if (!file_.good()) return false;
  fileBuffer_.resize(static_cast<size_t>(chunkLimit_));
  ZnFileRead(file_, fileBuffer_.data(), fileBuffer_.size());
  PrepareBuffer(fileBuffer_.data(), static_cast<int32_t>(file_.gcount()));
  // A last, short read may reach the end of the file and still bring bytes to send; the next call
  // then fails at good(). A read of no bytes means there is nothing more.
  if (file_.good() || file_.eof()) return total_ > 0;
  block_->SetStatus(CsDataBlock::Status::kFileFailed);
  return false;
}

void CsTCPIPProtocol::OnSent(int32_t size) {
  Account(size);
  if (state_ == State::kSendingFile) return ContinueUpload();
  if (state_ != State::kSendingFixed && state_ != State::kSendingBuffer) return;
  if (count_ == total_) return FinishSending();
  const uint32_t transfer = transfer_;
  if (state_ == State::kSendingBuffer) Mediator().BlockProgress(*block_);
  if (IsStill(transfer)) RequestNext();
}

void CsTCPIPProtocol::ContinueUpload() {
  // Must come before ReadFileChunk, which sets count_ back to 0.
  block_->SetPosition(count_);
  block_->SetTransferred(transferred_);
  const bool isMoreThere = count_ < total_ || ReadFileChunk();
  const uint32_t transfer = transfer_;
  // At the end of the file progress isn't asked. A stop by the link takes the same way as the end,
  // so the block is reported as sent.
  const bool isStopped = !isMoreThere || Mediator().BlockProgress(*block_);
  if (!IsStill(transfer)) return;
  if (isStopped) {
    FinishSending();
  } else {
    RequestNext();
  }
}

void CsTCPIPProtocol::FinishSending() {
  CsDataBlock& block = *block_;
  const bool isFixed = state_ == State::kSendingFixed;
  // kFileSent keeps StartIncoming from waiting for a reply, since the file's end is still to be
  // marked by a further block.
  FinishTransfer(state_ == State::kSendingFile ? State::kFileSent : State::kIdle);
  const uint32_t transfer = transfer_;
  if (isFixed) {
    Mediator().FixedBlockDone(block, Direction::kSent);
  } else {
    Mediator().BlockDone(block, Direction::kSent);
  }
  // If the report has already sent another block, that one starts the receiving itself.
  if (IsStill(transfer)) StartIncoming();
}

void CsTCPIPProtocol::StartIncoming() {
  if (state_ != State::kIdle) return;
  CsDataBlock* block = Mediator().NextIncomingBlock();
  if (!block) return;
  if (block->ReceiveSize() != 0) {
    Begin(*block, State::kReceivingFixed);
    PrepareBuffer(block->ReceiveBuffer(), block->ReceiveSize());
  } else if (block->SendMode() == CsDataBlock::Mode::kBuffer) {
    Begin(*block, State::kReceivingBuffer);
    PrepareBuffer(block->SendBuffer(), block->SendCapacity());
  } else {
    return;
  }
  *cursor_ = 0;
  // With the zero byte at its start, the block reads as empty until data come, whatever an earlier
  // reply left in it.
  block->SetPosition(0);
  RequestNext();
}

void CsTCPIPProtocol::OnReceived(int32_t size) {
  // A report that no receiving transfer waits for is dropped.
  if (state_ != State::kReceivingFixed && state_ != State::kReceivingBuffer) return;
  Account(size);
  if (state_ == State::kReceivingFixed && count_ < total_) return RequestNext();
  CsDataBlock& block = *block_;
  block.SetPosition(count_);
  block.SetTransferred(transferred_);
  if (state_ == State::kReceivingFixed) {
    // Finished before the report, so that the link may send its next block from within it.
    FinishTransfer(State::kIdle);
    return Mediator().FixedBlockDone(block, Direction::kReceived);
  }

  const uint32_t transfer = transfer_;
  Mediator().BlockProgress(block);
  // Progress may have ended the transfer, and the block may no longer exist.
  if (!IsStill(transfer)) return;
  // A command that comes from the other side is judged only when it is complete.
  if (block.BlockKind() == CsDataBlock::Kind::kCommand && count_ < total_) return RequestNext();
  // A reply is judged piece by piece, so this may be called many times for one block.
  const Verdict verdict = Mediator().BlockDone(block, Direction::kReceived);
  if (IsStill(transfer)) ActOn(verdict);
}

void CsTCPIPProtocol::ActOn(Verdict verdict) {
  switch (verdict) {
    case Verdict::kPause:
      // Block and state stay, but no request is under way; GiveUp in the next SendBlock clears
      // them.
      return;
    case Verdict::kAppend:
      // With room for 1000 bytes and 400 there, up to 600 more go behind them; at 1000 the buffer
      // is filled again from its start.
      if (count_ < total_) return RequestNext();
      [[fallthrough]];
    case Verdict::kFromStart:
      PrepareBuffer(block_->SendBuffer(), block_->SendCapacity());
      return RequestNext();
    default:
      FinishTransfer(State::kIdle);
  }
}

void CsTCPIPProtocol::OnLinkState(StreamState state) {
  // An error alone doesn't end the transfer. The block gets no report here; its owner learns of
  // the end from the state.
  if (state == StreamState::kClosed || state == StreamState::kDisconnected) GiveUp();
}

}  // namespace lark
