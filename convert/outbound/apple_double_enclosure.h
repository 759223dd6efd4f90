#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/coders/content_mapping.h"
#include "convert/core/byte_stream.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/four_char_code.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/outbound_options.h"
#include "convert/core/vello_file.h"
#include "convert/header/mail_header.h"
#include "convert/outbound/enclosure_part_writers.h"

namespace lark {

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

}  // namespace lark
