/*
 * Writes a message into one file in the desktop client's format, either composed from a form and
 * an envelope or carried over, section by section, from a source that is already in that format.
 * Both ways put the directory record first and then write strictly in sequence, noting the size of
 * the body text because a styled text block refers to it later. Enclosures are appended behind
 * that, and their positions are kept in memory. Finishing overwrites the record at the start and
 * adds the list of enclosures at the end, so enclosures can't be added or dropped after it.
 */
#include "convert/desktopmsg/write_lk_remote.h"

#include <algorithm>
#include <memory>

#include "convert/coders/charset_registry.h"
#include "convert/coders/text_to_rtf.h"
#include "convert/core/char_ports.h"
#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/core/str255.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/notice_texts.h"
#include "convert/mime/address_list.h"

namespace lark {
namespace {

constexpr FourCharCode kHeaderCode = FourChars("LKP3");

// Takes the last address of the first list that has one, in the order from, sender, reply-to.
// Without any, the name is empty.
std::string StoredNameOfAuthor(const MessageEnvelope& envelope) {
  for (const AddressList* list : {&envelope.from, &envelope.sender, &envelope.replyTo}) {
    if (!list->empty()) return StoredName(list->back());
  }
  return {};
}

// A plain name, whatever the sender wrote: it must lead to no other folder. What can't stand in a file name
// becomes "_", so that "Invoice 12/2024" keeps its number.
Str255 StoredFileName(const Str255& name, size_t maximum) {
  std::string plain;
  bool isTrail = false;  // the second half of a Japanese letter may look like a backslash
  for (const uint8_t c : name.View()) {
    // In Shift-JIS the bytes 0x95 0x5C are one letter, so that 0x5C stays; after a plain "a" the
    // same byte is a backslash and becomes "_".
    const bool isForbidden = c < ' ' || c == 0x7F || c == '/' || c == ':' || (c == '\\' && !isTrail);
    plain.push_back(isForbidden ? '_' : static_cast<char>(c));
    // A second byte is never tested as a lead. Otherwise one in the lead range would make the
    // letter after it pass for a second half.
    isTrail = !isTrail && IsShiftJisLead(c);
  }
  // ".." becomes "__", while ".txt" stays. An empty name gets here too and remains empty.
  if (plain.find_first_not_of('.') == plain.npos)
    plain.assign(plain.size(), '_');  // the folder or its parent
  return ShortenFileName(Str255(plain), maximum);
}

}  // namespace

// Starts from a blank record, so anything set in header_ before, such as a failed delivery, is
// lost. Marks of that kind have to come after the message is written.
void WriteLKRemote::BuildHeaderRecord(const MessageEnvelope& envelope, bool hasStyledText) {
  header_ = DirectoryRecord();
  ResetHeaderFields();
  header_.SetState(DirectoryRecord::kNotFiled);
  header_.Set(DirectoryRecord::kReceiptRequested, envelope.receiptRequested);
  header_.Set(DirectoryRecord::kHasStyledText, hasStyledText);
  header_.Set(DirectoryRecord::kPartial, GetLargeMessageFlag());
  header_.SetPriority(envelope.isReport ? 0 : static_cast<uint16_t>(envelope.priority));
  header_.SetCorrespondent(StoredNameOfAuthor(envelope));
  header_.SetStamp(envelope.date.ToSeconds());
  SetHeaderSubject(envelope.subject.View());
}

void WriteLKRemote::ResetHeaderFields() {
  header_.ClearClientFields();
  header_.SetFileName({});
  header_.SetUid(GetUniqueId());
}

// A subject of exactly kMaxSubject bytes has no continuation; one byte more puts that byte there.
void WriteLKRemote::SetHeaderSubject(std::string_view subject) {
  header_.SetSubject(subject);
  if (subject.size() <= DirectoryRecord::kMaxSubject) return;
  header_.SetSubjectContinuation(subject.substr(DirectoryRecord::kMaxSubject));
}

void WriteLKRemote::AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) {
  AppendEnclosure(info, dataFork, [resourceFork] { return resourceFork; });
}

// Both forks come from the same stream, which is switched over in place. The switch therefore
// waits in a function until the data fork is copied; done earlier, it would lose that fork.
void WriteLKRemote::AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) {
  AppendEnclosure(info, &file, [&file] {
    file.SwitchToResourceFork();
    return &file;
  });
}

void WriteLKRemote::AppendEnclosure(const EnclosureInfo& info, ByteStream* dataFork,
                                    const std::function<ByteStream*()>& openResourceFork) {
  // Tested before anything is written, so a refused enclosure needs no clean-up.
  if (IsFull()) throw mac_error(kMacFailure);
  const int64_t start = file_.Seek(SeekFrom::kEnd, 0);
  try {
    WriteEnclosure(info, start, dataFork, openResourceFork);
  } catch (...) {
    // Cuts off the record and whatever was copied of the forks. As the entry is only added further
    // down, the file and enclosures_ still agree.
    file_.SetSize(start);
    throw;
  }
  // Shortened separately from the name in the enclosure's own record, since each place has its own
  // maximum.
  enclosures_.push_back({{.recordPosition = static_cast<uint32_t>(start),
                          .name = StoredFileName(info.name, EnclosureDirectoryEntry::kMaxName),
                          .fileType = info.fileType},
                         info.isConverterText});
}

// Needs at least one enclosure. Cutting at its record is enough because the last one reaches to
// the end of the file, which holds only until Finish has written the list behind it.
void WriteLKRemote::DropLastEnclosure() {
  file_.SetSize(enclosures_.back().entry.recordPosition);
  enclosures_.pop_back();
}

void WriteLKRemote::WriteEnclosure(const EnclosureInfo& info, int64_t start, ByteStream* dataFork,
                                   const std::function<ByteStream*()>& openResourceFork) {
  // What the desktop client keeps of the flags; the others belong to the sender's disk.
  constexpr uint16_t kKeptFinderFlags = 0x3D8E;
  // The mask turns the flags 0x6101 into 0x2100, for example: the bits 0x4001 are dropped.
  EnclosureRecord record{
      .name = StoredFileName(info.name, EnclosureRecord::kMaxName),
      .fileType = info.fileType,
      .creator = info.creator,
      .finderFlags = static_cast<uint16_t>(info.finderFlags & kKeptFinderFlags),
      .creationDate = StoredDateFromUnix(info.creationTime),
      .modificationDate = StoredDateFromUnix(info.modificationTime),
  };
  // Holds the place for now, so that the forks land right behind it.
  file_.Write(record.ToBytes());
  record.dataForkLength = CopyFork(dataFork);
  // Called only after the data fork is copied, as it may switch the very stream that fork was read
  // from.
  record.resourceForkLength = CopyFork(openResourceFork());

  // Once more, now that the lengths are known.
  file_.Seek(SeekFrom::kStart, start);
  // This leaves the position behind the record, not at the end of the file. AppendEnclosure and
  // Finish seek to the end themselves.
  file_.Write(record.ToBytes());
}

// A missing fork has length 0 and writes nothing. The length is measured in the file, not asked of
// the stream.
uint32_t WriteLKRemote::CopyFork(ByteStream* fork) {
  if (!fork) return 0;
  const int64_t start = file_.Tell();
  CopyStreamToFile(*fork, file_);
  // Readers count in signed 32-bit numbers.
  if (file_.Tell() > INT32_MAX) throw mac_error(kMacTextTooLong);
  return static_cast<uint32_t>(file_.Tell() - start);
}

// Counts what enclosures_ holds at the moment of the call, so it belongs after the last enclosure.
// With three of them, one being converter text, the counts are 3 and 1; the converter's own are
// part of both.
const DirectoryRecord& WriteLKRemote::FinishHeaderRecord() {
  header_.SetEnclosureCount(static_cast<uint16_t>(EnclosureCount()));
  header_.SetConverterTextCount(
      static_cast<uint8_t>(std::ranges::count(enclosures_, true, &Enclosure::isConverterText)));
  header_.SetHeaderCode(kHeaderCode);
  return header_;
}

void WriteLKRemote::Finish() {
  if (enclosures_.empty()) return;
  // The record has the same size as the one written first, so it replaces that one and leaves the
  // sections behind it alone.
  file_.Seek(SeekFrom::kStart, 0);
  file_.Write(FinishHeaderRecord().Bytes());
  file_.Seek(SeekFrom::kEnd, 0);
  for (const Enclosure& enclosure : enclosures_) file_.Write(enclosure.entry.ToBytes());
}

namespace {

// Readers take longer ones for negative lengths.
constexpr size_t kMaxValueSize = 32767;

std::string MakeBodyValue(const ComposedMessage& message, const std::string& fieldTemplate,
                          bool& overflowed) {
  ByteStream emptyBody;
  ByteStream& body = message.body ? *message.body : emptyBody;
  std::string value = ExpandFieldTemplate(message.headerValues, fieldTemplate, &body);
  // Besides a value that is too long, body text that the template left unread counts as overflow.
  // The result replaces the earlier value of the flag.
  overflowed = !body.AtEnd() || value.size() > kMaxValueSize;
  // The notice goes in front because WriteEditValue cuts at the end. A value of 32768 bytes with a
  // notice of 200 makes 32968, of which the last 201 are lost and the notice stays whole.
  if (overflowed) value.insert(0, message.overflowNotice);
  return value;
}

}  // namespace

// The order of the sections is the one in which WriteMessage reads them from a source, so a change
// here has to be matched there.
bool WriteLKRemote::WriteForm(const ComposedMessage& message) {
  const LKForm& form = message.form;
  // Readers show it in place of the plain text, which is a notice when only the header was fetched.
  ByteStream* const styledText = GetLargeMessageFlag() ? nullptr : message.styledText;
  BuildHeaderRecord(message.envelope, styledText != nullptr);
  file_.Write(header_.Bytes());
  WriteSection(file_, form.Block());
  // An empty section in the place of the one that WriteMessage copies unchanged.
  WriteSection(file_, {});
  WriteAddressListBlock(file_, message.envelope.to, kToType);
  WriteAddressListBlock(file_, message.envelope.cc, kCcType);
  const auto checkboxes = static_cast<size_t>(form.CountItems(FormItem::kCheckbox));
  // Two zero bytes for each checkbox: three of them take 6 bytes.
  file_.Write(std::string(checkboxes * sizeof(uint16_t), '\0'));
  const bool overflowed = WriteEditValues(message);
  file_.Write(std::string(kReservedRunSize, '\0'));
  WriteEnvelopeAddressBlock(file_, message.envelope);

  if (styledText && !overflowed) {
    // Counted from 0, so the last of four is 3. Without any it stays 0, since -1 would turn into
    // 65535 in the cast.
    const int lastEditText = std::max(form.CountItems(FormItem::kEditText) - 1, 0);
    WriteStyledTextBlock(*styledText, static_cast<uint16_t>(lastEditText));
  }
  return overflowed;
}

bool WriteLKRemote::WriteEditValues(const ComposedMessage& message) {
  const int count = message.form.CountItems(FormItem::kEditText);
  // A form without a field for the body can't show any of it.
  bool overflowed = count < 2 && message.body && !message.body->AtEnd();
  for (int i = 1; i <= count; ++i) {
    const std::string& fieldTemplate = message.form.FindItem(i, FormItem::kEditText)->text;
    // Tested before the last one, so a form with a single edit text shows the subject and no body.
    if (i == 1) {
      WriteEditValue(message.envelope.subject.View());
    } else if (i == count) {
      // With the notice in place of the body, the body isn't read and doesn't count as overflow.
      WriteEditValue(GetLargeMessageFlag() ? LargeMessageNotice(GetMessageSize(), message.charset)
                                           : MakeBodyValue(message, fieldTemplate, overflowed));
    } else if (message.headerValues) {
      WriteEditValue(ExpandFieldTemplate(message.headerValues, fieldTemplate, nullptr));
    } else {
      // Even without a value a section is written, because there has to be one for each edit text.
      WriteEditValue({});
    }
  }
  return overflowed;
}

void WriteLKRemote::WriteEditValue(std::string_view value) {
  value = value.substr(0, kMaxValueSize);
  WriteSection(file_, value);
  // Overwritten by each value. The body comes last, so its size is what remains for
  // WriteStyledTextBlock.
  bodySize_ = static_cast<uint32_t>(value.size());
}

// To be called once the body value is written, as the record takes its size from bodySize_.
void WriteLKRemote::WriteStyledTextBlock(ByteStream& styledText, uint16_t editText) {
  StyledTextRecord record{.tag = StyledTextRecord::kRtfTag, .editText = editText, .editTextSize = bodySize_};
  const int64_t start = file_.Tell();
  file_.Write(record.ToBytes());
  CopyStreamToFile(styledText, file_);

  // Only now the length is known.
  const int64_t end = file_.Tell();
  // 500 bytes of RTF give 500 + kLengthOverhead; the record itself is taken off.
  record.length = static_cast<uint32_t>(end - start - static_cast<int64_t>(StyledTextRecord::kSize)) +
                  StyledTextRecord::kLengthOverhead;
  file_.Seek(SeekFrom::kStart, start);
  file_.Write(record.ToBytes());
  // Back to the end, so that the next write doesn't run over the RTF.
  file_.Seek(SeekFrom::kStart, end);
}

namespace {

// A message that came in the desktop format keeps what its sender's client marked its addresses with, while
// the addresses themselves are taken from the received header.

void SetTypes(AddressEntry& entry, uint8_t type1, uint8_t type2, uint8_t type3) {
  entry.type1 = type1;
  entry.type2 = type2;
  entry.type3 = type3;
}

void CopyTypes(const AddressEntry& from, AddressEntry& to) {
  SetTypes(to, from.type1, from.type2, from.type3);
}

// None for an empty section.
std::optional<AddressList> ReadSourceAddresses(ByteStream& source) {
  // Read even when it is empty, so that the source moves on to the next section.
  const std::string block = ReadSection(source);
  if (block.empty()) return std::nullopt;
  AddressList list;
  // Only the marks are copied out of this list, so its text doesn't get into the new file.
  list.LoadStored(block, kCharsetLatin1);
  return list;
}

// Gives each address the marks of the same address in `source`.
void MergeAddressTypes(const AddressList& source, AddressList& target) {
  for (AddressEntry& entry : target) {
    // IndexOf counts from 1 and gives 0 for an address that isn't there; such an entry keeps the
    // marks it has.
    if (const size_t position = source.IndexOf(entry)) CopyTypes(source[position - 1], entry);
  }
}

// Gives the first address the marks of the first one in `source`, or those of a desktop user when that is
// empty.
void SetFirstAddressTypes(const AddressList& source, AddressList& target) {
  if (target.empty()) return;
  if (source.empty()) {
    SetTypes(target.front(), kFormatLarkspire, kEncodingBinHex, kPlatformLarkspire);
  } else {
    CopyTypes(source.front(), target.front());
  }
}

// What a message may say about itself. Whether it was read, or is complete, its receiver knows better.
constexpr uint8_t kCarriedStatus =
    DirectoryRecord::kReceiptRequested | DirectoryRecord::kClientMark | DirectoryRecord::kHasStyledText;

// The edit text that holds the body, counted from 0: the first with a scroll bar, else the last.
int FindBodyEditField(const LKForm& form) {
  // With five edit texts and a scroll bar on the third, the result is 2; with no scroll bar it is
  // 4. A form without edit texts gives 0.
  const int count = form.CountItems(FormItem::kEditText);
  for (int i = 1; i <= count; ++i) {
    if (form.FindItem(i, FormItem::kEditText)->hasScrollBar) return i - 1;
  }
  return std::max(count - 1, 0);
}

void CopySection(ByteStream& source, VELLO_File& file) { WriteSection(file, ReadSection(source)); }

void WriteCarriedAddresses(ByteStream& source, VELLO_File& file, AddressList& list, uint8_t recipientType) {
  if (auto carried = ReadSourceAddresses(source)) MergeAddressTypes(*carried, list);
  WriteAddressListBlock(file, list, recipientType);
}

// One section of the source serves four lists, and only the first address of each is marked. The
// envelope changed here is WriteMessage's own copy.
void WriteCarriedOriginators(ByteStream& source, VELLO_File& file, MessageEnvelope& envelope) {
  if (auto carried = ReadSourceAddresses(source)) {
    for (AddressList* list :
         {&envelope.from, &envelope.resentFrom, &envelope.replyTo, &envelope.dispositionNotificationTo}) {
      SetFirstAddressTypes(*carried, *list);
    }
  }
  WriteEnvelopeAddressBlock(file, envelope);
}

// An RTF document of the text, in a work file; null when it came out empty.
std::unique_ptr<ScratchFile> MakeStyledText(ByteStream& htmlText, uint8_t charset) {
  auto document = std::make_unique<ScratchFile>();
  // Reads the HTML and writes into the work file. The caller has to keep the returned file for as
  // long as it reads from it.
  VelloConvertorStream port(htmlText, document->GetFile());
  TextToRtf converter(port);
  converter.Convert(port, charset, TextFormat::kHtml);
  converter.WriteDocument();
  if (document->GetFile().GetSize() == 0) return nullptr;
  return document;
}

}  // namespace

// Reads the source and writes the file in step. Each part has to be read or skipped even where its
// content is replaced, or everything behind it would be taken from the wrong place.
void WriteLKRemote::WriteMessage(ByteStream& source, MessageEnvelope envelope, uint8_t charset,
                                 ByteStream* htmlText) {
  TakeCarriedHeader(ReadExactly(source, DirectoryRecord::kSize), envelope);
  file_.Write(header_.Bytes());
  const LKForm form(ReadSection(source));
  WriteSection(file_, form.Block());
  CopySection(source, file_);
  WriteCarriedAddresses(source, file_, envelope.to, kToType);
  WriteCarriedAddresses(source, file_, envelope.cc, kCcType);

  const auto checkboxes = static_cast<size_t>(form.CountItems(FormItem::kCheckbox));
  file_.Write(ReadExactly(source, checkboxes * sizeof(uint16_t)));
  const int bodyField = FindBodyEditField(form);
  for (int i = 0; i < form.CountItems(FormItem::kEditText); ++i) {
    const std::string value = ReadSection(source);
    // Needed in case the styled text is made anew, because its record states this size.
    if (i == bodyField) bodySize_ = static_cast<uint32_t>(value.size());
    WriteSection(file_, value);
  }
  source.Skip(kReservedRunSize);
  // The source's bytes are passed over, and the start of the new header record goes here instead.
  file_.Write(header_.Bytes().substr(0, kReservedRunSize));
  WriteCarriedOriginators(source, file_, envelope);

  if (header_.Has(DirectoryRecord::kHasStyledText)) {
    const bool written = WriteCarriedStyledText(source, static_cast<uint16_t>(bodyField), charset, htmlText);
    // The flag came from the source and is cleared when no styled text was written, so that the
    // record from FinishHeaderRecord doesn't promise any.
    header_.Set(DirectoryRecord::kHasStyledText, written);
  }
}

void WriteLKRemote::TakeCarriedHeader(std::string_view bytes, const MessageEnvelope& envelope) {
  header_ = DirectoryRecord(bytes);
  ResetHeaderFields();
  // Comes before the flags below: kPartial isn't among the carried ones and is set from this
  // conversion.
  header_.KeepStatus(kCarriedStatus);
  // Only ever sets the flag, so a request in either the source or the envelope is enough.
  if (envelope.receiptRequested) header_.Set(DirectoryRecord::kReceiptRequested);
  header_.Set(DirectoryRecord::kPartial, GetLargeMessageFlag());
  // The source's enclosures aren't copied with it; FinishHeaderRecord puts in the new count.
  header_.SetEnclosureCount(0);
  header_.SetStamp(envelope.date.ToSeconds());
  // Written anew, so that no length byte reaches out of its field.
  header_.SetCorrespondent(header_.GetCorrespondent());
  header_.SetSubject(header_.GetSubject());
  // A shorter subject stays as the source's record has it.
  if (envelope.subject.Length() > DirectoryRecord::kMaxSubject) SetHeaderSubject(envelope.subject.View());
}

// False when the message has none: copies sent to other desktop clients only hold its place.
bool WriteLKRemote::WriteCarriedStyledText(ByteStream& source, uint16_t bodyField, uint8_t charset,
                                           ByteStream* htmlText) {
  std::string bytes(StyledTextRecord::kSize, '\0');
  if (source.Read(bytes.data(), bytes.size()) < bytes.size()) return false;
  const auto record = StyledTextRecord::FromBytes(bytes);
  if (record.length == 0) return false;
  if (htmlText && !record.HasRtfTag()) {
    // When the HTML yields nothing, the source's own block is copied below.
    if (auto document = MakeStyledText(*htmlText, charset)) {
      FileStream rtf(document->GetFile());
      WriteStyledTextBlock(rtf, bodyField);
      return true;
    }
  }

  // A smaller length would make the subtraction below go under zero. An equal one means a block
  // without text, which is copied as it is.
  if (record.length < StyledTextRecord::kLengthOverhead) return false;
  const int64_t start = file_.Tell();
  const int64_t size = record.length - StyledTextRecord::kLengthOverhead;
  file_.Write(bytes);
  CopyStreamToFile(source, file_, size);
  // If the source ends after 80 of 100 bytes, the position is 20 short, and the whole block is
  // taken out again.
  if (file_.Tell() == start + static_cast<int64_t>(bytes.size()) + size) return true;
  file_.SetSize(start);
  return false;
}

}  // namespace lark
