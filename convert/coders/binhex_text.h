#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "convert/coders/encoded_block.h"
#include "convert/core/file_stream.h"
#include "convert/core/mac_file_stream.h"

namespace lark {

inline constexpr std::string_view kBinHexAlphabet =
    "!\"#$%&'()*+,-012345689@ABCDEFGHIJKLMNPQRSTUVXYZ[`abcdefhijklmpqr";

// Gives a Macintosh file as BinHex 4.0 text, with its header line. Lines end in CR. It can be read once.
class BinHexEncoder : public ByteStream {
 public:
  explicit BinHexEncoder(std::unique_ptr<MacFileStream> file);

  int PercentDone() override { return source_->PercentDone(); }
  void Reset() override {}

 protected:
  bool Refill() override;

 private:
  std::unique_ptr<ByteStream> source_;
};

// The file in a BinHex text, which begins at the first colon. vello_stream_no_data when there is none.
std::unique_ptr<MacFileStream> MakeBinHexDecoder(std::unique_ptr<ByteStream> text);

// Searches forward in a raw text (CR LF) for a BinHex file, from the "(" of its header line to behind the
// closing colon. The stream is then left behind the empty lines that follow; without a file, at its end.
std::optional<EncodedBlock> FindBinHexStart(FileStream& text);

}  // namespace lark
