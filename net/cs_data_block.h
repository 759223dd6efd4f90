#pragma once

#include <cstdint>

#include "foundation/zn_string.h"

namespace lark {

// One unit of what a link moves: a command line, the room for a reply, or a file to upload. A block owns none
// of the memory that it points to; that memory must stay until the block is done or CsLink::ForgetBlock was
// called for it.
class CsDataBlock {
 public:
  enum class Kind : uint8_t { kCommand = 0, kReply = 1 };
  enum class Mode : uint8_t { kFile = 0, kBuffer = 1, kNothing = 2 };
  enum class Status : uint8_t { kOk = 0, kFileFailed = 2 };

  explicit CsDataBlock(Kind kind) : kind_(kind) {}
  virtual ~CsDataBlock() = default;
  CsDataBlock(const CsDataBlock&) = delete;
  CsDataBlock& operator=(const CsDataBlock&) = delete;

  // The bytes to send, or the room to receive into. Room needs one byte more than `capacity`: a zero byte
  // always follows what was received.
  void SetSendBuffer(char* buffer, int32_t capacity);
  // Sends the contents of a file, as they are.
  void SetSendFile(const ZNString& path);
  // Makes the block one of exactly `size` bytes, whatever its mode: it is reported once, when all have moved.
  void SetFixedBuffer(char* buffer, int32_t size);

  Kind BlockKind() const { return kind_; }
  Mode SendMode() const { return mode_; }
  char* SendBuffer() const { return buffer_; }
  int32_t SendCapacity() const { return capacity_; }
  const ZNString& SendFile() const { return file_; }
  // The fixed buffer, in either direction. Its size is 0 when there is none.
  char* ReceiveBuffer() const { return fixedBuffer_; }
  int32_t ReceiveSize() const { return fixedSize_; }

  // How much the block holds, as its owner knows it: the total of a progress display.
  void SetLength(int64_t length) { length_ = length; }
  int64_t Length() const { return length_; }

  // The rest is written by the protocol while it moves the block.

  // Bytes in the buffer since it was last filled from its start; for a file, bytes sent of the current chunk.
  void SetPosition(int32_t position) { position_ = position; }
  int32_t Position() const { return position_; }
  // All bytes of this transfer.
  void SetTransferred(int64_t transferred) { transferred_ = transferred; }
  int64_t Transferred() const { return transferred_; }
  // Stays once it tells of a failure.
  void SetStatus(Status status) { status_ = status; }
  bool HasFailed() const { return status_ != Status::kOk; }

 private:
  const Kind kind_;
  Mode mode_ = Mode::kNothing;
  Status status_ = Status::kOk;
  char* buffer_ = nullptr;
  int32_t capacity_ = 0;
  char* fixedBuffer_ = nullptr;
  int32_t fixedSize_ = 0;
  int32_t position_ = 0;
  int64_t transferred_ = 0;
  int64_t length_ = 0;
  ZNString file_;
};

// The block of one exchange with a server. Every command of a mail protocol is one; the reply goes into a
// block of its own.
class CxTransaction : public CsDataBlock {
 public:
  CxTransaction() : CsDataBlock(Kind::kCommand) {}
};

}  // namespace lark
