/*
 * Gathers converted parts in one RtfDocument, made by the first Convert. The font and colour
 * tables can grow with each part, yet RTF wants them before the text; so the body waits until
 * WriteDocument writes the tables, then the body, and drops the document.
 */
#include "convert/coders/text_to_rtf.h"

#include <utility>

#include "convert/coders/rtf_document.h"

namespace lark {

void TextAttributes::SetFontName(std::string_view name) {
  const bool isDefault = name.empty() || EqualNoCase(name, kDefaultFont);
  fontName_ = isDefault ? kDefaultFont : name;
}

TextToRtf::TextToRtf(ByteOStream& output, TextAttributes attributes)
    : output_(output), attributes_(std::move(attributes)) {}

bool TextToRtf::Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) {
  if (!document_) {
    document_ = std::make_unique<RtfDocument>();
    // The first font added is number 0, to which \deff0 and the opening \f0 of the document refer.
    document_->tables.AddFont(attributes_.GetFontName(), charsetCode);
  }
  const bool isFirstPart = !std::exchange(started_, true);
  switch (format) {
    case TextFormat::kHtml:
      styled_ = true;
      return ConvertHtml(input, charsetCode, isFirstPart, *document_);
    case TextFormat::kEnriched:
      styled_ = true;
      // The blank behind \pard ends the control word, since text may follow at once. Plain text
      // needs none, because its \cf comes next.
      if (!isFirstPart) document_->body.PutControl("\\par \\pard ");
      return ConvertEnriched(input, charsetCode, *document_);
    case TextFormat::kPlain:
      if (!isFirstPart) document_->body.PutControl("\\par \\pard");
      return ConvertPlain(input, charsetCode);
  }
  return false;
}

bool TextToRtf::ConvertPlain(ByteIStream& input, uint8_t charsetCode) {
  RtfBody& body = document_->body;
  body.PutControl("\\cf", 0);
  // \fs counts half points, so 12 points are written as 24.
  body.PutControl("\\fs", 2 * FontSpec().pointSize);
  body.PutControl("\\f", document_->tables.AddFont(attributes_.GetFontName(), charsetCode));
  uint8_t byte;
  while (input.GetChar(byte)) {
    if (byte == '\r') {
      body.PutControl("\\par ");
    } else {
      body.PutChar(byte);
    }
    // The run goes to the body in one call and skips the test for CR above.
    body.PutPlainText(input.TakePlainText());
  }
  return true;
}

void TextToRtf::WriteDocument() {
  if (document_) {
    HtmlWriter head(output_);
    head.WriteHtmlString("{\\rtf1\\ansi\\deff0 ");
    document_->tables.Write(head);
    head.WriteHtmlString("\\plain\\f0 ");
    document_->body.CopyTo(output_);
    output_.PutChar('}');
    // A second call finds no document and only flushes.
    document_.reset();
  }
  output_.Flush();
}

}  // namespace lark
