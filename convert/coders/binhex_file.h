#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/core/mac_file_stream.h"

namespace lark {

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

}  // namespace lark
