#include "convert/outbound/message_text.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/byte_converter.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/html_text.h"
#include "convert/coders/japanese_text.h"
#include "convert/coders/line_break_stream.h"
#include "convert/coders/quoted_printable.h"
#include "convert/coders/styled_to_html.h"
#include "convert/core/byte_filter.h"
#include "convert/core/char_ports.h"
#include "convert/core/line_tools.h"
#include "convert/core/memory_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/form_field_cursor.h"
#include "convert/outbound/part_writing.h"

namespace lark {
namespace {

constexpr uint16_t kUnbroken = 32767;

// Whether a line is longer than servers must let through.
bool HasTooLongLines(ByteStream& text) {
  constexpr size_t kLongestLine = 998;
  size_t length = 0;
  for (std::string_view block; !(block = text.TakeBlock()).empty();) {
    for (size_t end; (end = block.find('\r')) != block.npos; block.remove_prefix(end + 1)) {
      if (length + end > kLongestLine) return true;
      length = 0;
    }
    length += block.size();
  }
  return length > kLongestLine;
}

// The text is in its charset. Lines that are too long to go out as they are get encoded.
void WriteTextPart(VELLO_File& file, MailHeader& header, std::string_view subtype, std::string_view charset,
                   std::unique_ptr<ByteStream> text, TransferEncoding encoding) {
  if (encoding == TransferEncoding::k8Bit) {
    if (HasTooLongLines(*text)) encoding = TransferEncoding::kQuotedPrintable;
    text->Reset();
  }
  header.SetContentType("text", subtype);
  header.SetContentTypeParam("charset", charset, kCharsetUsAscii);
  header.SetTransferEncoding(encoding);
  WritePartHeader(file, header);

  if (encoding == TransferEncoding::kBase64) {
    // The receiver gets what was encoded, so the line ends must be those of mail before that.
    auto lines = std::make_unique<CRLFConverter>(std::move(text), LineEnd::kCrLf);
    return WritePartBody(file, std::make_unique<Base64Encoder>(std::move(lines)), DotHandling::kNone);
  }
  if (encoding == TransferEncoding::kQuotedPrintable) text = std::make_unique<QPEncoder>(std::move(text));
  WritePartBody(file, std::move(text), DotHandling::kAdd);
}

std::unique_ptr<ByteStream> FromMac(std::unique_ptr<ByteStream> text, uint8_t charset) {
  if (charset == kCharsetIso2022Jp) return std::make_unique<MacToISO2022JP>(std::move(text));
  return std::make_unique<ByteConverter>(std::move(text), ConversionTableFromMac(charset), Unmapped::kDrop);
}

// Macintosh text for an RTF or HTML document, which holds Windows-1252. Japanese text stays Shift-JIS until
// the document is complete.
std::unique_ptr<ByteStream> ForStyledText(std::unique_ptr<ByteStream> text, uint8_t charset) {
  return charset == kCharsetIso2022Jp ? std::move(text) : FromMac(std::move(text), kCharsetLatin1);
}

// The RTF document that begins with a plain text.
std::unique_ptr<ByteStream> PutInFront(std::unique_ptr<ByteStream> text, std::unique_ptr<ByteStream> rtf) {
  std::string start(1, static_cast<char>(rtf->GetByte()));
  while (!text->AtEnd()) {
    const char byte = static_cast<char>(text->GetByte());
    if (std::string_view("\\{}").find(byte) != std::string_view::npos) start += '\\';
    byte == '\r' ? start += "\\par " : start += byte;
  }
  return std::make_unique<ConcatStream>(std::make_unique<ByteBuffer>(std::move(start)), std::move(rtf));
}

void WritePlainTextAsHtml(std::unique_ptr<ByteStream> text, ByteOStream& output, uint8_t charset) {
  text = ForStyledText(std::move(text), charset);
  HtmlWriter html(output, charset);
  html.WriteHtmlString("<HTML><HEAD></HEAD><BODY>");
  while (!text->AtEnd()) {
    const uint8_t byte = text->GetByte();
    if (byte != '\r') {
      html.WriteHtmlChar(byte);
      continue;
    }
    html.WriteUncounted("\r\n");
    html.WriteHtmlString("<BR>");
    html.ResetColumn();
  }
  html.WriteHtmlString("</BODY></HTML>");
}

void WriteHtmlDocument(VELLO_File& document, std::unique_ptr<ByteStream> formText,
                       std::unique_ptr<ByteStream> body, std::unique_ptr<ByteStream> styledText,
                       uint8_t charset) {
  const bool isRtf = !styledText->AtEnd() && styledText->PeekByte() == '{';
  if (isRtf) styledText = PutInFront(ForStyledText(std::move(formText), charset), std::move(styledText));
  VelloConvertorStream ports(*styledText, document);
  if (isRtf) {
    WriteStyledTextAsHtml(ports, ports, charset);
  } else {
    WritePlainTextAsHtml(std::make_unique<ConcatStream>(std::move(formText), std::move(body)), ports,
                         charset);
  }
  ports.Flush();
}

// Beyond ASCII a document has nothing but the no-break space of the iso-8859 sets, or Japanese text.
uint8_t HtmlCharset(uint8_t textCharset) {
  return textCharset == kCharsetIso2022Jp ? kCharsetIso2022Jp : kCharsetLatin1;
}

// What is filled in on the form of a stored message, as plain text in the Macintosh set. Such a stream must
// be gone before the next one is opened, and before the reader.
std::unique_ptr<ByteStream> OpenFormText(ReadLKRemote& reader) {
  FormFieldCursor* fields = reader.GetFormFields();
  if (!fields) return std::make_unique<ByteStream>();
  fields->Rewind();
  return std::make_unique<FormFieldsStream>(*fields);
}

// The text of the message itself; with `formFields`, that of its form stands in front.
std::unique_ptr<ByteStream> OpenBodyText(ReadLKRemote& reader, bool formFields) {
  const int itemCount = reader.FormItemCount();
  std::unique_ptr<ByteStream> body =
      itemCount > 0 ? reader.OpenNthItem(itemCount) : std::make_unique<ByteStream>();
  if (!formFields) return body;
  return std::make_unique<ConcatStream>(OpenFormText(reader), std::move(body));
}

// Reads on to the first byte beyond ASCII, or to the end.
bool IsSevenBitText(ByteStream& text) {
  for (std::string_view block; !(block = text.TakeBlock()).empty();) {
    if (!IsAscii(block)) return false;
  }
  return true;
}

// The forms in which the text of a message may go out, each a whole body part. The options have values that
// can be sent.

// Completes the header that it is given: the text may be all that a message has.
void WriteTextPlainPart(VELLO_File& file, std::unique_ptr<ByteStream> body, const OutboundOptions& options,
                        MailHeader& header) {
  if (options.wrapColumn > 0 && options.wrapColumn < kUnbroken) {
    body = std::make_unique<LineBreakStream>(std::move(body), static_cast<int16_t>(options.wrapColumn));
  }
  // A stored text is small enough to be held.
  std::string text = FromMac(std::move(body), options.textCharset)->ReadToEnd();
  const std::string_view charset = CharsetNameForText(options.textCharset, text);
  WriteTextPart(file, header, "plain", charset, std::make_unique<ByteBuffer>(std::move(text)),
                TransferEncoding{options.textEncoding});
}

// The form's text stands in front. The body takes the place of a styled text that isn't RTF.
void WriteTextHtmlPart(VELLO_File& file, std::unique_ptr<ByteStream> formText,
                       std::unique_ptr<ByteStream> body, std::unique_ptr<ByteStream> styledText,
                       const OutboundOptions& options) {
  const uint8_t charset = HtmlCharset(options.textCharset);
  ScratchFile document;
  WriteHtmlDocument(document.GetFile(), std::move(formText), std::move(body), std::move(styledText), charset);
  std::unique_ptr<ByteStream> html =
      std::make_unique<CRLFConverter>(std::make_unique<FileStream>(document.GetFile()), LineEnd::kCr);
  if (charset == kCharsetIso2022Jp) html = std::make_unique<MacToISO2022JP>(std::move(html));
  MailHeader header;
  WriteTextPart(file, header, "html", CharsetNameFromCode(charset), std::move(html),
                TransferEncoding{options.textEncoding});
}

// The stored message itself, for other users of the desktop client.
void WriteNativePart(VELLO_File& file, std::unique_ptr<ByteStream> storedMessage) {
  MailHeader header;
  header.SetContentType("application", "larkspire");
  header.SetTransferEncoding(TransferEncoding::kBase64);
  WritePartHeader(file, header);
  WritePartBody(file, std::make_unique<Base64Encoder>(std::move(storedMessage)), DotHandling::kNone);
}

}  // namespace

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
