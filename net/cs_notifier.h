#pragma once

#include <cstdint>

#include "foundation/zn_string.h"
#include "net/cs_data_block.h"

namespace lark {

// What a stream reports to its connection, and the connection to its link.
enum class StreamState : uint8_t {
  kClosed = 0,
  kOpen = 1,          // ready to connect
  kDisconnected = 2,  // the peer or we have ended the connection
  kError = 3,         // the text that comes with it says why; the socket stays open until somebody closes it
  kListening = 4,
  kConnected = 5,
};

// Whether to dial before the first connection.
enum class OpenMode : uint8_t {
  kDirect = 1,
  kDialFirst = 2,  // when the dial-up settings ask for it
  kAccepted = 3,   // the line must be there already
};

enum class Direction : uint8_t { kSent = 0, kReceived = 1 };

// What the owner of a received piece of a reply says about it. Nobody looks at the verdict on a block that
// was sent.
enum class Verdict : uint8_t {
  kComplete = 0,   // that was the whole reply
  kPause = 1,      // ask for no more now; the next block that is sent ends the transfer
  kAppend = 2,     // more is wanted, behind what is there; when the buffer is full, from its start
  kFromStart = 3,  // what is there is used up, more is wanted from the start of the buffer
  kFailed = 4,     // no more is wanted
  kNobody = 5,     // no transaction waits for it
};

// Whoever hears what becomes of the blocks and the connection of a link. Progress and block reports may come
// nested in one another, because a transaction may pump messages while it handles progress.
class CsNotifier {
 public:
  virtual ~CsNotifier() = default;

  // Where the next data go; null when nobody waits for any.
  virtual CsDataBlock* NextIncomingBlock() = 0;
  // All bytes of a block of fixed size have moved.
  virtual void FixedBlockDone(CsDataBlock& block, Direction direction) = 0;
  // The block was sent, or a piece of the reply is in it: Position() bytes, followed by a zero byte.
  virtual Verdict BlockDone(CsDataBlock& block, Direction direction) = 0;
  // A part of the block has moved. True stops the upload of a file.
  virtual bool BlockProgress(CsDataBlock& block) = 0;
  // Only the link itself hears this from its connection. `text` is the last error text of the stream.
  virtual void NotifyState(StreamState, const ZNString&) {}
};

// A session: it hears every state of its link.
class CxStateHandler {
 public:
  virtual ~CxStateHandler() = default;

  // May open, connect, disconnect and close the link, but not delete it. `text` is the last error text of the
  // stream, empty when there was none.
  virtual void OnLinkState(StreamState state, const ZNString& text) = 0;
};

}  // namespace lark
