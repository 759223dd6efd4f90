/*
 * Takes records of big-endian numbers and texts apart and builds them. The reader's fields all go
 * through Take, which checks what is left before it moves the position, so a failed read leaves
 * the reader where it was. The writer appends to its string; only SetLong goes back.
 */
#include "foundation/big_endian.h"

#include <algorithm>

#include "foundation/errors.h"

namespace lark {

uint8_t BigEndianReader::Byte() { return Take(1)[0]; }

uint16_t BigEndianReader::Word() {
  auto bytes = Take(2);
  return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}

uint32_t BigEndianReader::Long() {
  auto bytes = Take(4);
  return uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
}

std::string_view BigEndianReader::Text(size_t length) {
  auto bytes = Take(length);
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string_view BigEndianReader::PascalText(size_t fieldSize) {
  std::string_view field = Text(fieldSize);
  if (field.empty()) return field;
  // substr stops at the end of the field: a length byte of 255 in a field of 4 gives 3 characters.
  return field.substr(1, static_cast<uint8_t>(field[0]));
}

void BigEndianReader::SkipTo(size_t offset) {
  // An offset equal to the size is allowed and leaves nothing to read. Going back is allowed too.
  if (offset > record_.size()) throw data_corrupt("record ends early");
  position_ = offset;
}

std::span<const uint8_t> BigEndianReader::Take(size_t count) {
  // Comparing with what is left, instead of adding to the position, keeps a huge count from
  // wrapping round.
  if (count > Left()) throw data_corrupt("record ends early");
  auto taken = record_.subspan(position_, count);
  position_ += count;
  return taken;
}

void BigEndianWriter::Word(uint16_t value) {
  Byte(static_cast<uint8_t>(value >> 8));
  Byte(static_cast<uint8_t>(value));
}

void BigEndianWriter::Long(uint32_t value) {
  Word(static_cast<uint16_t>(value >> 16));
  Word(static_cast<uint16_t>(value));
}

void BigEndianWriter::PascalText(std::string_view text, size_t fieldSize) {
  if (fieldSize == 0) return;
  const size_t end = Size() + fieldSize;
  // The length byte takes one byte of the field and can't say more than 255: a field of 5 holds 4
  // characters.
  text = text.substr(0, std::min<size_t>(fieldSize - 1, 255));
  Byte(static_cast<uint8_t>(text.size()));
  Text(text);
  FillTo(end);
}

void BigEndianWriter::FillTo(size_t offset) {
  // An offset already passed changes nothing; the record is never shortened.
  if (offset > Size()) record_.resize(offset, '\0');
}

void BigEndianWriter::SetLong(size_t offset, uint32_t value) {
  BigEndianWriter bytes;
  bytes.Long(value);
  // Four bytes replace four, so the fields behind them stay in place. The Long must have been
  // written before.
  record_.replace(offset, bytes.Size(), bytes.Record());
}

}  // namespace lark
