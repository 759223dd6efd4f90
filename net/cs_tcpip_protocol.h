#pragma once

#include <cstdint>
#include <vector>

#include "foundation/zn_file.h"
#include "net/cs_connection.h"

namespace lark {

// Moves one block at a time. As soon as a block is sent, the protocol asks for the reply, so that a server
// that stays silent is noticed. Only after a file it waits for the next block: a file is a part of what is
// being sent, and whatever the server says meanwhile answers the block that ends it.
//
// Every report may pump messages, and those may start or end a transfer: after a report, nothing is touched
// before it is clear that the transfer is still the same.
class CsTCPIPProtocol : public CsTransferProtocol {
 public:
  explicit CsTCPIPProtocol(CsIoMediator& mediator) : CsTransferProtocol(mediator) {}

  // A block that still moves is given up. The block's status tells at once of a file that can't be read or is
  // empty; then nothing is sent.
  void SendBlock(CsDataBlock& block) override;
  void ForgetBlock(const CsDataBlock& block) override;

  void OnSent(int32_t size) override;
  void OnReceived(int32_t size) override;
  void StartIncoming() override;
  void OnLinkState(StreamState state) override;

 private:
  enum class State {
    kIdle,
    kSendingFixed,
    kSendingBuffer,
    kSendingFile,
    kFileSent,
    kReceivingFixed,
    kReceivingBuffer,
  };

  void Begin(CsDataBlock& block, State state);
  // The next state is kIdle or kFileSent.
  void FinishTransfer(State state);
  // Ends whatever is under way, without a report.
  void GiveUp();
  // False when the link's clients have begun or ended a transfer since.
  bool IsStill(uint32_t transfer) const { return transfer == transfer_; }

  void PrepareBuffer(char* buffer, int32_t size);
  // False at the end of the file, and when it can't be read.
  bool ReadFileChunk();
  void RequestNext();
  void Account(int32_t size);

  void ContinueUpload();
  void FinishSending();
  void ActOn(Verdict verdict);

  State state_ = State::kIdle;
  CsDataBlock* block_ = nullptr;
  uint32_t transfer_ = 0;
  int32_t chunkLimit_ = 0;

  char* cursor_ = nullptr;
  int32_t total_ = 0;  // of the current buffer
  int32_t count_ = 0;  // moved of it
  int64_t transferred_ = 0;

  ZnFile file_;
  std::vector<char> fileBuffer_;
};

}  // namespace lark
