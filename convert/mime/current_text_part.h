#pragma once

#include <cstdint>
#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/mime/mail_part.h"

namespace lark {

// A message in the desktop client's own format may come with the same text as HTML. That part isn't in the
// part tree; it waits here for the conversion, which may still want its text.
class CurrentTextPart {
 public:
  void Keep(std::unique_ptr<CMailPart> part);

  // us-ascii when there is no part. Ask before the stream is taken.
  uint8_t CurrentPartCharset() const { return part_ ? part_->charset : kCharsetUsAscii; }
  // The text with CR LF line ends, Japanese as Shift-JIS; null when there is no part or it was taken before.
  std::unique_ptr<ByteStream> TakeCurrentTextPartStream();

 private:
  std::unique_ptr<CMailPart> part_;
};

// Text in one of the Japanese encodings, which is read through ISO2022JPToMac.
constexpr bool IsJapaneseText(uint8_t charset) {
  return charset >= kCharsetIso2022Jp && charset <= kCharsetShiftJis;
}

}  // namespace lark
