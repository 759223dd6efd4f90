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

// The byte layer of BinHex 4.0: a header, the data fork and the resource fork, each followed by a CRC.

// Feeds bytes into a running CRC, which begins at 0. Two zero bytes complete it.
void BinHexCrc16(uint16_t& crc, std::string_view bytes);

// Gives a Macintosh file in this layout. It can be read once.
class BinHexFileEncoder : public ByteStream {
 public:
  explicit BinHexFileEncoder(std::unique_ptr<MacFileStream> file);

  void Reset() override {}

 protected:
  bool Refill() override;

 private:
  enum class Part { kDataFork, kResourceFork, kEnd };

  // Completes the running CRC and begins the next one.
  std::string TakeCrc();

  std::unique_ptr<MacFileStream> file_;
  std::string block_;  // the header, then the CRC of a fork
  Part part_ = Part::kDataFork;
  uint16_t crc_ = 0;
};

// Reads a file in this layout. The CRCs are not compared.
class BinHexFileDecoder : public MacFileStream {
 public:
  // vello_stream_no_data when the source is empty, vello_failure {-1, 'Strm'} when it ends in the header.
  explicit BinHexFileDecoder(std::unique_ptr<ByteStream> source);

  void SwitchToResourceFork() override;
  int PercentDone() override { return forkStream_->PercentDone(); }
};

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
