/*
 * Writes one Macintosh file to `output_` as one or two MIME parts. Write asks NeedsHeaderFile and
 * looks at the data fork, then puts out the data part alone, the header file alone, or a wrapper
 * with both between boundary lines. Everything is written in sequence, so the order of the calls
 * is the order in the message. `isRaw_` sets the coding of both parts alike.
 */
#include "convert/outbound/apple_double_enclosure.h"

#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/charset_registry.h"
#include "convert/core/file_stream.h"
#include "convert/core/line_tools.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/larkspire_to_internet.h"
#include "convert/outbound/part_writing.h"

namespace lark {
namespace {

constexpr FourCharCode kProgram = FourChars("APPL");
constexpr FourCharCode kSound = FourChars("ULAW");

}  // namespace

AppleDoubleEnclosure::AppleDoubleEnclosure(LarkspireToInternet& converter, VELLO_File& output,
                                           const ContentMapping& mapping, const OutboundOptions& options,
                                           LineEnd lineEnd)
    : converter_(converter),
      output_(output),
      mapping_(mapping),
      options_(options),
      isRaw_(TransferEncoding{options.fileEncoding} == TransferEncoding::kBinary),
      lineEnd_(lineEnd) {}

void AppleDoubleEnclosure::Write(std::unique_ptr<MacFileStream> enclosure,
                                 std::unique_ptr<ByteStream> dataFork) {
  // Made first, since WriteHeaderFile takes the enclosure away while the data part comes last.
  MailHeader dataHeader = DataPartHeader(*enclosure);
  // An empty file that is no program comes here with a null `dataFork` and becomes a part with a
  // header and no body.
  if (!NeedsHeaderFile(*enclosure)) return WriteDataPart(dataHeader, std::move(dataFork));
  if (!dataFork) return WriteHeaderFile(std::move(enclosure));

  const std::string boundary = converter_.NextBoundary();
  // Reads the file's name, so it has to come before the enclosure is moved. The header file then
  // precedes the data fork, as multipart/appledouble demands.
  WriteWrapper(*enclosure, boundary);
  WriteBoundaryLine(output_, boundary);
  WriteHeaderFile(std::move(enclosure));
  WriteBoundaryLine(output_, boundary);
  WriteDataPart(dataHeader, std::move(dataFork));
  WriteClosingBoundary(output_, boundary);
}

bool AppleDoubleEnclosure::NeedsHeaderFile(const MacFileStream& enclosure) const {
  // The order matters. A program has a header file even without a resource fork. A file with
  // nothing but a resource fork has one even under kDataForkOnly, or none of its content would go
  // out. The option and the sound type count only where both forks hold something.
  if (enclosure.fileType == kProgram) return true;
  if (enclosure.resourceForkLength == 0) return false;
  if (enclosure.dataForkLength == 0) return true;
  return options_.fileFormat != kDataForkOnly && enclosure.fileType != kSound;
}

void AppleDoubleEnclosure::WriteWrapper(const MacFileStream& enclosure, const std::string& boundary) {
  MailHeader header;
  SetMultipart(header, "appledouble", boundary);
  SetFileName(header, enclosure.name, options_.textCharset);
  WritePartHeader(output_, header, lineEnd_);
}

void AppleDoubleEnclosure::WriteHeaderFile(std::unique_ptr<MacFileStream> enclosure) {
  WriteAppleFileEnclosure(output_, std::move(enclosure), options_.textCharset, AppleForm::kDoubleHeader,
                          isRaw_ ? AppleFileCoding::kRaw : AppleFileCoding::kBase64);
}

MailHeader AppleDoubleEnclosure::DataPartHeader(const MacFileStream& enclosure) const {
  const auto mime =
      EnclosureContentType(mapping_, enclosure.fileType, enclosure.creator, enclosure.name.View());
  MailHeader header;
  header.SetTransferEncoding(isRaw_ ? TransferEncoding::kBinary : TransferEncoding::kBase64);
  header.SetContentType(mime.type, mime.subtype);
  SetFileName(header, enclosure.name, options_.textCharset);
  header.SetContentTypeParam("x-mac-creator", FourCharCodeToHex(enclosure.creator), kCharsetUsAscii);
  header.SetContentTypeParam("x-mac-type", FourCharCodeToHex(enclosure.fileType), kCharsetUsAscii);
  return header;
}

void AppleDoubleEnclosure::WriteDataPart(MailHeader& header, std::unique_ptr<ByteStream> dataFork) {
  WritePartHeader(output_, header, lineEnd_);
  // The header is already written, so an empty fork still leaves a part with type and name.
  if (!dataFork) return;
  // Raw bytes are copied unchanged, whatever `lineEnd_` says.
  if (isRaw_) return CopyStreamToFile(*dataFork, output_);
  // Base64 text has no dots, so none need doubling.
  WritePartBody(output_, std::make_unique<Base64Encoder>(std::move(dataFork)), DotHandling::kNone, lineEnd_);
}

ContentMapping::MimeType EnclosureContentType(const ContentMapping& mapping, FourCharCode fileType,
                                              FourCharCode creator, std::string_view name) {
  const bool isKnown = fileType != kUnknownCode && creator != kUnknownCode;
  const size_t dot = name.rfind('.');
  // The search runs from the end: "archive.txt.gz" gives "gz", ".txt" gives "txt", and "notes."
  // has no extension. The test for npos must come first, because npos + 1 wraps to 0.
  const bool hasExtension = dot != std::string_view::npos && dot + 1 < name.size();
  // Two known codes win over the extension. Without an extension even unknown codes are looked up.
  if (isKnown || !hasExtension) return mapping.MimeTypeForMacType(fileType, creator);
  return mapping.MimeTypeForExtension(name.substr(dot + 1));
}

std::string FourCharCodeToHex(FourCharCode code) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string hex;
  // Starts with the highest four bits and keeps leading zeros, so there are eight digits:
  // 0x0A00FF01 gives "0A00FF01".
  for (int shift = 28; shift >= 0; shift -= 4) hex += kDigits[code >> shift & 15];
  return hex;
}

}  // namespace lark
