#pragma once

#include <cstdint>
#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/core/scratch_file.h"
#include "convert/mime/mail_part.h"

namespace lark {

// The text of a received message: all its text parts as one RTF document, which lies in a work file.
class BodyDocument {
 public:
  // Takes the text parts out of the tree. What stays there are files.
  BodyDocument(CMailPart& parts, uint8_t defaultCharset);

  // The highest charset code of all text parts, at least the default one.
  uint8_t Charset() const { return charset_; }
  // Whether a part came as HTML or text/enriched.
  bool IsStyled() const { return isStyled_; }

  std::unique_ptr<ByteStream> OpenRtf();
  // The same without its formatting, in the Macintosh set.
  std::unique_ptr<ByteStream> OpenPlainText();

  // The message in the desktop client's own format that came along; null when there is none.
  ByteStream* NativeMessage() const { return nativeMessage_.get(); }

 private:
  ScratchFile file_;
  uint8_t charset_;
  bool isStyled_ = false;
  std::unique_ptr<ByteStream> nativeMessage_;
};

}  // namespace lark
