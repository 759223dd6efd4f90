#pragma once

#include <cstdint>
#include <limits>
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

  // Whether the reply was given up before its end. The server goes on with it all the same, so nothing more
  // can be said to it.
  bool IsCutOff() const { return isCutOff_; }

 protected:
  Verdict CutOff();
  // kComplete leaves in `bytes` what follows the line.
  Verdict ParseStatusLine(std::string_view& bytes);

 private:
  ZNString statusLine_;
  bool isCutOff_ = false;
};

// A reply of many lines: what follows the status line goes into a work file as the server sends it, with
// doubled dots and the line "." at its end. The file is opened only for a "+OK" and is closed at the end.
// When it can't be written, or gets too long, the reply is cut off.
class Pop3FileResponse : public Pop3StringResponse {
 public:
  static constexpr int32_t kCapacity = 16384;

  // The file must outlive the reply.
  explicit Pop3FileResponse(ZnFile& workFile, int64_t longest = std::numeric_limits<int64_t>::max())
      : Pop3StringResponse(kCapacity), workFile_(workFile), left_(longest) {}

  Verdict Parse(std::string_view bytes) override;

 private:
  enum class State { kStatusLine, kBody, kComplete };

  Verdict TakeBody(std::string_view bytes);
  // Whether the body ends with these bytes.
  bool IsEndOfBody(std::string_view bytes);

  ZnFile& workFile_;
  int64_t left_;  // what it may still hold, in bytes
  State state_ = State::kStatusLine;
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
