/*
 * Reads a stored message through one shared stream: the header record at the start, the sections
 * behind it, and the enclosures by way of the directory at the end of the file. FindSections walks
 * the sections once, because their number depends on the form, and keeps the positions from which
 * items, originators and styled text are then opened. SourceAt moves the shared stream, so a
 * caller must be done with the reference before it calls anything that may seek. The header record
 * and the directory are kept after their first reading too.
 */
#include "convert/desktopmsg/read_lk_remote.h"

#include <algorithm>
#include <array>

#include "convert/core/byte_filter.h"
#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/mime/address_list.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

// Stands where a copy for other desktop clients leaves out the styled text.
constexpr std::string_view kNativeFiller("\0x0\0x0\0x0\0x0_F", StyledTextRecord::kSize);

// With a recipientType, just the entries of that mark come back. This takes several lists out of
// one originators section and keeps blind copies out of Cc.
AddressList LoadAddresses(std::string_view block, uint8_t charset, uint8_t recipientType = 0) {
  AddressList list;
  list.LoadStored(block, charset, recipientType);
  return list;
}

// Puts a length in front again, as a section needs one. It has 16 bits, so more than 65535 bytes
// would get a wrong one.
std::unique_ptr<ByteStream> OpenSection(std::string_view bytes) {
  BigEndianWriter section;
  section.Word(static_cast<uint16_t>(bytes.size()));
  section.Text(bytes);
  return std::make_unique<ByteBuffer>(section.Record());
}

}  // namespace

// The stream must stand at its beginning here, as what is left in it counts as the length of the
// file.
ReadLKRemote::ReadLKRemote(std::unique_ptr<FileStream> source)
    : source_(std::move(source)), fileLength_(source_->Available()) {}

FileStream& ReadLKRemote::SourceAt(int64_t position) {
  source_->SetRange(position, FileStream::kToEnd);
  return *source_;
}

const DirectoryRecord& ReadLKRemote::LoadHeaderRecord() {
  if (!header_) header_ = DirectoryRecord(ReadExactly(SourceAt(0), DirectoryRecord::kSize));
  return *header_;
}

MessageEnvelope ReadLKRemote::ReadMessageInfo(uint8_t charset) {
  // Kept before FindSections builds the form with it. A later call with another charset marks the
  // addresses anew but leaves the form as it was.
  charset_ = charset;
  const DirectoryRecord& header = LoadHeaderRecord();
  MessageEnvelope envelope;

  FileStream& source = SourceAt(DirectoryRecord::kSize);
  SkipSection(source);  // the form
  SkipSection(source);
  envelope.to = LoadAddresses(ReadSection(source), charset);
  envelope.cc = LoadAddresses(ReadSection(source), charset, kCcType);

  // FindSections may move the shared stream, so To and Cc have to be read before this.
  const std::string originators = ReadSection(SourceAt(FindSections().originators));
  envelope.sender = LoadAddresses(originators, charset, kSenderType);
  envelope.from = LoadAddresses(originators, charset, kFromType);
  // In a section from WriteEnvelopeAddressBlock these addresses carry kReplyToType, so they come
  // back in replyTo.
  envelope.resentFrom = LoadAddresses(originators, charset, kResentFromType);
  envelope.replyTo = LoadAddresses(originators, charset, kReplyToType);

  envelope.subject = ReadNthItemText(1);
  envelope.shortSubject.AssignBytes(header.GetSubject());
  envelope.messageId = header.GetUid();
  envelope.hasDate = header.GetDeliveryTime() != 0;
  if (envelope.hasDate) envelope.date.SetFromSeconds(header.GetDeliveryTime());
  envelope.priority = static_cast<int16_t>(header.GetPriority());
  // Priority 0 doubles as the mark of a report.
  envelope.isReport = envelope.priority == 0;
  envelope.receiptRequested = header.Has(DirectoryRecord::kReceiptRequested);
  envelope.hasStyledText = header.Has(DirectoryRecord::kHasStyledText);
  envelope.isUnsend = header.Has(DirectoryRecord::kUnsend);
  return envelope;
}

const LKForm& ReadLKRemote::ReadForm() {
  // Called for its side effect: it fills form_.
  FindSections();
  return form_;
}

FormFieldCursor* ReadLKRemote::GetFormFields() {
  FindSections();
  return formFields_->IsEmpty() ? nullptr : formFields_.get();
}

// A checkbox has a bare 16-bit word and an edit text has a section. One checkbox and three edit
// texts thus mean one word, two values, the body, the run of 114 bytes and the originators.
// positions_ is set last, so after a walk that throws the next call starts afresh.
const ReadLKRemote::Positions& ReadLKRemote::FindSections() {
  if (positions_) return *positions_;
  FileStream& source = SourceAt(DirectoryRecord::kSize);
  form_ = LKForm(ReadSection(source), charset_);
  formFields_ = std::make_unique<FormFieldCursor>(form_);
  constexpr int kSectionsBeforeValues = 3;  // a reserved one, and the addresses of To and Cc
  for (int i = 0; i < kSectionsBeforeValues; ++i) SkipSection(source);

  Positions positions;
  const int checkboxes = form_.CountItems(FormItem::kCheckbox);
  for (int i = 1; i <= checkboxes; ++i) formFields_->SetCheckboxValue(i, source.ReadInt16BE());
  positions.editValues = source.Tell();
  const int editTexts = form_.CountItems(FormItem::kEditText);
  // Stops before the last edit text: that is the body, which is stepped over and not loaded.
  for (int i = 1; i < editTexts; ++i) formFields_->SetEditValue(i, ReadSection(source));
  if (editTexts > 0) SkipSection(source);  // the body
  source.Skip(kReservedRunSize);
  positions.originators = source.Tell();
  SkipSection(source);
  positions.styledText = source.Tell();
  return positions_.emplace(positions);
}

std::unique_ptr<FileStream> ReadLKRemote::OpenNthItem(int n) {
  // Without edit texts even item 0, which is then FormItemCount(), gives an empty stream, as does
  // a number past the last. Otherwise 0 and below open the first item.
  if (std::max(n, 1) > FormItemCount()) return source_->MakeSubStream(0, 0);
  FileStream& source = SourceAt(FindSections().editValues);
  for (int i = 1; i < n; ++i) SkipSection(source);
  // A length of 40000 read as a signed number is -25536; the cast turns it back.
  const auto length = static_cast<uint16_t>(source.ReadInt16BE());
  if (length > source.Available()) ThrowStreamDamaged();
  return source_->MakeSubStream(source.Tell(), length);
}

// Cuts the text at 250 bytes, which a Str255 can hold: a subject of 300 bytes loses its last 50.
Str255 ReadLKRemote::ReadNthItemText(int n) {
  constexpr size_t kMaxText = 250;
  std::array<char, kMaxText> text;
  return Str255(std::string_view(text.data(), OpenNthItem(n)->Read(text.data(), text.size())));
}

std::unique_ptr<FileStream> ReadLKRemote::OpenStyledText() {
  const int64_t position = FindSections().styledText;
  // A message may claim a styled text that was left out for its length. Its enclosures follow at once then.
  if (EnclosureCount() > 0 && DirectoryEntry(1).recordPosition == position) return nullptr;

  // The look into the directory may have moved the shared stream, so it is placed only now.
  FileStream& source = SourceAt(position);
  std::array<char, StyledTextRecord::kSize> bytes;
  if (source.Read(bytes.data(), bytes.size()) < bytes.size()) return nullptr;
  const auto record = StyledTextRecord::FromBytes({bytes.data(), bytes.size()});
  // A document of 10 bytes has the length 20 in its record. In 64 bits a length below 10 comes out
  // negative and is refused below, where 32 unsigned bits would wrap to a huge one.
  const int64_t length = int64_t{record.length} - StyledTextRecord::kLengthOverhead;
  if (!record.HasRtfTag() || length < 0 || length > source.Available()) return nullptr;
  return source_->MakeSubStream(source.Tell(), length);
}

std::unique_ptr<ByteStream> ReadLKRemote::OpenNativeStream() {
  // Asked for first, since FindSections may seek and would disturb the walk below.
  const int64_t end = FindSections().styledText;
  FileStream& source = SourceAt(DirectoryRecord::kSize);
  constexpr int kSectionsBeforeCc = 3;
  for (int i = 0; i < kSectionsBeforeCc; ++i) SkipSection(source);
  const int64_t ccStart = source.Tell();
  // Leaving out entries changes the length of the section, so it is built anew in memory, while
  // the parts around it come straight from the file.
  auto cc = OpenSection(WithoutBlindCopies(ReadSection(source)));
  const int64_t ccEnd = source.Tell();

  auto join = [](std::unique_ptr<ByteStream> first, std::unique_ptr<ByteStream> second) {
    return std::make_unique<ConcatStream>(std::move(first), std::move(second));
  };
  return join(join(source_->MakeSubStream(0, ccStart), std::move(cc)),
              join(source_->MakeSubStream(ccEnd, end - ccEnd),
                   std::make_unique<ByteBuffer>(std::string(kNativeFiller))));
}

int ReadLKRemote::EnclosureCount() {
  const uint16_t count = LoadHeaderRecord().GetEnclosureCount();
  if (count > kMaxEnclosures) throw mac_error(kMacEndOfFile);
  return count;
}

const std::vector<EnclosureDirectoryEntry>& ReadLKRemote::LoadEnclosureDirectory() {
  if (directory_) return *directory_;
  // Two enclosures put the start 96 bytes before the end. A count too large for the file puts it
  // inside the header record or below 0, which is refused.
  const int64_t start = fileLength_ - EnclosureCount() * static_cast<int64_t>(EnclosureDirectoryEntry::kSize);
  if (start < static_cast<int64_t>(DirectoryRecord::kSize)) throw mac_error(kMacEndOfFile);
  FileStream& source = SourceAt(start);
  std::vector<EnclosureDirectoryEntry> directory;
  // EnclosureCount() answers from the kept header record here, so it does not move the stream
  // between entries.
  for (int i = 0; i < EnclosureCount(); ++i) {
    directory.push_back(
        EnclosureDirectoryEntry::FromBytes(ReadExactly(source, EnclosureDirectoryEntry::kSize)));
  }
  return directory_.emplace(std::move(directory));
}

const EnclosureDirectoryEntry& ReadLKRemote::DirectoryEntry(int n) {
  const auto& directory = LoadEnclosureDirectory();
  if (n < 1 || n > std::ssize(directory)) throw mac_error(kMacEndOfFile);
  return directory[static_cast<size_t>(n) - 1];
}

int64_t ReadLKRemote::ForksPosition(int n) {
  return int64_t{DirectoryEntry(n).recordPosition} + static_cast<int64_t>(EnclosureRecord::kSize);
}

EnclosureRecord ReadLKRemote::ReadEnclosureRecord(int n) {
  const int64_t forks = ForksPosition(n);
  if (forks > fileLength_) throw mac_error(kMacEndOfFile);
  auto record = EnclosureRecord::FromBytes(
      ReadExactly(SourceAt(DirectoryEntry(n).recordPosition), EnclosureRecord::kSize));
  // The sum is made in 64 bits, so two huge lengths cannot wrap around and pass.
  if (forks + record.dataForkLength + record.resourceForkLength > fileLength_) throw mac_error(kMacEndOfFile);
  return record;
}

Str255 ReadLKRemote::GetEnclosureName(int n) { return DirectoryEntry(n).name; }

ReadLKRemote::EnclosureForks ReadLKRemote::GetEnclosureForks(int n) {
  const EnclosureRecord record = ReadEnclosureRecord(n);
  const int64_t start = ForksPosition(n);
  EnclosureForks forks;
  if (record.dataForkLength > 0) forks.data = source_->MakeSubStream(start, record.dataForkLength);
  if (record.resourceForkLength > 0) {
    // The resource fork follows the data fork directly: behind 4 bytes of data it begins at start
    // + 4.
    forks.resource = source_->MakeSubStream(start + record.dataForkLength, record.resourceForkLength);
  }
  return forks;
}

std::unique_ptr<MacFileStream> ReadLKRemote::OpenEnclosure(int n) {
  const EnclosureRecord record = ReadEnclosureRecord(n);
  EnclosureForks forks = GetEnclosureForks(n);
  auto file = std::make_unique<MacFileStream>(std::move(forks.data), record.dataForkLength,
                                              std::move(forks.resource), record.resourceForkLength);
  file->name = GetEnclosureName(n);
  file->fileType = record.fileType;
  file->creator = record.creator;
  file->finderFlags = record.finderFlags;
  file->creationTime = UnixFromStoredDate(record.creationDate);
  file->modificationTime = UnixFromStoredDate(record.modificationDate);
  return file;
}

}  // namespace lark
