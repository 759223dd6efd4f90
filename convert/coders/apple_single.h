#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "convert/core/mac_file_stream.h"
#include "convert/core/vello_file.h"
#include "platform/clock.h"

namespace lark {

// AppleSingle keeps a whole Macintosh file in one sequence of bytes, AppleDouble all but its data fork. Both
// begin with a header and a table of entries; all numbers are big-endian.

// Dates are signed seconds from the start of the year 2000, local time.
inline int64_t AppleSingleBaseTime() { return FromLocalTime({.year = 2000, .month = 1, .day = 1}); }

struct EntryDescriptor;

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
  void ReadDates(ByteStream& source, uint32_t length);
  void ReadFinderInfo(ByteStream& source, uint32_t length);

  std::optional<ScratchFile> dataWorkFile_;
  std::optional<ScratchFile> resourceWorkFile_;
};

enum class AppleForm {
  kSingle = 0,        // the whole file
  kDoubleHeader = 1,  // the part of an AppleDouble pair that goes with the data fork
};

// Gives a Macintosh file in AppleSingle form. It can be read once.
class AppleSingleEncoder : public ByteStream {
 public:
  AppleSingleEncoder(std::unique_ptr<MacFileStream> file, AppleForm form);

  void Reset() override {}

 protected:
  bool Refill() override;

 private:
  std::string MakeHeader(AppleForm form) const;
  void SwitchToResourceFork();

  std::unique_ptr<MacFileStream> file_;
  std::string header_;
  bool onResourceFork_ = false;
};

}  // namespace lark
