#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "convert/core/byte_filter.h"
#include "convert/core/file_stream.h"
#include "convert/core/line_tools.h"
#include "convert/core/mac_file_stream.h"

namespace lark {

// The run-length code under BinHex. Behind the marker stands how many times in all the byte before it counts;
// 0 there stands for the marker itself as a byte.
inline constexpr uint8_t kBinHexRunMarker = 0x90;

class ByteRunEncoder : public ByteFilter {
 public:
  explicit ByteRunEncoder(std::unique_ptr<ByteStream> source, uint8_t marker = kBinHexRunMarker)
      : ByteFilter(std::move(source)), marker_(marker) {}

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  const uint8_t marker_;
};

class ByteRunDecoder : public ByteFilter {
 public:
  explicit ByteRunDecoder(std::unique_ptr<ByteStream> source, uint8_t marker = kBinHexRunMarker)
      : ByteFilter(std::move(source)), marker_(marker) {}

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  const uint8_t marker_;
  uint8_t lastByte_ = 0;
  bool afterMarker_ = false;
};

// Feeds bytes into the running CRC that ends each part of a BinHex file. It begins at 0, and two zero bytes
// complete it.
void BinHexCrc16(uint16_t& crc, std::string_view bytes);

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
