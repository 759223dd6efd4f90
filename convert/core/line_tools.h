#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// These step over the raw text of a message, whose lines end in CR LF, CR or LF. The end of the data is no
// failure.

// Goes behind the first empty line, or to the end. A line end that comes first ends the line before it, and
// makes no empty one.
void SkipPastBlankLine(ByteStream& stream);
// One line end, when it comes next; tells whether it did.
bool SkipLineEnd(ByteStream& stream);
// Blanks and tabs.
void SkipBlanks(ByteStream& stream);
void SkipRestOfLine(ByteStream& stream);
// Tells whether "--" came next. A single dash is consumed too.
bool ConsumeDoubleDash(ByteStream& stream);

// A delimiter line of one of the multiparts around a place. Their boundaries are given from the outermost on.
struct BoundaryLine {
  int64_t position = 0;  // of the CR LF before the delimiter: the part before ends here
  size_t level = 0;      // of its multipart: 1 for the outermost, 0 when there is no delimiter line
  bool morePartsFollow = false;
};

// Searches forward for a delimiter line, the one at the present position included, and leaves the stream at
// that line's end. Without one, the stream and the position are at the end of the data.
BoundaryLine FindBoundaryLine(FileStream& stream, std::span<const std::string> boundaries);
// The level of the line's multipart. A boundary that merely begins another one doesn't count.
size_t LevelOfBoundaryLine(std::string_view line, std::span<const std::string> boundaries);

// The delimiter lines of a multipart body: between two parts, before the first one, after the last one. A
// boundary that makes the line longer than 255 bytes throws vello_failure {1, 'StrE'}.
void WriteBoundaryLine(VELLO_File& file, std::string_view boundary);
void WriteFirstBoundaryLine(VELLO_File& file, std::string_view boundary);
void WriteClosingBoundary(VELLO_File& file, std::string_view boundary);

// Where an encoded file lies in a text, as positions of the file that the text is read from.
struct EncodedBlock {
  int64_t begin;
  int64_t end;  // one past its last byte
};

}  // namespace lark
