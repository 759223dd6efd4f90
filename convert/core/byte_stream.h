#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

namespace lark {

// The engine's source of bytes. Files, memory and every coder are streams; a conversion is a chain of them
// that is read from the top, each pulling from the one below.
//
// A stream shows its bytes as a window, the block that it read or converted last, and refills it when it is
// used up. Nothing virtual is called per byte. Only running out of data ends a stream: GetByte and PeekByte
// tell it by vello_stream_no_data, all other operations by a short or empty result. Every other exception of
// a stream, such as a read error or the user's cancel, passes to its reader.
//
// The base class itself is the empty stream.
class ByteStream {
 public:
  ByteStream() = default;
  virtual ~ByteStream() = default;
  ByteStream(const ByteStream&) = delete;
  ByteStream& operator=(const ByteStream&) = delete;

  // The next byte, taken or only looked at. vello_stream_no_data when there is none.
  uint8_t GetByte() {
    if (AtEnd()) ThrowNoData();
    return static_cast<uint8_t>(*cur_++);
  }
  uint8_t PeekByte() {
    if (AtEnd()) ThrowNoData();
    return static_cast<uint8_t>(*cur_);
  }

  // True when no byte is left. It refills an empty window.
  bool AtEnd() { return cur_ == end_ && !FillWindow(); }

  // Block-wise reading, the fast way. Both give bytes that lie in the stream and stay valid until it is read
  // again, and nothing at the end of the data. PeekBlock leaves them in the stream (Consume takes a part of
  // them), TakeBlock takes them.
  std::string_view PeekBlock() {
    return AtEnd() ? std::string_view() : std::string_view(cur_, static_cast<size_t>(end_ - cur_));
  }
  void Consume(size_t count) { cur_ += count; }
  std::string_view TakeBlock(size_t limit = std::numeric_limits<size_t>::max());

  // Copies up to `count` bytes and returns how many; fewer only at the end of the data.
  size_t Read(void* buffer, size_t count);
  // Everything that is left.
  std::string ReadToEnd();

  // Numbers, most significant byte first. vello_failure {-1, 'Strm'} when the data ends inside one.
  int16_t ReadInt16BE();
  int32_t ReadInt32BE();
  uint32_t ReadUInt32BE();

  // Drops up to `count` bytes; the end of the data is no failure.
  virtual void Skip(int64_t count);
  void SkipToEnd() { Skip(std::numeric_limits<int64_t>::max()); }

  // How many bytes were read so far; files answer their position.
  virtual int64_t Tell() const { return position_ - (end_ - cur_); }
  // Bytes that are known to be left: the window's, or all of them where a stream knows its length.
  virtual int64_t Available() const { return end_ - cur_; }
  // -1 when the stream can't tell.
  virtual int PercentDone() { return -1; }

  // Back to the start, together with all streams below.
  virtual void Reset() { DropWindow(); }

 protected:
  // Shows the next bytes with SetWindow and answers true, or answers false at the end of the data. Called
  // only when the window is used up. vello_stream_no_data from a stream below counts as the end too.
  virtual bool Refill() { return false; }

  void SetWindow(const char* begin, size_t size) {
    cur_ = begin;
    end_ = begin + size;
    position_ += static_cast<int64_t>(size);
  }
  void SetWindow(std::string_view bytes) { SetWindow(bytes.data(), bytes.size()); }
  void DropWindow() {
    cur_ = end_ = nullptr;
    position_ = 0;
  }

  // The window's unread bytes; streams that know where these lie may move the borders.
  const char* cur_ = nullptr;
  const char* end_ = nullptr;

 private:
  bool FillWindow();
  [[noreturn]] static void ThrowNoData();

  int64_t position_ = 0;
};

}  // namespace lark
