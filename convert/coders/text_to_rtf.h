#pragma once

#include <memory>

#include "convert/coders/rtf_document.h"
#include "convert/coders/text_attributes.h"
#include "convert/coders/text_to_lk_styled.h"

namespace lark {

// Writes plain text, HTML and text/enriched as one RTF document. Until WriteDocument the text waits in a work
// file, which goes with the converter at the latest.
class TextToRtf : public TextToLkStyled {
 public:
  explicit TextToRtf(ByteOStream& output, TextAttributes attributes = {});

  bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) override;
  // Writes and flushes the document. Nothing is written when no text was converted.
  void WriteDocument() override;

  // Whether a part came as HTML or text/enriched, so that the document may hold formatting.
  bool IsStyled() const { return styled_; }

 private:
  bool ConvertPlain(ByteIStream& input, uint8_t charsetCode);

  ByteOStream& output_;
  TextAttributes attributes_;
  std::unique_ptr<RtfDocument> document_;
  bool started_ = false;  // a part was converted
  bool styled_ = false;
};

}  // namespace lark
