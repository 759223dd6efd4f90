#pragma once

#include <cstdint>
#include <memory>

#include "convert/coders/apple_single_encoder.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// Each of these writes one enclosure as a whole body part, without the delimiter lines around it. The
// charset is that of the message's header texts.

// Without its header a part begins with the empty line that would end it.
enum class PartHeader { kLeaveOut = 0, kWrite = 1 };

enum class AppleFileCoding {
  kBase64 = 0,
  kRaw = 1,  // only for files that don't go through SMTP: nothing guards the dots and line ends
};

// The whole file as uuencoded AppleSingle. Left out, the header leaves no empty line here.
void WriteUUEncodeEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure, PartHeader header);

// The whole file, or all of it but the data fork.
void WriteAppleFileEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                             uint8_t headerCharset, AppleForm form, AppleFileCoding coding);

// The data fork alone, uuencoded.
void WriteOctetStreamEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                               uint8_t headerCharset, PartHeader header);

// The whole file in BinHex 4.0.
void WriteBinHexEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure, uint8_t headerCharset,
                          PartHeader header);

}  // namespace lark
