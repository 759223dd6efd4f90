#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/zn_file.h"
#include "foundation/zn_string.h"
#include "net/cs_data_block.h"
#include "net/cs_notifier.h"

namespace lark {

// The block that receives a server's reply, piece by piece, each from the start of its buffer.
class ReplyBuffer : public CsDataBlock {
 public:
  explicit ReplyBuffer(int32_t capacity);

  // Takes the piece that has just come. kComplete, or kFromStart when more is wanted, or kFailed.
  Verdict TakePiece() { return Parse({SendBuffer(), static_cast<size_t>(Position())}); }

  virtual Verdict Parse(std::string_view bytes) = 0;

 protected:
  // No server has more to say in the lines that are kept in memory.
  static constexpr size_t kLongestReply = 4 << 20;

  // Moves bytes over to `line` up to and including its CR LF, which may come in two pieces. True when the
  // line is whole.
  static bool TakeLine(std::string_view& bytes, std::string& line);

 private:
  std::vector<char> buffer_;
};

// The status line of a POP3 server: "+OK ..." or "-ERR ...".
class Pop3StringResponse : public ReplyBuffer {
 public:
  static constexpr int32_t kCapacity = 256;

  explicit Pop3StringResponse(int32_t capacity = kCapacity) : ReplyBuffer(capacity) {}

  Verdict Parse(std::string_view bytes) override;

  bool IsOk() const { return statusLine_.starts_with("+OK"); }
  // With its CR LF, once it has come.
  const ZNString& StatusLine() const { return statusLine_; }
  // What follows the status word, blank and CR LF included.
  std::string_view ReplyText() const;

 protected:
  // kComplete leaves in `bytes` what follows the line.
  Verdict ParseStatusLine(std::string_view& bytes);

 private:
  ZNString statusLine_;
};

// A reply of many lines: what follows the status line goes into a work file as the server sends it, with
// doubled dots and the line "." at its end. The file is opened only for a "+OK" and is closed at the end.
//
// When the file can't be written, the rest of the reply is read all the same and the failure told at its end:
// server and session stay in step, so the session can end in good order.
class Pop3FileResponse : public Pop3StringResponse {
 public:
  static constexpr int32_t kCapacity = 16384;

  // The file must outlive the reply.
  explicit Pop3FileResponse(ZnFile& workFile) : Pop3StringResponse(kCapacity), workFile_(workFile) {}

  Verdict Parse(std::string_view bytes) override;

 private:
  enum class State { kStatusLine, kBody, kComplete };

  Verdict TakeBody(std::string_view bytes);
  // Whether the body ends with these bytes.
  bool IsEndOfBody(std::string_view bytes);

  ZnFile& workFile_;
  State state_ = State::kStatusLine;
  bool hasFailed_ = false;
  std::string tail_;  // the last bytes of the body, as many as its end has
};

// The reply of an SMTP server: one line, or several of which all but the last have a "-" behind the code.
class SmtpStringResponse : public ReplyBuffer {
 public:
  SmtpStringResponse() : ReplyBuffer(512) {}

  Verdict Parse(std::string_view bytes) override;

  // The three digits in front of the reply, or what stands there.
  std::string_view Code() const { return std::string_view(text_).substr(0, 3); }
  // All that follows them: the blank, the rest of the reply, its line ends.
  std::string_view Text() const;

 private:
  ZNString text_;
  std::string line_;  // the one that is still coming
};

}  // namespace lark
