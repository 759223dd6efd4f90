/*
 * Writes and reads the byte layout under a BinHex text, without its run-length code or its
 * characters. The encoder serves the header from its own buffer, then passes on the file's blocks
 * with a CRC after each fork. The decoder reads the header in its constructor and then stands at
 * the data fork. Both go forward through their source, so the data fork comes before the resource
 * fork.
 */
#include "convert/coders/binhex_file.h"

#include <array>
#include <utility>

#include "convert/core/errors.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

constexpr int kCrcSize = 2;
constexpr std::string_view kCrcEnd("\0\0", kCrcSize);

// What the eight bits that leave the running value at its top do to the rest of it.
constexpr std::array<uint16_t, 256> kCrcTable = [] {
  constexpr int kPolynomial = 0x1021;
  std::array<uint16_t, 256> table{};
  for (int top = 0; top < 256; ++top) {
    int value = top << 8;
    for (int bit = 0; bit < 8; ++bit) value = (value << 1) ^ (value & 0x8000 ? kPolynomial : 0);
    table[static_cast<size_t>(top)] = static_cast<uint16_t>(value);
  }
  return table;
}();

}  // namespace

void BinHexCrc16(uint16_t& crc, std::string_view bytes) {
  uint16_t value = crc;
  // The index is the byte that the shift pushes out at the top; the cast drops it from the value
  // itself.
  for (uint8_t byte : bytes) value = static_cast<uint16_t>((value << 8 | byte) ^ kCrcTable[value >> 8]);
  crc = value;
}

BinHexFileEncoder::BinHexFileEncoder(std::unique_ptr<MacFileStream> file) : file_(std::move(file)) {
  BigEndianWriter header;
  header.PascalText(file_->name.View(), 1 + file_->name.Length());
  header.Byte(0);  // version
  header.Long(file_->fileType);
  header.Long(file_->creator);
  header.Word(file_->finderFlags);
  header.Long(static_cast<uint32_t>(file_->dataForkLength));
  header.Long(static_cast<uint32_t>(file_->resourceForkLength));
  BinHexCrc16(crc_, header.Record());
  // For the name a.txt the header has 25 bytes, 6 of them for the name and its length, and 27 with
  // the CRC.
  block_ = header.Record() + TakeCrc();
  SetWindow(block_);
}

std::string BinHexFileEncoder::TakeCrc() {
  BinHexCrc16(crc_, kCrcEnd);
  BigEndianWriter crc;
  // The sum goes back to 0 because each part has a CRC of its own.
  crc.Word(std::exchange(crc_, 0));
  return crc.Record();
}

bool BinHexFileEncoder::Refill() {
  if (part_ == Part::kEnd) return false;
  if (std::string_view block = file_->TakeBlock(); !block.empty()) {
    BinHexCrc16(crc_, block);
    SetWindow(block);
    return true;
  }

  block_ = TakeCrc();
  SetWindow(block_);
  if (part_ == Part::kDataFork) {
    file_->SwitchToResourceFork();
    part_ = Part::kResourceFork;
  } else {
    part_ = Part::kEnd;
  }
  return true;
}

BinHexFileDecoder::BinHexFileDecoder(std::unique_ptr<ByteStream> source) {
  forkStream_ = std::move(source);
  ByteStream& header = *forkStream_;
  char text[Str255::kCapacity];
  size_t nameLength = header.GetByte();
  // Fewer bytes than the length promises mean that the stream ended inside the name.
  if (header.Read(text, nameLength) < nameLength) ThrowStreamDamaged();
  name.AssignBytes({text, nameLength});
  header.Skip(1);  // version
  fileType = header.ReadUInt32BE();
  creator = header.ReadUInt32BE();
  finderFlags = static_cast<uint16_t>(header.ReadInt16BE());
  dataForkLength = header.ReadUInt32BE();
  resourceForkLength = header.ReadUInt32BE();
  header.ReadInt16BE();  // the header's CRC
  StartFork(false);
}

void BinHexFileDecoder::SwitchToResourceFork() {
  // After a fork that was read to its end, just the two CRC bytes are left to skip.
  forkStream_->Skip(forkRemaining_ + kCrcSize);
  StartFork(true);
}

}  // namespace lark
