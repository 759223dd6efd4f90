#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/coders/apple_single.h"
#include "convert/coders/content_mapping.h"
#include "convert/core/byte_stream.h"
#include "convert/core/conversion_params.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/four_char_code.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/header/mail_header.h"

namespace lark {

// Each of these writes one enclosure as a whole body part, without the delimiter lines around it. The
// charset is that of the message's header texts.

// Without its header a part begins with the empty line that would end it.
enum class PartHeader { kLeaveOut = 0, kWrite = 1 };

enum class AppleFileCoding {
  kBase64 = 0,
  kRaw = 1,  // only for files that don't go through SMTP: nothing guards the dots and line ends
};

// The whole file as uuencoded AppleSingle. Without its header this part begins with no empty line either.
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

class LarkspireToInternet;

// Writes enclosures in the manner of RFC 1740. The data fork goes out under a MIME type of its own, which
// every mail program understands. What else a Macintosh file has is a second part, and both are then wrapped
// in a multipart/appledouble; a file that has only one of the two is that part alone.
class AppleDoubleEnclosure {
 public:
  // The converter names the boundaries. All arguments must outlive the object.
  AppleDoubleEnclosure(LarkspireToInternet& converter, VELLO_File& output, const ContentMapping& mapping,
                       const OutboundOptions& options, LineEnd lineEnd);

  // `dataFork` is a stream of its own over the data fork; null when that is empty.
  void Write(std::unique_ptr<MacFileStream> enclosure, std::unique_ptr<ByteStream> dataFork);

 private:
  bool NeedsHeaderFile(const MacFileStream& enclosure) const;
  void WriteWrapper(const MacFileStream& enclosure, const std::string& boundary);
  void WriteHeaderFile(std::unique_ptr<MacFileStream> enclosure);
  MailHeader DataPartHeader(const MacFileStream& enclosure) const;
  void WriteDataPart(MailHeader& header, std::unique_ptr<ByteStream> dataFork);

  LarkspireToInternet& converter_;
  VELLO_File& output_;
  const ContentMapping& mapping_;
  const OutboundOptions& options_;
  const bool isRaw_;
  const LineEnd lineEnd_;
};

// What Macintosh type and creator tell about a file. When one of them isn't known, its extension decides.
ContentMapping::MimeType EnclosureContentType(const ContentMapping& mapping, FourCharCode fileType,
                                              FourCharCode creator, std::string_view name);

// "TEXT" gives "54455854".
std::string FourCharCodeToHex(FourCharCode code);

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
                         std::string_view outerBoundary, OutboundOptions options,
                         LineEnd lineEnd = LineEnd::kCrLf);

}  // namespace lark
