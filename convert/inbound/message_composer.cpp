#include "convert/inbound/message_composer.h"

#include <string>

#include "convert/desktopmsg/notice_texts.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/inbound/inbound_texts.h"
#include "platform/clock.h"

namespace lark {
namespace {

// Encloses a text that the conversion itself makes.
void EncloseText(WriteLKRemote& writer, std::string_view name, ByteStream& text) {
  const int64_t now = UnixSeconds();
  const EnclosureInfo info{.name = Str255(name),
                           .fileType = FourChars("TEXT"),
                           .creator = FourChars("ttxt"),
                           .creationTime = now,
                           .modificationTime = now,
                           .isMessageBody = true};
  writer.AddEnclosure(info, &text, nullptr);
}

void WriteFormAndText(WriteLKRemote& writer, const DesktopMessageParts& message) {
  const std::string notice = LoadNoticeText(kBodyOverflowNotice, message.charset);
  const bool overflowed = writer.WriteForm({.form = message.form,
                                            .envelope = message.envelope,
                                            .body = &message.body,
                                            .styledText = message.styledText,
                                            .overflowNotice = notice,
                                            .charset = message.charset,
                                            .headerValues = message.headerValues});
  if (!overflowed) return;
  message.body.Reset();
  EncloseText(writer, "Message_body.txt", message.body);
}

}  // namespace

DirectoryRecord WriteDesktopMessage(VELLO_File& output, const DesktopMessageParts& message) {
  WriteLKRemote writer(output);
  if (message.nativeMessage) {
    writer.WriteMessage(*message.nativeMessage, message.envelope, message.htmlCharset, message.htmlText);
  } else {
    WriteFormAndText(writer, message);
  }
  if (message.headerText) EncloseText(writer, "RFC_822_Header.txt", *message.headerText);
  if (message.parts) message.parts->CollectEnclosures(writer, *message.mapping);
  writer.Finish();
  return writer.FinishHeaderRecord();
}

}  // namespace lark
