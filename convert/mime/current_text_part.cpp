#include "convert/mime/current_text_part.h"

#include "convert/coders/japanese_text.h"
#include "convert/core/crlf_converter.h"

namespace lark {

std::unique_ptr<ByteStream> CurrentTextPart::TakeCurrentTextPartStream() {
  std::unique_ptr<CMailPart> part = std::move(part_);
  if (!part || !part->decodedStream) return nullptr;
  auto text =
      std::make_unique<CRLFConverter>(std::move(part->decodedStream), LineEnd::kCrLf, DotHandling::kRemove);
  if (!IsJapaneseText(part->charset)) return text;
  return std::make_unique<ISO2022JPToMac>(std::move(text), part->charset);
}

}  // namespace lark
