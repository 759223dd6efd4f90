#pragma once

#include <cstdint>
#include <string_view>

#include "convert/core/crlf_converter.h"
#include "convert/core/outbound_options.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/read_lk_remote.h"

namespace lark {

class LarkspireToInternet;

// The values of OutboundOptions::fileFormat. Others count as AppleDouble.
enum EnclosureFormat : uint8_t {
  kNoEnclosures = 0,
  kDataForkOnly = 1,
  kAppleSingleFile = 2,
  kAppleDoublePair = 3,
  kBinHexFile = 4,
};

// Writes every enclosure of a stored message as a part of the multipart body with the given boundary, each
// behind its delimiter line. The closing delimiter is left to the caller.
//
// Enclosures go out in the format and the transfer encoding of the options, whose charset tags their names.
// Only "binary", which SMTP doesn't bear, leaves the bytes of a file as they are.
void WriteAttachmentPart(LarkspireToInternet& converter, ReadLKRemote& reader, VELLO_File& output,
                         std::string_view outerBoundary, const OutboundOptions& options,
                         LineEnd lineEnd = LineEnd::kCrLf);

}  // namespace lark
