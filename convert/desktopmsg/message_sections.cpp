#include "convert/desktopmsg/message_sections.h"

#include "convert/core/errors.h"
#include "foundation/big_endian.h"

namespace lark {

std::string ReadExactly(ByteStream& stream, size_t size) {
  std::string bytes(size, '\0');
  if (stream.Read(bytes.data(), size) < size) ThrowStreamDamaged();
  return bytes;
}

std::string ReadSection(ByteStream& stream) {
  return ReadExactly(stream, static_cast<uint16_t>(stream.ReadInt16BE()));
}

void SkipSection(ByteStream& stream) { stream.Skip(static_cast<uint16_t>(stream.ReadInt16BE())); }

void WriteSection(VELLO_File& file, std::string_view bytes) {
  BigEndianWriter section;
  section.Word(static_cast<uint16_t>(bytes.size()));
  section.Text(bytes);
  file.Write(section.Record());
}

StyledTextRecord StyledTextRecord::FromBytes(std::string_view bytes) {
  BigEndianReader reader(bytes);
  StyledTextRecord record;
  record.length = reader.Long();
  record.tag = reader.Long();
  record.editText = reader.Word();
  record.editTextSize = reader.Long();
  return record;
}

std::string StyledTextRecord::ToBytes() const {
  BigEndianWriter writer;
  writer.Long(length);
  writer.Long(tag);
  writer.Word(editText);
  writer.Long(editTextSize);
  return writer.Record();
}

}  // namespace lark
