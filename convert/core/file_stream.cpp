#include "convert/core/file_stream.h"

#include <algorithm>
#include <cstring>

namespace lark {
namespace {

constexpr int64_t kSmallestBuffer = 2048;
constexpr int64_t kLargestBuffer = 32768;

// Never smaller than the smallest, even over an empty file: the file may grow and the range with it.
size_t BufferSize(int64_t wanted) {
  return static_cast<size_t>(std::clamp(wanted, kSmallestBuffer, kLargestBuffer));
}

}  // namespace

FileStream::FileStream(const VELLO_File& file, int64_t bufferSize) : file_(file), rangeEnd_(file_.GetSize()) {
  buffer_.resize(BufferSize(bufferSize < 0 ? rangeEnd_ : std::min(bufferSize, rangeEnd_)));
}

FileStream::FileStream(const VELLO_File& file, int64_t start, int64_t length)
    : file_(file),
      rangeStart_(start),
      rangeEnd_(length < 0 ? file_.GetSize() : start + length),
      windowPosition_(start),
      buffer_(BufferSize(rangeEnd_ - start)) {}

bool FileStream::IsInWindow(int64_t position) const {
  return cur_ && position >= windowPosition_ && position <= PositionOf(end_);
}

void FileStream::EmptyWindow(int64_t position) {
  DropWindow();
  windowPosition_ = position;
}

void FileStream::SetRange(int64_t start, int64_t length) {
  rangeStart_ = start;
  rangeEnd_ = length < 0 ? file_.GetSize() : start + length;
  if (!IsInWindow(start)) {
    EmptyWindow(start);
    return;
  }
  cur_ = buffer_.data() + (start - windowPosition_);
  end_ -= std::max<int64_t>(PositionOf(end_) - rangeEnd_, 0);
}

std::unique_ptr<FileStream> FileStream::MakeSubStream(int64_t start, int64_t length) const {
  std::unique_ptr<FileStream> part(new FileStream(file_, start, length));
  if (IsInWindow(start)) {
    const char* known = buffer_.data() + (start - windowPosition_);
    auto count = std::min({static_cast<size_t>(end_ - known), part->buffer_.size(),
                           static_cast<size_t>(std::max<int64_t>(part->rangeEnd_ - start, 0))});
    std::memcpy(part->buffer_.data(), known, count);
    part->cur_ = part->buffer_.data();
    part->end_ = part->cur_ + count;
  }
  return part;
}

void FileStream::FillBuffer(size_t wanted) {
  int64_t position = Tell();
  auto kept = static_cast<size_t>(end_ - cur_);
  if (kept > 0) std::memmove(buffer_.data(), cur_, kept);
  if (buffer_.size() < wanted) buffer_.resize(wanted);
  windowPosition_ = position;
  cur_ = buffer_.data();
  end_ = cur_ + kept;

  int64_t next = PositionOf(end_);
  auto count =
      static_cast<size_t>(std::min<int64_t>(static_cast<int64_t>(buffer_.size() - kept), rangeEnd_ - next));
  file_.Seek(SeekFrom::kStart, next);
  file_.Read(count, buffer_.data() + kept);
  end_ += count;
}

bool FileStream::Refill() {
  if (Available() <= 0) return false;
  FillBuffer(1);
  return true;
}

void FileStream::Skip(int64_t count) {
  count = std::min(count, Available());
  if (count <= 0) return;
  if (count <= end_ - cur_) {
    cur_ += count;
  } else {
    EmptyWindow(Tell() + count);
  }
}

std::optional<int64_t> FileStream::FindBytes(std::string_view pattern, std::string_view permitted) {
  constexpr size_t kNone = std::string_view::npos;
  while (Available() >= static_cast<int64_t>(pattern.size())) {
    if (static_cast<size_t>(end_ - cur_) < pattern.size()) FillBuffer(pattern.size());
    std::string_view window(cur_, static_cast<size_t>(end_ - cur_));
    size_t found = window.find(pattern);
    size_t passed = found == kNone ? window.size() - pattern.size() + 1 : found;

    size_t stranger = permitted.empty() ? kNone : window.substr(0, passed).find_first_not_of(permitted);
    if (stranger != kNone) {
      cur_ += stranger;
      return std::nullopt;
    }
    cur_ += passed;
    if (found != kNone) {
      int64_t position = Tell();
      cur_ += pattern.size();
      return position;
    }
  }
  Skip(Available());
  return std::nullopt;
}

void FileStream::StepBack(int64_t count) {
  int64_t position = std::max<int64_t>(Tell() - count, 0);
  if (IsInWindow(position)) {
    cur_ = buffer_.data() + (position - windowPosition_);
  } else {
    EmptyWindow(position);
  }
}

int FileStream::PercentDone() {
  if (rangeEnd_ == rangeStart_) return -1;
  return static_cast<int>((Tell() - rangeStart_) * 100 / (rangeEnd_ - rangeStart_));
}

void CopyStreamToFile(ByteStream& stream, VELLO_File& file, int64_t count) {
  while (count != 0) {
    const auto wanted = count < 0 ? std::string_view::npos : static_cast<size_t>(count);
    const std::string_view block = stream.TakeBlock(wanted);
    if (block.empty()) return;
    file.Write(block);
    if (count > 0) count -= std::ssize(block);
  }
}

}  // namespace lark
