/*
 * Picks the texts of the message body out of a part tree and offers them to a sink.
 * CollectBodyParts walks the tree in depth and HandleBodyPart decides about each part. A part's
 * decodedStream shows what is left to do: a text that was taken in full loses it, while a refused
 * text or a file keeps it for later use. Once a part in the client's own format has moved to
 * desktopMessage, the parts after it are left alone.
 */
#include <algorithm>

#include "convert/coders/japanese_text.h"
#include "convert/coders/latin1_text.h"
#include "convert/core/char_ports.h"
#include "convert/core/crlf_converter.h"
#include "convert/mime/borrowed_stream.h"
#include "convert/mime/current_text_part.h"
#include "convert/mime/mail_part.h"

namespace lark {
namespace {

struct TextKind {
  TextFormat format;
  LineEnd lineEnd;
  std::string_view extension;  // of a text that becomes a file
};

TextKind KindOfText(std::string_view subtype) {
  if (subtype == "html") return {TextFormat::kHtml, LineEnd::kCrLf, ".htm"};
  if (subtype == "enriched") return {TextFormat::kEnriched, LineEnd::kCrLf, ".etf"};
  return {TextFormat::kPlain, LineEnd::kCr, ".txt"};
}

// Charsets that no table here reads: unknown ones, and those of the iso-8859 family that aren't Latin.
bool IsForeign(uint8_t charset) {
  return charset == kCharsetUnknown || (charset > kCharsetLatin4 && charset < kCharsetLatin5);
}

// The check reads from the stream, so it must be reset before the text is read again.
bool IsAllAscii(ByteStream& text) { return DetectJapaneseEncoding(text) == kCharsetUsAscii; }

}  // namespace

void CMailPart::CollectBodyParts(TextToLkStyled& sink, uint8_t& bodyCharset,
                                 std::unique_ptr<ByteStream>& desktopMessage) {
  for (auto& child : children) {
    if (child->children.empty()) {
      // Inside an AppleDouble pair a text is the data of a file, so it isn't offered.
      child->HandleBodyPart(sink, bodyCharset, desktopMessage, subtype == "appledouble");
    } else {
      child->CollectBodyParts(sink, bodyCharset, desktopMessage);
    }
  }
  // Handles a message that consists of a single part, for which the loop has nothing to do.
  if (type != "multipart") HandleBodyPart(sink, bodyCharset, desktopMessage, false);
}

void CMailPart::HandleBodyPart(TextToLkStyled& sink, uint8_t& bodyCharset,
                               std::unique_ptr<ByteStream>& desktopMessage, bool isAppleDouble) {
  if (!decodedStream || desktopMessage) return;
  if (!isAppleDouble && IsBodyText()) {
    if (OfferText(sink, bodyCharset)) {
      decodedStream = nullptr;
      return;
    }
    if (name.empty()) {
      // The second part at depth 1 becomes "Text12", for instance. The name also makes the part
      // count as a file from now on.
      name = "Text" + std::to_string(depth % 100) + std::to_string(index % 100);
      name += KindOfText(subtype).extension;
    }
    decodedStream->Reset();
  } else if (Is("application", "larkspire")) {
    desktopMessage = std::move(decodedStream);
  }
}

// A named text is a file, except for the message itself.
bool CMailPart::IsBodyText() const {
  bool isText = type == "text" || Is("", "") || Is("message", "rfc822") || Is("message", "news");
  return isText && (name.empty() || depth == 0 || name == "Message Body");
}

// False when somebody may need the part itself, because its text couldn't be shown as it is meant.
bool CMailPart::OfferText(TextToLkStyled& sink, uint8_t& bodyCharset) {
  TextKind kind = KindOfText(subtype);
  bool isJapanese = IsJapaneseText(charset);
  // The stream is only borrowed, because the part must still have it when the text is refused.
  std::unique_ptr<ByteStream> text = std::make_unique<CRLFConverter>(
      std::make_unique<BorrowedStream>(*decodedStream), isJapanese ? LineEnd::kCr : kind.lineEnd);
  // A foreign charset does no harm while the text holds nothing but ASCII.
  bool lostWords = IsForeign(charset) && !IsAllAscii(*decodedStream);
  decodedStream->Reset();
  text = ReadAsLatin1(std::move(text), charset, &lostWords);
  bodyCharset = std::max(bodyCharset, charset);
  if (isJapanese) {
    // The filter needs the encoding that the part came with, so it is built before the charset is
    // overwritten. Other texts can only raise bodyCharset; a Japanese one sets it outright.
    text = std::make_unique<ISO2022JPToMac>(std::move(text), charset);
    bodyCharset = charset = kCharsetIso2022Jp;
  }
  VELLO_File noOutput;
  VelloConvertorStream input(*text, noOutput);
  // The text is offered even if words were lost, but then the part is kept as well.
  return sink.Convert(input, charset, kind.format) && !lostWords;
}

}  // namespace lark
