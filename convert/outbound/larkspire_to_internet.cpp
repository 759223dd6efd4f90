#include "convert/outbound/larkspire_to_internet.h"

#include <algorithm>
#include <random>
#include <utility>

#include "convert/coders/byte_converter.h"
#include "convert/coders/charset_registry.h"
#include "convert/core/digest_text.h"
#include "convert/core/errors.h"
#include "convert/core/line_tools.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/message_text.h"
#include "convert/outbound/part_writing.h"
#include "convert/outbound/rfc822_header.h"
#include "platform/files.h"

namespace lark {
namespace {

constexpr uint8_t Code(TransferEncoding encoding) { return static_cast<uint8_t>(encoding); }

// The charset for text that goes beyond ASCII; iso-8859-1 for those that the Macintosh set has no table for.
uint8_t SendableCharset(uint8_t charset) {
  if (charset >= kCharsetIso2022Jp && charset <= kCharsetJis0208) return kCharsetIso2022Jp;
  if (charset == kCharsetUsAscii) return kCharsetLatin1;
  try {
    ConversionTableFromMac(charset);
    return charset;
  } catch (const mac_error&) {
    return kCharsetLatin1;
  }
}

// What a recipient asks for, as far as SMTP carries it and receivers can read it again.
OutboundOptions SendableOptions(OutboundOptions options) {
  const bool isUuencoded = options.fileEncoding == Code(TransferEncoding::kUuencode);
  if (isUuencoded && options.fileFormat != kAppleSingleFile && options.fileFormat != kNoEnclosures) {
    options.fileFormat = kDataForkOnly;
  }
  if (options.fileEncoding == Code(TransferEncoding::kBinary)) {
    options.fileEncoding = Code(TransferEncoding::kBase64);
  }
  if (options.textEncoding != Code(TransferEncoding::k8Bit) &&
      options.textEncoding != Code(TransferEncoding::kBase64)) {
    options.textEncoding = Code(TransferEncoding::kQuotedPrintable);
  }
  options.textCharset = SendableCharset(options.textCharset);
  return options;
}

// An identifier for a message without one: the same in all its copies and on a second try. Enclosures may be
// large and aren't read for it, so the file's name and time tell it from others with the same text.
std::string MakeMessageId(ReadLKRemote& reader, const VELLO_File& storedMessage) {
  const auto file = GetFileInfo(storedMessage.GetName().View());
  if (!file) throw mac_error(kMacFileNotFound);
  return MD5DigestToText(reader.OpenNativeStream()->ReadToEnd() + file->name +
                         std::to_string(file->lastWrite));
}

}  // namespace

LarkspireToInternet::LarkspireToInternet() : boundaryPrefix_("====") {
  std::random_device random;
  for (int digits = 0; digits < 10; ++digits) boundaryPrefix_ += static_cast<char>('0' + random() % 10);
  boundaryPrefix_ += "===";
}

void LarkspireToInternet::Convert(std::unique_ptr<FileStream> source, VELLO_File& destination,
                                  const OutboundFlags& flags, const OutboundOptions& wanted,
                                  std::string_view generator) {
  const std::string topBoundary = NextBoundary();
  OutboundOptions options = SendableOptions(wanted);

  const VELLO_File storedMessage = source->GetFile();
  ReadLKRemote reader(std::move(source));
  MessageEnvelope envelope = reader.ReadMessageInfo(options.textCharset);
  if (envelope.messageId.empty() && !envelope.isUnsend) {
    envelope.messageId = MakeMessageId(reader, storedMessage);
  }
  MailHeader header;
  WriteRfc822Header(header, envelope, flags, options.textCharset, generator);
  MessageText text(reader, envelope, options);

  const bool sendsEnclosures =
      options.fileFormat != kNoEnclosures && flags.enclosureFlag != 0 && reader.EnclosureCount() > 0;
  if (!sendsEnclosures) return text.Write(destination, header, topBoundary);

  SetMultipart(header, "mixed", topBoundary);
  WritePartHeader(destination, header);
  WriteBoundaryLine(destination, topBoundary);
  MailHeader textHeader;
  text.Write(destination, textHeader, text.HasAlternatives() ? NextBoundary() : std::string());

  WriteAttachmentPart(*this, reader, destination, topBoundary, options);
  WriteClosingBoundary(destination, topBoundary);
}

std::string LarkspireToInternet::NextBoundary() {
  constexpr size_t kDigits = 5;
  const std::string number = std::to_string(boundaryCounter_++);
  return boundaryPrefix_ + std::string(kDigits - std::min(kDigits, number.size()), '0') + number;
}

}  // namespace lark
