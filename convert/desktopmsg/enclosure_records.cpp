/*
 * Converts the records that describe an enclosed file between structs and big-endian bytes, and
 * dates between Unix time and their stored form. The bytes carry no field names, so each FromBytes
 * has to take the fields in the same order and widths in which its ToBytes puts them.
 */
#include "convert/desktopmsg/enclosure_records.h"

#include "foundation/big_endian.h"
#include "foundation/mac_date.h"
#include "platform/clock.h"

namespace lark {

EnclosureRecord EnclosureRecord::FromBytes(std::string_view bytes) {
  BigEndianReader reader(bytes);
  EnclosureRecord record;
  // The name takes 64 bytes, a length byte and up to 63 characters; the fields after it add 26,
  // which makes the 90 of kSize.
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
  // Position and name end at 4 + 34 = 38, so six bytes are passed over to reach the type at 44.
  reader.SkipTo(kFileTypeAt);
  entry.fileType = reader.Long();
  return entry;
}

std::string EnclosureDirectoryEntry::ToBytes() const {
  BigEndianWriter writer;
  writer.Long(recordPosition);
  writer.PascalText(name.View(), kMaxName + 1);
  writer.FillTo(kFileTypeAt);
  writer.Long(fileType);
  return writer.Record();
}

uint32_t StoredDateFromUnix(int64_t unixSeconds) { return SystemTimeToMacSeconds(ToLocalTime(unixSeconds)); }
int64_t UnixFromStoredDate(uint32_t date) { return FromLocalTime(MacSecondsToSystemTime(date)); }

}  // namespace lark
