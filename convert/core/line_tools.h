#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// Steps over the raw text of a message, whose lines end in CR LF, CR or LF. The end of the data ends each of
// them quietly.

// To behind the first empty line, or to the end. The line end that the stream may stand at only ends its
// line.
void SkipPastBlankLine(ByteStream& stream);
// One line end, when it comes next; tells whether it did.
bool SkipLineEnd(ByteStream& stream);
// Blanks and tabs.
void SkipBlanks(ByteStream& stream);
void SkipRestOfLine(ByteStream& stream);
// Tells whether "--" came next. A single dash is consumed too.
bool ConsumeDoubleDash(ByteStream& stream);

struct BoundaryLine {
  int64_t position;  // of the CR LF before the delimiter: the part before ends here
  bool morePartsFollow;
};

// Searches forward for a delimiter line of a multipart body, the one at the present position included, and
// leaves the stream at that line's end. A boundary that merely begins another one doesn't count. Without a
// delimiter line the stream stands at its end.
std::optional<BoundaryLine> FindBoundaryLine(FileStream& stream, std::string_view boundary);

// The delimiter lines of a multipart body: between two parts, before the first one, after the last one. A
// boundary that makes the line longer than 255 bytes throws vello_failure {1, 'StrE'}.
void WriteBoundaryLine(VELLO_File& file, std::string_view boundary);
void WriteFirstBoundaryLine(VELLO_File& file, std::string_view boundary);
void WriteClosingBoundary(VELLO_File& file, std::string_view boundary);

}  // namespace lark
