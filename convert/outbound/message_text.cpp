#include "convert/outbound/message_text.h"

#include "convert/coders/charset_registry.h"
#include "convert/core/line_tools.h"
#include "convert/outbound/part_writing.h"
#include "convert/outbound/text_parts.h"

namespace lark {

MessageText::MessageText(ReadLKRemote& reader, const MessageEnvelope& envelope,
                         const OutboundOptions& options)
    : reader_(reader), options_(options), sendsNative_(options.formEncodeFlag != 0) {
  // The native copy lacks the styled text: its readers take that from the HTML.
  if (envelope.hasStyledText && (options.textFormatFlag != 0 || sendsNative_)) {
    styledText_ = reader.OpenStyledText();
  }
  if (IsSevenBitText(*OpenPlainBody())) {
    options_.textCharset = kCharsetUsAscii;
    options_.textEncoding = static_cast<uint8_t>(TransferEncoding::kQuotedPrintable);
  }
}

void MessageText::Write(VELLO_File& file, MailHeader& header, const std::string& boundary) {
  if (!HasAlternatives()) return WritePlain(file, header);

  SetMultipart(header, "alternative", boundary);
  WritePartHeader(file, header);
  // Programs show the last form that they know, and look for the HTML right before the native copy.
  WriteBoundaryLine(file, boundary);
  MailHeader plainHeader;
  WritePlain(file, plainHeader);
  if (styledText_) {
    WriteBoundaryLine(file, boundary);
    auto formText = sendsNative_ ? std::make_unique<ByteStream>() : OpenFormText(reader_);
    WriteTextHtmlPart(file, std::move(formText), OpenBodyText(reader_, false), std::move(styledText_),
                      options_);
  }
  if (sendsNative_) {
    WriteBoundaryLine(file, boundary);
    WriteNativePart(file, reader_.OpenNativeStream());
  }
  WriteClosingBoundary(file, boundary);
}

// A form that doesn't travel along is part of the text.
std::unique_ptr<ByteStream> MessageText::OpenPlainBody() { return OpenBodyText(reader_, !sendsNative_); }

void MessageText::WritePlain(VELLO_File& file, MailHeader& header) {
  WriteTextPlainPart(file, OpenPlainBody(), options_, header);
}

}  // namespace lark
