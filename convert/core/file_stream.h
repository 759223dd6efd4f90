#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "convert/core/byte_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// Reads a range of an open file through one buffer. Several streams may read the same file in turn; the file
// stays open as long as one of them or the VELLO_File lives, unless somebody closes it.
//
// Positions are those of the file, not of the range.
class FileStream : public ByteStream {
 public:
  static constexpr int64_t kToEnd = -1;  // a length that reaches to the end of the file

  // The whole file, as long as it is now. A negative `bufferSize` lets the stream choose.
  explicit FileStream(const VELLO_File& file, int64_t bufferSize = -1);

  // Reads on at `start`, for `length` bytes. Bytes in the buffer aren't read again.
  void SetRange(int64_t start, int64_t length);
  // Another stream over a part of the same file.
  std::unique_ptr<FileStream> MakeSubStream(int64_t start, int64_t length) const;
  const VELLO_File& GetFile() const { return file_; }

  // Searches forward for a pattern and returns its position, with the stream just behind it. When it isn't
  // there, the stream stands at the end of its range; or, when `permitted` isn't empty, at the first byte
  // before the pattern that is not one of those.
  std::optional<int64_t> FindBytes(std::string_view pattern, std::string_view permitted = {});
  // Back by `count` bytes, at most to the start of the file: the range doesn't hold it.
  void StepBack(int64_t count);

  int64_t Tell() const override { return PositionOf(cur_); }
  int64_t Available() const override { return rangeEnd_ - Tell(); }
  void Skip(int64_t count) override;
  int PercentDone() override;
  void Reset() override { SetRange(rangeStart_, rangeEnd_ - rangeStart_); }

 protected:
  bool Refill() override;

 private:
  FileStream(const VELLO_File& file, int64_t start, int64_t length);

  int64_t PositionOf(const char* byte) const { return windowPosition_ + (byte ? byte - buffer_.data() : 0); }
  bool IsInWindow(int64_t position) const;
  void EmptyWindow(int64_t position);
  // Moves the unread bytes to the front of the buffer and reads more behind them. The buffer then has room
  // for `wanted` bytes.
  void FillBuffer(size_t wanted);

  VELLO_File file_;
  int64_t rangeStart_ = 0;
  int64_t rangeEnd_ = 0;
  int64_t windowPosition_ = 0;  // of the buffer's first byte
  std::vector<char> buffer_;
};

inline constexpr int64_t kWholeStream = -1;

// Copies `count` bytes of the stream, or fewer when it ends before, to the present position of the file.
void CopyStreamToFile(ByteStream& stream, VELLO_File& file, int64_t count = kWholeStream);

}  // namespace lark
