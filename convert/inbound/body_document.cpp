/*
 * Gathers a message's text parts into one RTF work file during construction and afterwards opens
 * readers on that file, either as it is or through filters that strip the formatting and convert
 * the bytes.
 */
#include "convert/inbound/body_document.h"

#include "convert/coders/byte_converter.h"
#include "convert/coders/rtf_to_plain.h"
#include "convert/coders/text_to_rtf.h"
#include "convert/core/errors.h"

namespace lark {

BodyDocument::BodyDocument(CMailPart& parts, uint8_t defaultCharset) : charset_(defaultCharset) {
  ByteStream noInput;
  VelloConvertorStream output(noInput, file_.GetFile());
  TextToRtf converter(output);
  parts.CollectBodyParts(converter, charset_, nativeMessage_);
  // Comes after the collecting, as the converter must have got every part by then.
  converter.WriteDocument();
  isStyled_ = converter.IsStyled();
}

std::unique_ptr<ByteStream> BodyDocument::OpenRtf() { return std::make_unique<FileStream>(file_.GetFile()); }

std::unique_ptr<ByteStream> BodyDocument::OpenPlainText() {
  auto text = std::make_unique<RtfToPlainFilter>(OpenRtf());
  // Japanese is in its Macintosh form already.
  if (charset_ == kCharsetIso2022Jp) return text;
  try {
    // When this lookup throws, the text hasn't been moved yet, so the handler can still return it.
    const ByteTable& toMac = ConversionTableToMac(charset_);
    return std::make_unique<ByteConverter>(std::move(text), toMac, Unmapped::kDrop);
  } catch (const mac_error&) {
    return text;  // without a table the bytes stay as they came
  }
}

}  // namespace lark
