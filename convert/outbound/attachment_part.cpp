/*
 * Turns the enclosures of a stored message into MIME body parts. WriteAttachmentPart chooses one
 * form for the whole message from the file format and transfer encoding, then puts out a delimiter
 * line and a part for each enclosure in turn. The free writers put their header out first and then
 * move the enclosure into encoders, whose output follows it. What none of them takes goes to
 * AppleDoubleEnclosure, which decides for each file whether it becomes a data part, a header file,
 * or both in a multipart of their own.
 */
#include "convert/outbound/attachment_part.h"

#include <memory>
#include <string_view>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/binhex.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/uuencode.h"
#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/core/line_tools.h"
#include "convert/header/mail_header.h"
#include "convert/outbound/larkspire_to_internet.h"
#include "convert/outbound/part_writing.h"

namespace lark {
namespace {

MailHeader FileHeader(std::string_view subtype, const MacFileStream& enclosure, uint8_t headerCharset) {
  MailHeader header;
  header.SetContentType("application", subtype);
  SetFileName(header, enclosure.name, headerCharset);
  return header;
}

void WriteHeaderOrEmptyLine(VELLO_File& file, MailHeader& header, PartHeader wanted) {
  wanted == PartHeader::kWrite ? WritePartHeader(file, header) : file.Write("\r\n");
}

}  // namespace

void WriteUUEncodeEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure, PartHeader header) {
  if (header == PartHeader::kWrite) {
    MailHeader fields;
    fields.SetContentType("application", "uuencode");
    WritePartHeader(file, fields);
  }
  // Copied now because the next statement gives the enclosure away, while the uuencode layer
  // around it still needs the name for its first line.
  const Str255 name = enclosure->name;
  auto appleSingle = std::make_unique<AppleSingleEncoder>(std::move(enclosure), AppleForm::kSingle);
  // A uuencoded line starts with its length as a character, 32 plus the count of bytes, so 14
  // bytes give 46, a dot. SMTP takes a leading dot as its own, hence the doubling.
  WritePartBody(file, std::make_unique<UUEncoder>(std::move(appleSingle), name), DotHandling::kAdd);
}

void WriteAppleFileEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                             uint8_t headerCharset, AppleForm form, AppleFileCoding coding) {
  MailHeader fields = FileHeader("applefile", *enclosure, headerCharset);
  if (coding == AppleFileCoding::kBase64) fields.SetTransferEncoding(TransferEncoding::kBase64);
  WritePartHeader(file, fields);

  auto appleFile = std::make_unique<AppleSingleEncoder>(std::move(enclosure), form);
  if (coding == AppleFileCoding::kRaw) return CopyStreamToFile(*appleFile, file);
  // Base64 has no dot in its alphabet, so no line can need a doubled one.
  WritePartBody(file, std::make_unique<Base64Encoder>(std::move(appleFile)), DotHandling::kNone);
}

void WriteOctetStreamEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                               uint8_t headerCharset, PartHeader header) {
  MailHeader fields = FileHeader("octet-stream", *enclosure, headerCharset);
  fields.SetTransferEncoding(TransferEncoding::kUuencode);
  WriteHeaderOrEmptyLine(file, fields, header);

  const Str255 name = enclosure->name;
  // The enclosure is encoded directly, without an AppleSingle layer, and reads as its data fork;
  // the resource fork, type and creator don't reach the recipient.
  WritePartBody(file, std::make_unique<UUEncoder>(std::move(enclosure), name), DotHandling::kAdd);
}

void WriteBinHexEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure, uint8_t headerCharset,
                          PartHeader header) {
  MailHeader fields = FileHeader("mac-binhex40", *enclosure, headerCharset);
  WriteHeaderOrEmptyLine(file, fields, header);
  WritePartBody(file, std::make_unique<BinHexEncoder>(std::move(enclosure)), DotHandling::kAdd);
}

namespace {

constexpr FourCharCode kProgram = FourChars("APPL");
constexpr FourCharCode kSound = FourChars("ULAW");

}  // namespace

// The transfer encoding is settled here once, while the file format and charset are read from the
// referenced options at each Write. Any encoding but binary, uuencode included, comes out as
// base64.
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
  // Built before the branches because WriteHeaderFile uses up the enclosure, and the data part
  // comes after it.
  MailHeader dataHeader = DataPartHeader(*enclosure);
  // A file with both forks empty ends up here too, unless it is a program: its part is a header
  // with no body.
  if (!NeedsHeaderFile(*enclosure)) return WriteDataPart(dataHeader, std::move(dataFork));
  if (!dataFork) return WriteHeaderFile(std::move(enclosure));

  // The inner multipart needs a boundary that differs from the outer one, so the converter is
  // asked for its next number. RFC 1740 puts the header file ahead of the data fork.
  const std::string boundary = converter_.NextBoundary();
  WriteWrapper(*enclosure, boundary);
  WriteBoundaryLine(output_, boundary);
  WriteHeaderFile(std::move(enclosure));
  WriteBoundaryLine(output_, boundary);
  WriteDataPart(dataHeader, std::move(dataFork));
  WriteClosingBoundary(output_, boundary);
}

// The order of the tests matters. A ULAW file with 300 bytes of resources and no data needs a
// header file, because the empty data fork is noticed before the type; with 100 bytes of data it
// goes out as data alone. Under kDataForkOnly, too, a file that has nothing but resources keeps
// its header file rather than arriving empty.
bool AppleDoubleEnclosure::NeedsHeaderFile(const MacFileStream& enclosure) const {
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
  if (!dataFork) return;
  if (isRaw_) return CopyStreamToFile(*dataFork, output_);
  WritePartBody(output_, std::make_unique<Base64Encoder>(std::move(dataFork)), DotHandling::kNone, lineEnd_);
}

ContentMapping::MimeType EnclosureContentType(const ContentMapping& mapping, FourCharCode fileType,
                                              FourCharCode creator, std::string_view name) {
  const bool isKnown = fileType != kUnknownCode && creator != kUnknownCode && mapping.KnowsMacTypes();
  const size_t dot = name.rfind('.');
  // In "archive.txt.gz" the last dot counts and gives "gz"; "notes." has nothing behind its dot
  // and so counts as having no extension.
  const bool hasExtension = dot != std::string_view::npos && dot + 1 < name.size();
  if (isKnown || !hasExtension) return mapping.MimeTypeForMacType(fileType, creator);
  return mapping.MimeTypeForExtension(name.substr(dot + 1));
}

std::string FourCharCodeToHex(FourCharCode code) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string hex;
  // Goes from the top four bits down, so 0x54455854 starts with 5 and ends with 4. Leading zeros
  // stay, which keeps the result at eight digits.
  for (int shift = 28; shift >= 0; shift -= 4) hex += kDigits[code >> shift & 15];
  return hex;
}

namespace {

// The table is read when the first enclosure of all is sent, and serves for the rest of the run.
const ContentMapping& LoadContentMapping() {
  static const ContentMapping mapping(GetSupportFolder() + "\\Content.map");
  return mapping;
}

}  // namespace

void WriteAttachmentPart(LarkspireToInternet& converter, ReadLKRemote& reader, VELLO_File& output,
                         std::string_view outerBoundary, OutboundOptions options, LineEnd lineEnd) {
  const bool isForDesktopClient = options.formEncodeFlag != 0 && options.textCharset != kCharsetIso2022Jp;
  // Changes the local copy only. It has to come before headerCharset is taken below, or names in
  // the other formats would carry the old charset.
  if (isForDesktopClient) options.textCharset = kCharsetMacAscii;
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
    // BinHex outranks uuencode, but uuencode outranks the formats that are left, which then lose
    // everything but the data fork. kNoEnclosures isn't tested here and would be sent like any
    // other value; Convert doesn't call this function for it.
    if (options.fileFormat == kAppleSingleFile && isUuencoded) {
      WriteUUEncodeEnclosure(output, std::move(enclosure), PartHeader::kWrite);
    } else if (options.fileFormat == kAppleSingleFile) {
      WriteAppleFileEnclosure(output, std::move(enclosure), headerCharset, AppleForm::kSingle, coding);
    } else if (options.fileFormat == kBinHexFile) {
      WriteBinHexEnclosure(output, std::move(enclosure), headerCharset, PartHeader::kWrite);
    } else if (isUuencoded) {
      WriteOctetStreamEnclosure(output, std::move(enclosure), headerCharset, PartHeader::kWrite);
    } else {
      // The header file uses up the enclosure, so the data part reads from a second stream over
      // the same data fork.
      appleDouble.Write(std::move(enclosure), reader.GetEnclosureForks(n).data);
    }
  }
}

}  // namespace lark
