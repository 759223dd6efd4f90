/*
 * Composes a message in the desktop client's format from a form, an envelope and a body. The
 * header record goes first, then the form, the recipients, the checkbox states, one value for each
 * edit text and the originators. The values are written before the styled text for two reasons:
 * they show whether the body fits, without which no styled text follows, and they leave behind the
 * size that its record needs.
 */
#include <algorithm>

#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/notice_texts.h"
#include "convert/desktopmsg/originator_block.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/mime/address_blocks.h"

namespace lark {
namespace {

// Readers take longer ones for negative lengths.
constexpr size_t kMaxValueSize = 32767;

std::string MakeBodyValue(const ComposedMessage& message, const std::string& fieldTemplate,
                          bool& overflowed) {
  ByteStream emptyBody;
  // Without a body the template is still expanded, with an empty stream in its place.
  ByteStream& body = message.body ? *message.body : emptyBody;
  std::string value = ExpandFieldTemplate(message.headerValues, fieldTemplate, &body);
  overflowed = !body.AtEnd() || value.size() > kMaxValueSize;
  // Put in before WriteEditValue cuts the value to 32767 bytes, so the cut falls on the body's end
  // and not on the notice.
  if (overflowed) value.insert(0, message.overflowNotice);
  return value;
}

}  // namespace

bool WriteLKRemote::WriteForm(const ComposedMessage& message) {
  const LKForm& form = message.form;
  // Readers show it in place of the plain text, which is a notice when only the header was fetched.
  ByteStream* const styledText = GetLargeMessageFlag() ? nullptr : message.styledText;
  // The header states whether there is styled text, so that is decided before the first write.
  BuildHeaderRecord(message.envelope, styledText != nullptr);
  file_.Write(header_.Bytes());
  WriteSection(file_, form.Block());
  WriteSection(file_, {});
  WriteAddressListBlock(file_, message.envelope.to, kToType);
  WriteAddressListBlock(file_, message.envelope.cc, kCcType);
  const auto checkboxes = static_cast<size_t>(form.CountItems(FormItem::kCheckbox));
  file_.Write(std::string(checkboxes * sizeof(uint16_t), '\0'));
  const bool overflowed = WriteEditValues(message);
  file_.Write(std::string(kReservedRunSize, '\0'));
  WriteEnvelopeAddressBlock(file_, message.envelope);

  if (styledText && !overflowed) {
    const int lastEditText = std::max(form.CountItems(FormItem::kEditText) - 1, 0);
    WriteStyledTextBlock(*styledText, static_cast<uint16_t>(lastEditText));
  }
  return overflowed;
}

bool WriteLKRemote::WriteEditValues(const ComposedMessage& message) {
  // The first edit text takes the subject and the last one the body, so it needs two to show both.
  const int count = message.form.CountItems(FormItem::kEditText);
  // A form without a field for the body can't show any of it.
  bool overflowed = count < 2 && message.body && !message.body->AtEnd();
  for (int i = 1; i <= count; ++i) {
    const std::string& fieldTemplate = message.form.FindItem(i, FormItem::kEditText)->text;
    if (i == 1) {
      WriteEditValue(message.envelope.subject.View());
    } else if (i == count) {
      WriteEditValue(GetLargeMessageFlag() ? LargeMessageNotice(GetMessageSize(), message.charset)
                                           : MakeBodyValue(message, fieldTemplate, overflowed));
    } else if (message.headerValues) {
      // No body is passed, so these fields can't use up what the last one is to show.
      WriteEditValue(ExpandFieldTemplate(message.headerValues, fieldTemplate, nullptr));
    } else {
      WriteEditValue({});
    }
  }
  return overflowed;
}

void WriteLKRemote::WriteEditValue(std::string_view value) {
  value = value.substr(0, kMaxValueSize);
  WriteSection(file_, value);
  // After the loop this is the size of the last value, the body as it was cut.
  bodySize_ = static_cast<uint32_t>(value.size());
}

void WriteLKRemote::WriteStyledTextBlock(ByteStream& styledText, uint16_t editText) {
  StyledTextRecord record{.tag = StyledTextRecord::kRtfTag, .editText = editText, .editTextSize = bodySize_};
  const int64_t start = file_.Tell();
  file_.Write(record.ToBytes());
  CopyStreamToFile(styledText, file_);

  // Only now the length is known.
  const int64_t end = file_.Tell();
  // The record was written once without its length to hold the place. The length covers the RTF
  // and a fixed overhead, but not the record.
  record.length = static_cast<uint32_t>(end - start - static_cast<int64_t>(StyledTextRecord::kSize)) +
                  StyledTextRecord::kLengthOverhead;
  file_.Seek(SeekFrom::kStart, start);
  file_.Write(record.ToBytes());
  file_.Seek(SeekFrom::kStart, end);
}

}  // namespace lark
