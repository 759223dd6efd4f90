#include "convert/outbound/part_writing.h"

#include <utility>

#include "convert/coders/charset_registry.h"
#include "convert/core/file_stream.h"

namespace lark {

void SetMultipart(MailHeader& header, std::string_view subtype, const std::string& boundary) {
  header.SetContentType("multipart", subtype);
  header.SetContentTypeParam("boundary", boundary, kCharsetUsAscii);
}

void WritePartHeader(VELLO_File& file, MailHeader& header, LineEnd lineEnd) {
  WritePartBody(file, header.Write(), DotHandling::kNone, lineEnd);
}

void WritePartBody(VELLO_File& file, std::unique_ptr<ByteStream> body, DotHandling dots, LineEnd lineEnd) {
  CRLFConverter lines(std::move(body), lineEnd, dots);
  CopyStreamToFile(lines, file);
}

}  // namespace lark
