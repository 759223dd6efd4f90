/*
 * Keeps one text part aside and gives its text out once: Keep applies ReadAsLatin1 at once, while
 * line ends and Japanese are converted only by the filters that TakeCurrentTextPartStream puts
 * around the stream.
 */
#include "convert/mime/current_text_part.h"

#include "convert/coders/japanese_text.h"
#include "convert/coders/latin1_text.h"
#include "convert/core/crlf_converter.h"

namespace lark {

void CurrentTextPart::Keep(std::unique_ptr<CMailPart> part) {
  part_ = std::move(part);
  if (part_->decodedStream) {
    part_->decodedStream = ReadAsLatin1(std::move(part_->decodedStream), part_->charset);
  }
}

std::unique_ptr<ByteStream> CurrentTextPart::TakeCurrentTextPartStream() {
  // Moving the part out makes a second call return null.
  std::unique_ptr<CMailPart> part = std::move(part_);
  if (!part || !part->decodedStream) return nullptr;
  auto text = std::make_unique<CRLFConverter>(std::move(part->decodedStream), LineEnd::kCrLf);
  if (!IsJapaneseText(part->charset)) return text;
  return std::make_unique<ISO2022JPToMac>(std::move(text), part->charset);
}

}  // namespace lark
