#pragma once

#include <array>
#include <cstdint>
#include <istream>
#include <span>
#include <string>
#include <string_view>

namespace lark {

// Reads the big-endian fields of a record that came from a file, the network or another process.
// Every read is checked against the end of the record; a short record throws data_corrupt. What is borrowed
// from the record lives as long as the record.
class BigEndianReader {
 public:
  explicit BigEndianReader(std::span<const uint8_t> record) : record_(record) {}
  explicit BigEndianReader(std::string_view record)
      : record_(reinterpret_cast<const uint8_t*>(record.data()), record.size()) {}

  uint8_t Byte();
  uint16_t Word();
  uint32_t Long();

  std::string_view Text(size_t length);

  // A length byte and its text, in a field of `fieldSize` bytes. A length that passes the field is cut to it:
  // damaged index records must stay readable.
  std::string_view PascalText(size_t fieldSize);

  void Skip(size_t count) { Take(count); }
  // An offset from the start of the record.
  void SkipTo(size_t offset);
  size_t Left() const { return record_.size() - position_; }

 private:
  std::span<const uint8_t> Take(size_t count);

  std::span<const uint8_t> record_;
  size_t position_ = 0;
};

// Builds a record of big-endian fields, one behind the other.
class BigEndianWriter {
 public:
  void Byte(uint8_t value) { record_ += static_cast<char>(value); }
  void Word(uint16_t value);
  void Long(uint32_t value);
  void Text(std::string_view text) { record_ += text; }

  // A length byte and the text in a field of `fieldSize` bytes, filled up with zeros. A longer text is cut.
  void PascalText(std::string_view text, size_t fieldSize);

  // Zeros up to an offset from the start of the record.
  void FillTo(size_t offset);
  // Writes over an earlier Long, such as a length that is known only now.
  void SetLong(size_t offset, uint32_t value);

  size_t Size() const { return record_.size(); }
  const std::string& Record() const { return record_; }

 private:
  std::string record_;
};

// A 16-bit number inside a record that is read and written byte for byte.
class BigEndianInt16 {
 public:
  BigEndianInt16() = default;
  BigEndianInt16(uint16_t value)
      : bytes_{static_cast<uint8_t>(value >> 8), static_cast<uint8_t>(value & 0xFF)} {}

  operator uint16_t() const { return static_cast<uint16_t>(bytes_[0] << 8 | bytes_[1]); }
  BigEndianInt16& operator&=(uint16_t mask) { return *this = static_cast<uint16_t>(*this & mask); }
  BigEndianInt16& operator|=(uint16_t mask) { return *this = static_cast<uint16_t>(*this | mask); }

  friend std::istream& ReadBigEndianInt16(std::istream& stream, BigEndianInt16& value) {
    return stream.read(reinterpret_cast<char*>(value.bytes_.data()), value.bytes_.size());
  }

 private:
  std::array<uint8_t, 2> bytes_{};
};
static_assert(sizeof(BigEndianInt16) == 2);

}  // namespace lark
