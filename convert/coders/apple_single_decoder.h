#pragma once

#include <memory>
#include <optional>

#include "convert/coders/apple_single_format.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/scratch_file.h"

namespace lark {

// Reads a file in AppleSingle form, or the header part of an AppleDouble pair, whose data fork is then empty.
//
// All but the last entry is read at once. A fork that other entries follow waits in a work file, which goes
// with the decoder.
class AppleSingleDecoder : public MacFileStream {
 public:
  // vello_failure {-1, 'Strm'} when the source holds something else, or a header that can't be right. Entries
  // that end early keep what is there.
  explicit AppleSingleDecoder(std::unique_ptr<ByteStream> source);

 private:
  void ReadEntry(std::unique_ptr<ByteStream>& source, const EntryDescriptor& entry, bool isLast);
  void ReadName(ByteStream& source, uint32_t length);
  void ReadDates(ByteStream& source);
  void ReadFinderInfo(ByteStream& source, uint32_t length);

  std::optional<ScratchFile> dataWorkFile_;
  std::optional<ScratchFile> resourceWorkFile_;
};

}  // namespace lark
