/*
 * Keeps a message's directory record as one array of 316 bytes and reads or changes its fields in
 * place, so that bytes without an accessor survive a round trip. Numbers are stored with the high
 * byte first, texts behind a length byte. A record read from a stream is zero-filled where bytes
 * are lacking and then brought into its limits. Searching compares decoded fields, after turning
 * what the caller knows into the stored character set.
 */
#include "convert/desktopmsg/directory_record.h"

#include <algorithm>
#include <istream>
#include <ostream>

#include "foundation/big_endian.h"
#include "foundation/trans_table.h"

namespace lark {
namespace {

constexpr uint16_t kUnusable = 0xFFFF;
constexpr uint16_t kHighestPriority = 5;
constexpr uint16_t kUnknownPriority = 6;  // stands for all above
constexpr size_t kMaxFormattedName = 51;

std::string ToMacRoman(std::string text) {
  TransTable::Instance().Translate(text.data(), text.size());
  return text;
}

}  // namespace

DirectoryRecord::DirectoryRecord(std::string_view bytes) {
  std::copy_n(bytes.begin(), std::min(bytes.size(), kSize), image_.begin());
}

bool DirectoryRecord::IsValid() const {
  // The byte at the field's offset is the length; the first character follows it. It is tested
  // even when the length is 0.
  const uint8_t firstOfSubject = image_[kSubject.offset + 1];
  return GetState() != kFree && (firstOfSubject == 0 || firstOfSubject >= ' ') &&
         Word(kCheckWordAt) != kUnusable;
}

void DirectoryRecord::Repair() {
  uint8_t& firstOfSubject = image_[kSubject.offset + 1];
  // Replaces a 0 too, but leaves the length alone, so an empty subject stays empty. The state
  // isn't touched: a free record is still free afterwards.
  if (firstOfSubject < ' ') firstOfSubject = ' ';
  if (Word(kCheckWordAt) == kUnusable) SetWord(kCheckWordAt, 0);
}

bool DirectoryRecord::Sanitise() {
  // The array makes all four corrections run; joining the calls with || would stop at the first
  // one that changed something.
  const bool changes[] = {
      ClampLength(kSubject),
      ClampLength(kFileName),
      ReplaceAbove(kEnclosureCountAt, kMaxIndexedEnclosures, kMaxIndexedEnclosures),
      ReplaceAbove(kPriorityAt, kHighestPriority, kUnknownPriority),
  };
  return clean_ = std::ranges::none_of(changes, [](bool changed) { return changed; });
}

bool DirectoryRecord::SameMessage(const DirectoryRecord& a, const DirectoryRecord& b) {
  return a.GetState() != kFree && b.GetState() != kFree && a.GetStamp() == b.GetStamp() &&
         a.GetSubject() == b.GetSubject() && a.GetPriority() == b.GetPriority() &&
         a.GetFileName() == b.GetFileName();
}

// The subject must come already cut to 27 bytes, since a longer one can't equal the stored text.
// The file name is compared without translation.
bool DirectoryRecord::MatchesMessage(const DirectoryRecord& record, const MessageSummary& summary) {
  return record.GetState() != kFree && record.GetStamp() == summary.stamp &&
         record.GetSubject() == ToMacRoman(summary.subject) && record.GetPriority() == summary.priority &&
         FormatUserName(record.GetCorrespondent(), true) == ToMacRoman(summary.correspondent) &&
         record.GetFileName() == summary.fileName;
}

void DirectoryRecord::ClearClientFields() {
  ClearTransientWord();
  // Covers bytes 224 to 299 and ends right before the stamp at 300. The transient word lies
  // outside, at 104, hence the separate call.
  std::fill(image_.begin() + kClientFieldsAt, image_.begin() + kClientFieldsEnd, uint8_t{0});
}

std::string_view DirectoryRecord::Text(TextField field) const {
  return BigEndianReader(Bytes().substr(field.offset)).PascalText(field.size);
}

void DirectoryRecord::SetText(TextField field, std::string_view text) {
  BigEndianWriter bytes;
  bytes.PascalText(text, field.size);
  std::ranges::copy(bytes.Record(), image_.begin() + static_cast<ptrdiff_t>(field.offset));
}

bool DirectoryRecord::ClampLength(TextField field) {
  uint8_t& length = image_[field.offset];
  // The size includes the length byte: a subject field of 28 holds 27 characters, so a claimed 40
  // becomes 27.
  if (length < field.size) return false;
  length = static_cast<uint8_t>(field.size - 1);
  return true;
}

bool DirectoryRecord::ReplaceAbove(size_t offset, uint16_t highest, uint16_t replacement) {
  // An enclosure count of 20 becomes 16. The unknown priority 6 is itself above the limit of 5, so
  // it is reported as a change each time.
  if (Word(offset) <= highest) return false;
  SetWord(offset, replacement);
  return true;
}

uint16_t DirectoryRecord::Word(size_t offset) const { return BigEndianReader(Bytes().substr(offset)).Word(); }

void DirectoryRecord::SetWord(size_t offset, uint16_t value) {
  image_[offset] = static_cast<uint8_t>(value >> 8);
  image_[offset + 1] = static_cast<uint8_t>(value);
}

uint32_t DirectoryRecord::Long(size_t offset) const { return BigEndianReader(Bytes().substr(offset)).Long(); }

void DirectoryRecord::SetLong(size_t offset, uint32_t value) {
  SetWord(offset, static_cast<uint16_t>(value >> 16));
  SetWord(offset + 2, static_cast<uint16_t>(value));
}

void DirectoryRecord::SetBit(size_t offset, uint8_t bit, bool on) {
  image_[offset] = static_cast<uint8_t>(on ? image_[offset] | bit : image_[offset] & ~bit);
}

std::istream& ReadDirectoryRecord(std::istream& stream, DirectoryRecord& record) {
  std::array<char, DirectoryRecord::kSize> bytes{};
  stream.read(bytes.data(), bytes.size());
  // Replaces the whole record, so nothing of its former contents shows through after a short read.
  record = DirectoryRecord({bytes.data(), bytes.size()});
  record.Sanitise();
  return stream;
}

std::ostream& WriteDirectoryRecord(std::ostream& stream, const DirectoryRecord& record) {
  return stream.write(record.Bytes().data(), DirectoryRecord::kSize);
}

std::string FormatUserName(std::string_view storedName, bool givenNameFirst) {
  // Only the first bar divides the name; further ones stay in the given name. The cut to 51 bytes
  // applies to divided names alone.
  const size_t bar = storedName.find('|');
  if (bar == std::string_view::npos) return std::string(storedName);
  const std::string familyName(storedName.substr(0, bar));
  const std::string givenName(storedName.substr(bar + 1));
  return (givenNameFirst ? givenName + ' ' + familyName : familyName + ", " + givenName)
      .substr(0, kMaxFormattedName);
}

}  // namespace lark
