/*
 * Turns a Macintosh file into BinHex text and back through a chain of streams, each of which pulls
 * blocks from the one it owns. On the way out the header, forks and CRCs are laid out as bytes,
 * runs are shortened, and Base64Encoder makes characters of the result; decoding undoes these
 * steps in reverse order. A CRC is computed while the blocks pass, so it can follow only when its
 * fork has been read to the end. The search for a BinHex file in a raw text stands apart and
 * decodes nothing.
 */
#include "convert/coders/binhex.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/core/errors.h"
#include "convert/core/line_tools.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

constexpr size_t kLongestRun = 255;  // the input is coded in blocks of this size, which no run leaves
constexpr size_t kShortestRun = 3;
constexpr size_t kBlockSize = 2048;

}  // namespace

// Codes each block on its own, so a run that crosses a block's end is split: 300 equal bytes
// become runs of 255 and 45. This also keeps the length within its single byte.
bool ByteRunEncoder::Convert(OutputBlock& out) {
  char block[kLongestRun];
  const char* const end = block + Source().Read(block, sizeof block);
  for (const char* from = block; from < end;) {
    const auto byte = static_cast<uint8_t>(*from);
    const char* runEnd = std::find_if(from, end, [byte](uint8_t other) { return other != byte; });
    const auto length = static_cast<size_t>(runEnd - from);
    const bool isRun = length >= kShortestRun;
    for (size_t i = 0; i < (isRun ? 1 : length); ++i) {
      out.Put(byte);
      // The 0 has to come before the count of a run: three markers are written as 90 00 90 03.
      if (byte == marker_) out.Put(0);
    }
    if (isRun) {
      out.Put(marker_);
      out.Put(static_cast<uint8_t>(length));
    }
    from = runEnd;
  }
  return end != block;
}

void ByteRunDecoder::Reset() {
  lastByte_ = 0;
  afterMarker_ = false;
  ByteFilter::Reset();
}

// A marker may be the last byte of a block, so afterMarker_ and lastByte_ carry over to the next
// call.
bool ByteRunDecoder::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock(kBlockSize);
  for (uint8_t byte : in) {
    if (!afterMarker_) {
      afterMarker_ = byte == marker_;
      if (!afterMarker_) out.Put(lastByte_ = byte);
      continue;
    }
    afterMarker_ = false;
    if (byte == 0) {
      out.Put(lastByte_ = marker_);
    } else {
      // The count includes the byte already written: 4 adds three copies, 1 adds none.
      const size_t copies = byte - 1u;
      out.Advance(std::fill_n(out.Room(copies), copies, static_cast<char>(lastByte_)));
    }
  }
  // Tells whether there was input, not output: a block that holds just a marker writes nothing,
  // yet the source may go on.
  return !in.empty();
}

namespace {

constexpr int kCrcSize = 2;
constexpr std::string_view kCrcEnd("\0\0", kCrcSize);

// What to XOR into the CRC for the eight bits that were shifted out at its top.
constexpr std::array<uint16_t, 256> kCrcTable = [] {
  constexpr int kPolynomial = 0x1021;
  std::array<uint16_t, 256> table{};
  for (int top = 0; top < 256; ++top) {
    int value = top << 8;
    // Bits above the lower 16 pile up in the int until the cast below cuts them off. For top = 1,
    // seven shifts lead to 0x8000 and the eighth gives 0x1021.
    for (int bit = 0; bit < 8; ++bit) value = (value << 1) ^ (value & 0x8000 ? kPolynomial : 0);
    table[static_cast<size_t>(top)] = static_cast<uint16_t>(value);
  }
  return table;
}();

}  // namespace

void BinHexCrc16(uint16_t& crc, std::string_view bytes) {
  uint16_t value = crc;
  // A new byte enters at the bottom, so the last two bytes haven't acted on the rest yet. The zero
  // bytes of kCrcEnd push them out: 01 00 00 runs through 0x0001 and 0x0100 to 0x1021.
  for (uint8_t byte : bytes) value = static_cast<uint16_t>((value << 8 | byte) ^ kCrcTable[value >> 8]);
  crc = value;
}

namespace {

// The byte layer of BinHex 4.0: a header, the data fork and the resource fork, each followed by a CRC.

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
  // The fork whose bytes are being given; kEnd once the last CRC is in the window.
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
  block_ = header.Record() + TakeCrc();
  SetWindow(block_);
}

std::string BinHexFileEncoder::TakeCrc() {
  BinHexCrc16(crc_, kCrcEnd);
  BigEndianWriter crc;
  crc.Word(std::exchange(crc_, 0));
  return crc.Record();
}

bool BinHexFileEncoder::Refill() {
  if (part_ == Part::kEnd) return false;
  // An empty block means the end of the current fork. A fork without bytes goes straight to its
  // CRC, which is then 0.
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
  // Passes what the caller left unread of the data fork, and its CRC, so that the stream stands at
  // the resource fork.
  forkStream_->Skip(forkRemaining_ + kCrcSize);
  StartFork(true);
}

constexpr std::string_view kBinHexAlphabet =
    "!\"#$%&'()*+,-012345689@ABCDEFGHIJKLMNPQRSTUVXYZ[`abcdefhijklmpqr";
// The opening colon is part of this text, so Base64Encoder doesn't count it: a full first line has
// 77 characters, the later ones 76.
constexpr std::string_view kStart = "(This file must be converted with BinHex 4.0)\r:";
// The line end in front ties a match to the beginning of a line; the version after the name is
// left open.
constexpr std::string_view kHeaderLine = "\r\n(This file must be converted with BinHex";
constexpr int64_t kLineEndSize = 2;

constexpr Base64Style kBinHexStyle{.alphabet = kBinHexAlphabet, .padChar = 0, .endChar = ':'};

bool TakeColon(ByteStream& text) {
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
  // GetByte throws at the end of the text, which ends the loop when there is no colon.
  while (text->GetByte() != ':') {
  }
  // The closing colon isn't in the alphabet, so the decoder skips it like a line end.
  auto coded = std::make_unique<Base64Decoder>(std::move(text), kBinHexAlphabet);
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
    // Searches on behind this header line. The step back of two bytes then reaches its line end at
    // most, so the same line isn't found again.
    if (!TakeColon(text)) continue;
    auto closingColon = text.FindBytes(":", kPermitted);
    if (!closingColon) continue;

    SkipBlanks(text);
    while (SkipLineEnd(text)) {
    }
    // The match begins at the CR: found at offset 4, the block begins at 6.
    return EncodedBlock{*headerLine + kLineEndSize, *closingColon + 1};
  }
}

}  // namespace lark
