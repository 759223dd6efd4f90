/*
 * Joins the byte layout, the run-length code and the 6-bit characters into whole BinHex texts, in
 * one order for writing and the opposite one for reading. A separate search finds the bounds of
 * such a text in a longer file and leaves the stream behind it, so that a further call finds the
 * next one.
 */
#include "convert/coders/binhex_text.h"

#include <string>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/binhex_file.h"
#include "convert/coders/byte_run.h"
#include "convert/core/line_tools.h"

namespace lark {
namespace {

constexpr std::string_view kStart = "(This file must be converted with BinHex 4.0)\r:";
constexpr std::string_view kHeaderLine = "\r\n(This file must be converted with BinHex";
constexpr int64_t kLineEndSize = 2;

constexpr Base64Style kBinHexStyle{.alphabet = kBinHexAlphabet, .padChar = 0, .endChar = ':'};

bool TakeColon(ByteStream& text) {
  // Any other byte stays in the stream, and the search goes on from there.
  if (text.AtEnd() || text.PeekByte() != ':') return false;
  text.Consume(1);
  return true;
}

}  // namespace

BinHexEncoder::BinHexEncoder(std::unique_ptr<MacFileStream> file) {
  auto layout = std::make_unique<BinHexFileEncoder>(std::move(file));
  source_ =
      std::make_unique<Base64Encoder>(std::make_unique<ByteRunEncoder>(std::move(layout)), kBinHexStyle);
  SetWindow(kStart);
}

bool BinHexEncoder::Refill() {
  SetWindow(source_->TakeBlock());
  return cur_ != end_;
}

std::unique_ptr<MacFileStream> MakeBinHexDecoder(std::unique_ptr<ByteStream> text) {
  while (text->GetByte() != ':') {
  }
  auto coded = std::make_unique<Base64Decoder>(std::move(text), kBinHexAlphabet);
  // The constructor reads the header at once, so a cut header throws here and not at the first
  // read.
  return std::make_unique<BinHexFileDecoder>(std::make_unique<ByteRunDecoder>(std::move(coded)));
}

std::optional<EncodedBlock> FindBinHexStart(FileStream& text) {
  static const std::string kPermitted = "\r\n\t " + std::string(kBinHexAlphabet);
  for (;;) {
    // The line end before the header line may have been passed already.
    text.StepBack(kLineEndSize);
    auto headerLine = text.FindBytes(kHeaderLine);
    if (!headerLine) return std::nullopt;
    SkipRestOfLine(text);
    SkipBlanks(text);
    if (!TakeColon(text)) continue;
    auto closingColon = text.FindBytes(":", kPermitted);
    if (!closingColon) continue;

    SkipBlanks(text);
    while (SkipLineEnd(text)) {
    }
    // Moves the start from the CR to the "(" and the end from the colon to the byte behind it.
    return EncodedBlock{*headerLine + kLineEndSize, *closingColon + 1};
  }
}

}  // namespace lark
