/*
 * Writes a single Macintosh enclosure as one MIME body part: as an AppleSingle or AppleDouble
 * header file, as uuencoded AppleSingle, as its uuencoded data fork, or as BinHex. Each writer
 * puts the header, or what stands for it, into the file first, then hands the enclosure to its
 * encoders and sends their output behind it. The enclosure is given up on the way, so anything
 * needed from it is read beforehand.
 */
#include "convert/outbound/enclosure_part_writers.h"

#include <string_view>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/binhex_text.h"
#include "convert/coders/uuencode.h"
#include "convert/core/file_stream.h"
#include "convert/header/mail_header.h"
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
  // The uuencode layer puts the name in its "begin" line, and the enclosure is out of reach after
  // the move below.
  const Str255 name = enclosure->name;
  auto appleSingle = std::make_unique<AppleSingleEncoder>(std::move(enclosure), AppleForm::kSingle);
  // Dots need doubling here, as a uuencoded line of 14 bytes opens with character 32 + 14 = 46, a
  // dot.
  WritePartBody(file, std::make_unique<UUEncoder>(std::move(appleSingle), name), DotHandling::kAdd);
}

void WriteAppleFileEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                             uint8_t headerCharset, AppleForm form, AppleFileCoding coding) {
  MailHeader fields = FileHeader("applefile", *enclosure, headerCharset);
  // Raw bytes go out with no transfer encoding named.
  if (coding == AppleFileCoding::kBase64) fields.SetTransferEncoding(TransferEncoding::kBase64);
  WritePartHeader(file, fields);

  auto appleFile = std::make_unique<AppleSingleEncoder>(std::move(enclosure), form);
  if (coding == AppleFileCoding::kRaw) return CopyStreamToFile(*appleFile, file);
  // Base64 text has no dots to double.
  WritePartBody(file, std::make_unique<Base64Encoder>(std::move(appleFile)), DotHandling::kNone);
}

void WriteOctetStreamEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure,
                               uint8_t headerCharset, PartHeader header) {
  MailHeader fields = FileHeader("octet-stream", *enclosure, headerCharset);
  fields.SetTransferEncoding(TransferEncoding::kUuencode);
  WriteHeaderOrEmptyLine(file, fields, header);

  const Str255 name = enclosure->name;
  // Without an AppleSingle layer the encoder gets just the data fork.
  WritePartBody(file, std::make_unique<UUEncoder>(std::move(enclosure), name), DotHandling::kAdd);
}

void WriteBinHexEnclosure(VELLO_File& file, std::unique_ptr<MacFileStream> enclosure, uint8_t headerCharset,
                          PartHeader header) {
  MailHeader fields = FileHeader("mac-binhex40", *enclosure, headerCharset);
  WriteHeaderOrEmptyLine(file, fields, header);
  WritePartBody(file, std::make_unique<BinHexEncoder>(std::move(enclosure)), DotHandling::kAdd);
}

}  // namespace lark
