#pragma once

#include <cstdint>
#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/core/four_char_code.h"
#include "convert/core/str255.h"
#include "convert/core/vello_file.h"

namespace lark {

// One Macintosh file on its way between two formats: name, type, dates, and two forks that are read one after
// the other. The stream ends with the data fork; SwitchToResourceFork goes on with the other.
class MacFileStream : public ByteStream {
 public:
  MacFileStream();
  // Each fork ends after its length at the latest. Either stream may be missing; one that holds the data fork
  // followed by the resource fork serves both.
  MacFileStream(std::unique_ptr<ByteStream> dataFork, int64_t dataLength,
                std::unique_ptr<ByteStream> resourceFork, int64_t resourceLength);

  // Skips what is left of the data fork. Called at most once.
  virtual void SwitchToResourceFork();

  // A file is read once.
  void Reset() override {}

  // What is known of the file; read and set directly.
  Str255 name;  // "Untitled"
  FourCharCode fileType = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  uint16_t finderFlags = 0;
  int16_t locationV = 0;
  int16_t locationH = 0;
  int16_t folder = 0;
  int64_t creationTime;      // Unix seconds
  int64_t modificationTime;  // Unix seconds
  int64_t dataForkLength = 0;
  int64_t resourceForkLength = 0;

 protected:
  bool Refill() override;

  // Shows the next bytes of `source`, up to the end of the current fork. For decoders that keep their forks
  // elsewhere.
  bool RefillFrom(ByteStream& source);
  void StartFork(bool resourceFork);

  std::unique_ptr<ByteStream> forkStream_;      // of the current fork
  std::unique_ptr<ByteStream> resourceStream_;  // until the switch; none when one stream holds both forks
  bool onResourceFork_ = false;
  int64_t forkRemaining_ = 0;  // bytes of the current fork that no window has shown yet
};

// Writes the data fork and right behind it the resource fork.
void CopyBothForksToFile(MacFileStream& stream, VELLO_File& file);

}  // namespace lark
