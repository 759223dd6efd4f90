/*
 * Stores a message that is already in the desktop client's format, reading the source and writing
 * the new file side by side. Form, checkboxes and values pass through unchanged, while the
 * addresses come from the envelope and take over only the marks of the stored ones. The header
 * record is adapted first, and its styled text flag then decides whether a block is looked for at
 * the end. That block is copied, made anew from HTML or left out, and the flag is set to match.
 */
#include <memory>

#include "convert/coders/text_to_rtf.h"
#include "convert/core/char_ports.h"
#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/core/scratch_file.h"
#include "convert/desktopmsg/carried_address_types.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/originator_block.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/mime/address_blocks.h"

namespace lark {
namespace {

// What a message may say about itself. Whether it was read, or is complete, its receiver knows better.
constexpr uint8_t kCarriedStatus =
    DirectoryRecord::kReceiptRequested | DirectoryRecord::kClientMark | DirectoryRecord::kHasStyledText;

// The edit text that holds the body, counted from 0: the first with a scroll bar, else the last.
int FindBodyEditField(const LKForm& form) {
  const int count = form.CountItems(FormItem::kEditText);
  for (int i = 1; i <= count; ++i) {
    if (form.FindItem(i, FormItem::kEditText)->hasScrollBar) return i - 1;
  }
  return std::max(count - 1, 0);
}

void CopySection(ByteStream& source, VELLO_File& file) { WriteSection(file, ReadSection(source)); }

void WriteCarriedAddresses(ByteStream& source, VELLO_File& file, AddressList& list, uint8_t recipientType) {
  // An empty section leaves the list with the marks it already has.
  if (auto carried = ReadSourceAddresses(source)) MergeAddressTypes(*carried, list);
  WriteAddressListBlock(file, list, recipientType);
}

void WriteCarriedOriginators(ByteStream& source, VELLO_File& file, MessageEnvelope& envelope) {
  if (auto carried = ReadSourceAddresses(source)) {
    for (AddressList* list :
         {&envelope.from, &envelope.resentFrom, &envelope.replyTo, &envelope.dispositionNotificationTo}) {
      // The four lists share the marks of the first stored address.
      SetFirstAddressTypes(*carried, *list);
    }
  }
  WriteEnvelopeAddressBlock(file, envelope);
}

// An RTF document of the text, in a work file; null when it came out empty.
std::unique_ptr<ScratchFile> MakeStyledText(ByteStream& htmlText, uint8_t charset) {
  auto document = std::make_unique<ScratchFile>();
  VelloConvertorStream port(htmlText, document->GetFile());
  TextToRtf converter(port);
  converter.Convert(port, charset, TextFormat::kHtml);
  converter.WriteDocument();
  // An empty document counts as none, which sends the caller back to the block in the source.
  if (document->GetFile().GetSize() == 0) return nullptr;
  return document;
}

}  // namespace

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
  // Two bytes for each checkbox of the form, so the form has to be read first.
  file_.Write(ReadExactly(source, checkboxes * sizeof(uint16_t)));
  const int bodyField = FindBodyEditField(form);
  for (int i = 0; i < form.CountItems(FormItem::kEditText); ++i) {
    const std::string value = ReadSection(source);
    // Unlike in a composed message, the body needn't be the last value, so its size is noted only
    // at its own field.
    if (i == bodyField) bodySize_ = static_cast<uint32_t>(value.size());
    WriteSection(file_, value);
  }
  // Skipped in the source, as the originators are read right behind it.
  source.Skip(kReservedRunSize);
  file_.Write(header_.Bytes().substr(0, kReservedRunSize));
  WriteCarriedOriginators(source, file_, envelope);

  if (header_.Has(DirectoryRecord::kHasStyledText)) {
    const bool written = WriteCarriedStyledText(source, static_cast<uint16_t>(bodyField), charset, htmlText);
    header_.Set(DirectoryRecord::kHasStyledText, written);
  }
}

void WriteLKRemote::TakeCarriedHeader(std::string_view bytes, const MessageEnvelope& envelope) {
  header_ = DirectoryRecord(bytes);
  ResetHeaderFields();
  // Has to precede the flags set below, which describe this copy and not the one that was sent.
  header_.KeepStatus(kCarriedStatus);
  if (envelope.receiptRequested) header_.Set(DirectoryRecord::kReceiptRequested);
  header_.Set(DirectoryRecord::kPartial, GetLargeMessageFlag());
  header_.SetEnclosureCount(0);
  header_.SetStamp(envelope.date.ToSeconds());
  // Written anew, so that no length byte reaches out of its field.
  header_.SetCorrespondent(header_.GetCorrespondent());
  header_.SetSubject(header_.GetSubject());
  // Only a subject too long for its field is taken from the envelope, with the rest as
  // continuation.
  if (envelope.subject.Length() > DirectoryRecord::kMaxSubject) SetHeaderSubject(envelope.subject.View());
}

// False when the message has none: copies sent to other desktop clients only hold its place.
bool WriteLKRemote::WriteCarriedStyledText(ByteStream& source, uint16_t bodyField, uint8_t charset,
                                           ByteStream* htmlText) {
  std::string bytes(StyledTextRecord::kSize, '\0');
  // A source that ends before a whole record has no styled text; nothing has been written yet.
  if (source.Read(bytes.data(), bytes.size()) < bytes.size()) return false;
  const auto record = StyledTextRecord::FromBytes(bytes);
  if (record.length == 0) return false;
  if (htmlText && !record.HasRtfTag()) {
    if (auto document = MakeStyledText(*htmlText, charset)) {
      FileStream rtf(document->GetFile());
      WriteStyledTextBlock(rtf, bodyField);
      return true;
    }
  }

  // Guards the subtraction below, which would otherwise go under zero.
  if (record.length < StyledTextRecord::kLengthOverhead) return false;
  const int64_t start = file_.Tell();
  const int64_t size = record.length - StyledTextRecord::kLengthOverhead;
  file_.Write(bytes);
  CopyStreamToFile(source, file_, size);
  // Holds only when all the announced bytes were there. A block cut short is removed, and the
  // caller clears the flag.
  if (file_.Tell() == start + static_cast<int64_t>(bytes.size()) + size) return true;
  file_.SetSize(start);
  return false;
}

}  // namespace lark
