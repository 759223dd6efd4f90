/*
 * Serves two forks one after the other through a single window. forkRemaining_ limits what each
 * refill may take, so a fork ends at its length even when its source goes on.
 */
#include "convert/core/mac_file_stream.h"

#include <algorithm>

#include "convert/core/file_stream.h"
#include "platform/clock.h"

namespace lark {

MacFileStream::MacFileStream()
    : name("Untitled"), creationTime(UnixSeconds()), modificationTime(creationTime) {}

MacFileStream::MacFileStream(std::unique_ptr<ByteStream> dataFork, int64_t dataLength,
                             std::unique_ptr<ByteStream> resourceFork, int64_t resourceLength)
    : MacFileStream() {
  forkStream_ = std::move(dataFork);
  resourceStream_ = std::move(resourceFork);
  dataForkLength = dataLength;
  resourceForkLength = resourceLength;
  // The lengths must be set first, because StartFork copies one of them into forkRemaining_.
  StartFork(false);
}

void MacFileStream::StartFork(bool resourceFork) {
  onResourceFork_ = resourceFork;
  forkRemaining_ = resourceFork ? resourceForkLength : dataForkLength;
  DropWindow();
}

bool MacFileStream::RefillFrom(ByteStream& source) {
  std::string_view block = source.TakeBlock(static_cast<size_t>(std::max<int64_t>(forkRemaining_, 0)));
  forkRemaining_ -= static_cast<int64_t>(block.size());
  SetWindow(block);
  return !block.empty();
}

bool MacFileStream::Refill() { return forkStream_ && RefillFrom(*forkStream_); }

void MacFileStream::SwitchToResourceFork() {
  if (resourceStream_) {
    forkStream_ = std::move(resourceStream_);
  } else if (forkStream_) {
    // forkRemaining_ leaves out bytes already shown in the window, which have left the source:
    // with 4 of 8 shown, 4 are skipped and the resource fork comes next.
    forkStream_->Skip(forkRemaining_);
  }
  StartFork(true);
}

void CopyBothForksToFile(MacFileStream& stream, VELLO_File& file) {
  CopyStreamToFile(stream, file);
  stream.SwitchToResourceFork();
  CopyStreamToFile(stream, file);
}

}  // namespace lark
