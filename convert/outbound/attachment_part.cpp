#include "convert/outbound/attachment_part.h"

#include <memory>
#include <utility>

#include "convert/core/conversion_params.h"
#include "convert/core/line_tools.h"
#include "convert/outbound/apple_double_enclosure.h"
#include "convert/outbound/enclosure_part_writers.h"

namespace lark {
namespace {

// The table is read when the first enclosure of all is sent, and serves for the rest of the run.
const ContentMapping& LoadContentMapping() {
  Str255 path(GetSupportFolder());
  path.Append("\\");
  path.Append("Content.map");
  static const ContentMapping mapping(path.View());
  return mapping;
}

}  // namespace

void WriteAttachmentPart(LarkspireToInternet& converter, ReadLKRemote& reader, VELLO_File& output,
                         std::string_view outerBoundary, const OutboundOptions& options, LineEnd lineEnd) {
  AppleDoubleEnclosure appleDouble(converter, output, LoadContentMapping(), options, lineEnd);
  const TransferEncoding encoding{options.fileEncoding};
  const AppleFileCoding coding =
      encoding == TransferEncoding::kBinary ? AppleFileCoding::kRaw : AppleFileCoding::kBase64;
  const bool isUuencoded = encoding == TransferEncoding::kUuencode;
  const uint8_t headerCharset = options.textCharset;

  const int count = reader.EnclosureCount();
  for (int n = 1; n <= count; ++n) {
    WriteBoundaryLine(output, outerBoundary);
    std::unique_ptr<MacFileStream> enclosure = reader.OpenEnclosure(n);
    if (options.fileFormat == kAppleSingleFile && isUuencoded) {
      WriteUUEncodeEnclosure(output, std::move(enclosure), PartHeader::kWrite);
    } else if (options.fileFormat == kAppleSingleFile) {
      WriteAppleFileEnclosure(output, std::move(enclosure), headerCharset, AppleForm::kSingle, coding);
    } else if (options.fileFormat == kBinHexFile) {
      WriteBinHexEnclosure(output, std::move(enclosure), headerCharset, PartHeader::kWrite);
    } else if (isUuencoded) {
      WriteOctetStreamEnclosure(output, std::move(enclosure), headerCharset, PartHeader::kWrite);
    } else {
      appleDouble.Write(std::move(enclosure), reader.GetEnclosureForks(n).data);
    }
  }
}

}  // namespace lark
