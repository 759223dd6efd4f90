/*
 * Reads and writes the parts of a message file: sections led by a 16-bit big-endian length,
 * records of fixed layout, and blocks of addresses. Address blocks are first gathered in a string,
 * then have their links cleared, and go out as one section. In the fixed records, FromBytes and
 * ToBytes must keep the same order and widths of fields.
 */
#include "convert/desktopmsg/message_sections.h"

#include <algorithm>

#include "convert/core/errors.h"
#include "convert/mime/address_list.h"
#include "foundation/big_endian.h"
#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {

std::string ReadExactly(ByteStream& stream, size_t size) {
  std::string bytes(size, '\0');
  // A short read throws, so callers get the full size or nothing.
  if (stream.Read(bytes.data(), size) < size) ThrowStreamDamaged();
  return bytes;
}

std::string ReadSection(ByteStream& stream) {
  // The stream gives a signed number. The cast keeps lengths from 32768 up positive: FF FF is read
  // as -1 and becomes 65535.
  return ReadExactly(stream, static_cast<uint16_t>(stream.ReadInt16BE()));
}

void SkipSection(ByteStream& stream) { stream.Skip(static_cast<uint16_t>(stream.ReadInt16BE())); }

void WriteSection(VELLO_File& file, std::string_view bytes) {
  BigEndianWriter section;
  // The length goes out as 16 bits, so a caller may pass at most 65535 bytes.
  section.Word(static_cast<uint16_t>(bytes.size()));
  section.Text(bytes);
  file.Write(section.Record());
}

StyledTextRecord StyledTextRecord::FromBytes(std::string_view bytes) {
  BigEndianReader reader(bytes);
  StyledTextRecord record;
  // The fields take 4 + 4 + 2 + 4 = 14 bytes.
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

EnclosureRecord EnclosureRecord::FromBytes(std::string_view bytes) {
  BigEndianReader reader(bytes);
  EnclosureRecord record;
  // The name has a fixed width of 64 bytes whatever its length, so the type always begins at 64.
  record.name.AssignBytes(reader.PascalText(kMaxName + 1));
  record.fileType = reader.Long();
  record.creator = reader.Long();
  record.finderFlags = reader.Word();
  record.dataForkLength = reader.Long();
  record.resourceForkLength = reader.Long();
  record.creationDate = reader.Long();
  record.modificationDate = reader.Long();
  return record;
}

std::string EnclosureRecord::ToBytes() const {
  BigEndianWriter writer;
  writer.PascalText(name.View(), kMaxName + 1);
  writer.Long(fileType);
  writer.Long(creator);
  writer.Word(finderFlags);
  writer.Long(dataForkLength);
  writer.Long(resourceForkLength);
  writer.Long(creationDate);
  writer.Long(modificationDate);
  return writer.Record();
}

EnclosureDirectoryEntry EnclosureDirectoryEntry::FromBytes(std::string_view bytes) {
  BigEndianReader reader(bytes);
  EnclosureDirectoryEntry entry;
  entry.recordPosition = reader.Long();
  entry.name.AssignBytes(reader.PascalText(kMaxName + 1));
  reader.SkipTo(kFileTypeAt);
  entry.fileType = reader.Long();
  return entry;
}

std::string EnclosureDirectoryEntry::ToBytes() const {
  BigEndianWriter writer;
  writer.Long(recordPosition);
  writer.PascalText(name.View(), kMaxName + 1);
  // Fills the gap from 38, where the name field ends, up to the type at 44, which FromBytes skips.
  writer.FillTo(kFileTypeAt);
  writer.Long(fileType);
  return writer.Record();
}

// The time goes to local before it is counted from 1904; the way back undoes both steps in reverse
// order.
uint32_t StoredDateFromUnix(int64_t unixSeconds) { return SystemTimeToMacSeconds(ToLocalTime(unixSeconds)); }
int64_t UnixFromStoredDate(uint32_t date) { return FromLocalTime(MacSecondsToSystemTime(date)); }

void WriteAddressListBlock(VELLO_File& file, const AddressList& list, uint8_t recipientType) {
  std::string records;
  list.StoreAll(records, recipientType);
  // Has to come before the write, since the section takes the records as they are at that moment.
  ClearStoredAddressLinks(records);
  WriteSection(file, records);
}

void WriteEnvelopeAddressBlock(VELLO_File& file, const MessageEnvelope& envelope) {
  // The From addresses come last in the section, but first where room is short.
  std::string records;
  if (!envelope.from.empty()) envelope.from.StoreAll(records, kFromType, envelope.replyTo.empty());
  // Measured before other addresses are added, so it marks where the From records end.
  const auto fromSize = static_cast<ptrdiff_t>(records.size());
  envelope.sender.StoreAll(records, kSenderType);
  // The desktop client answers to these as well.
  envelope.resentFrom.StoreAll(records, kReplyToType);
  envelope.replyTo.StoreAll(records, kReplyToType);
  envelope.dispositionNotificationTo.StoreAll(records, kNotificationType);
  // Moves the From records to the end and keeps the order within both parts. With 30 bytes of From
  // records in 100, bytes 30 to 99 come to the front and the 30 follow; with none, nothing moves.
  std::rotate(records.begin(), records.begin() + fromSize, records.end());

  ClearStoredAddressLinks(records);
  WriteSection(file, records);
}

}  // namespace lark
