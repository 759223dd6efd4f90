/*
 * Judges server replies that arrive in pieces, cut anywhere. TakePiece hands each piece to Parse,
 * which keeps the unfinished part in members and asks for more with kFromStart. A POP3 reply of
 * many lines first gathers its status line in memory, then writes the body to its file. An object
 * serves for one reply, as its state is never reset.
 */
#include "mailproto/replies.h"

#include <algorithm>

namespace lark {

ReplyBuffer::ReplyBuffer(int32_t capacity)
    : CsDataBlock(Kind::kReply), buffer_(static_cast<size_t>(capacity) + 1) {
  SetSendBuffer(buffer_.data(), capacity);
}

bool ReplyBuffer::TakeLine(std::string_view& bytes, std::string& line) {
  for (size_t from = 0;;) {
    const size_t lineFeed = bytes.find('\n', from);
    const size_t taken = lineFeed == bytes.npos ? bytes.size() : lineFeed + 1;
    line += bytes.substr(from, taken - from);
    // The check looks at `line`, not at the piece, so a CR that ended the last piece still pairs
    // with an LF that begins this one.
    if (lineFeed == bytes.npos || line.ends_with("\r\n")) {
      bytes.remove_prefix(taken);
      return lineFeed != bytes.npos;
    }
    from = taken;
  }
}

Verdict Pop3StringResponse::Parse(std::string_view bytes) { return ParseStatusLine(bytes); }

Verdict Pop3StringResponse::ParseStatusLine(std::string_view& bytes) {
  if (TakeLine(bytes, statusLine_)) return Verdict::kComplete;
  return statusLine_.size() > kLongestReply ? CutOff() : Verdict::kFromStart;
}

Verdict Pop3StringResponse::CutOff() {
  isCutOff_ = true;
  return Verdict::kFailed;
}

std::string_view Pop3StringResponse::ReplyText() const {
  std::string_view text = statusLine_;
  for (std::string_view word : {"+OK", "-ERR"}) {
    if (text.starts_with(word)) return text.substr(word.size());
  }
  return text;
}

Verdict Pop3FileResponse::Parse(std::string_view bytes) {
  if (IsCutOff()) return Verdict::kFailed;
  if (state_ == State::kComplete) return bytes.empty() ? Verdict::kComplete : Verdict::kFailed;
  if (state_ == State::kStatusLine) {
    const Verdict verdict = ParseStatusLine(bytes);
    // A refusal is complete with its status line, so it never gets to the opening that would
    // truncate the file.
    if (verdict != Verdict::kComplete || !IsOk()) return verdict;
    state_ = State::kBody;
    if (!workFile_.Open(kOpenRead | kOpenWrite | kOpenTruncate | kOpenBinary)) return CutOff();
  }
  return TakeBody(bytes);
}

Verdict Pop3FileResponse::TakeBody(std::string_view bytes) {
  left_ -= static_cast<int64_t>(bytes.size());
  // The limit is checked before writing, so a piece that passes it isn't written even in part.
  if (left_ < 0 || !workFile_.write(bytes.data(), static_cast<std::streamsize>(bytes.size()))) {
    workFile_.Close();
    return CutOff();
  }
  if (!IsEndOfBody(bytes)) return Verdict::kFromStart;
  state_ = State::kComplete;
  return workFile_.Close() ? Verdict::kComplete : CutOff();
}

bool Pop3FileResponse::IsEndOfBody(std::string_view bytes) {
  constexpr std::string_view kEnd = "\r\n.\r\n";
  constexpr std::string_view kEmptyBody = ".\r\n";
  tail_ += bytes.substr(bytes.size() - std::min(bytes.size(), kEnd.size()));
  tail_.erase(0, tail_.size() - std::min(tail_.size(), kEnd.size()));
  // The short form fits only when it is the whole body: after "a.\r\n" the tail has four bytes and
  // the body goes on.
  return tail_ == kEnd || tail_ == kEmptyBody;
}

Verdict SmtpStringResponse::Parse(std::string_view bytes) {
  while (TakeLine(bytes, line_)) {
    const bool isLast = line_.size() < 4 || line_[3] != '-';
    text_ += line_;
    line_.clear();
    if (isLast) return Verdict::kComplete;
  }
  return text_.size() + line_.size() > kLongestReply ? Verdict::kFailed : Verdict::kFromStart;
}

std::string_view SmtpStringResponse::Text() const {
  return std::string_view(text_).substr(std::min<size_t>(text_.size(), 3));
}

}  // namespace lark
