#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// What the converters between text formats read from and write to.
class ByteIStream {
 public:
  virtual ~ByteIStream() = default;
  // False at the end of the input; `character` is then 0.
  virtual bool GetChar(uint8_t& character) = 0;
  // What comes next of plain text, that is ASCII that means nothing to any format, and single blanks in it.
  // It may be empty before the text ends, and is valid until more is read.
  virtual std::string_view TakePlainText() { return {}; }
};

class ByteOStream {
 public:
  virtual ~ByteOStream() = default;
  virtual void PutChar(uint8_t character) = 0;
  virtual void Write(std::string_view text) {
    for (uint8_t character : text) PutChar(character);
  }
  // Writes what is still held back. Without it the last characters may be lost.
  virtual void Flush() = 0;
};

// Reads a stream and writes a file, both of which must outlive it.
class VelloConvertorStream : public ByteIStream, public ByteOStream {
 public:
  VelloConvertorStream(ByteStream& source, VELLO_File& destination)
      : source_(source), destination_(destination) {}

  bool GetChar(uint8_t& character) override;
  std::string_view TakePlainText() override;
  void PutChar(uint8_t character) override;
  void Flush() override;

 private:
  ByteStream& source_;
  VELLO_File& destination_;
  std::string buffer_;
};

// Text that is written first and then read, as often as needed. It waits in memory while it is short.
class ScratchText : public ByteOStream {
 public:
  ScratchText() { buffer_.reserve(16 << 10); }  // most mail gets along with it

  void PutChar(uint8_t character) override { Write({reinterpret_cast<const char*>(&character), 1}); }
  void Write(std::string_view text) override;
  void Flush() override {}

  // All that was written. The stream mustn't outlive this object, and nothing may be written while it is
  // read.
  std::unique_ptr<ByteStream> Open();

 private:
  void MoveToFile();

  std::string buffer_;
  ScratchFile file_;  // holds what came before the buffer
};

// Reads an RTF control word, whose first byte is `first` unless that is 0. The byte that ends it goes to
// `stop`. False at the end of the input, and for a word that passes 255 bytes.
bool ReadRtfControlWord(uint8_t first, ByteIStream& port, std::string& word, uint8_t& stop);

// Skips to behind the brace that closes the current RTF group. `current` is the byte read last: an opening
// brace has begun one more group inside it. False at the end of the input.
bool SkipRtfGroup(ByteIStream& port, uint8_t current);

constexpr uint8_t ToUpperAscii(uint8_t c) { return c >= 'a' && c <= 'z' ? static_cast<uint8_t>(c - 32) : c; }
constexpr bool IsAsciiLetter(uint8_t c) { return ToUpperAscii(c) >= 'A' && ToUpperAscii(c) <= 'Z'; }
constexpr bool IsAsciiDigit(uint8_t c) { return c >= '0' && c <= '9'; }
// Without regard to the case of ASCII letters.
constexpr bool EqualNoCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return ToUpperAscii(x) == ToUpperAscii(y); });
}

}  // namespace lark
