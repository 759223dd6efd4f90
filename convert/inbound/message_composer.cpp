/*
 * Collects the text of a received mail and writes the mail as a message of the desktop client.
 * BodyDocument has to come first: it takes the text parts out of the tree, so that the parts still
 * there when WriteDesktopMessage runs are stored as files. WriteDesktopMessage puts either the
 * native message or the form with its text first, then the header, then the files, and ends with
 * the record for the mailbox index.
 */
#include "convert/inbound/message_composer.h"

#include <string>

#include "convert/coders/byte_converter.h"
#include "convert/coders/rtf_to_plain.h"
#include "convert/coders/text_to_rtf.h"
#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "convert/desktopmsg/notice_texts.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "platform/clock.h"

namespace lark {

BodyDocument::BodyDocument(CMailPart& parts, uint8_t defaultCharset) : charset_(defaultCharset) {
  TextToRtf converter(text_);
  // charset_ already holds the default here, the lowest value it can end with. The document is
  // completed, and asked for its style, only when all parts are in the converter.
  parts.CollectBodyParts(converter, charset_, nativeMessage_);
  converter.WriteDocument();
  isStyled_ = converter.IsStyled();
}

std::unique_ptr<ByteStream> BodyDocument::OpenPlainText() {
  auto text = std::make_unique<RtfToPlainFilter>(OpenRtf());
  // Japanese is in its Macintosh form already.
  if (charset_ == kCharsetIso2022Jp) return text;
  try {
    // The table is looked up before text is moved away, so a charset without one leaves text whole
    // for the handler to return.
    const ByteTable& toMac = ConversionTableToMac(charset_);
    return std::make_unique<ByteConverter>(std::move(text), toMac, Unmapped::kDrop);
  } catch (const mac_error&) {
    return text;  // without a table the bytes stay as they came
  }
}

namespace {

// Encloses a text that the conversion itself makes.
void EncloseText(WriteLKRemote& writer, std::string_view name, ByteStream& text) {
  const int64_t now = UnixSeconds();
  const EnclosureInfo info{.name = Str255(name),
                           .fileType = FourChars("TEXT"),
                           .creator = FourChars("ttxt"),
                           .creationTime = now,
                           .modificationTime = now,
                           .isConverterText = true};
  writer.AddEnclosure(info, &text, nullptr);
}

void WriteFormAndText(WriteLKRemote& writer, const DesktopMessageParts& message) {
  // Loaded in any case, because WriteForm needs the notice before anyone knows whether the body
  // fits.
  const std::string notice = LoadNoticeText(kBodyOverflowNotice, message.charset);
  const bool overflowed = writer.WriteForm({.form = message.form,
                                            .envelope = message.envelope,
                                            .body = &message.body,
                                            .styledText = message.styledText,
                                            .overflowNotice = notice,
                                            .charset = message.charset,
                                            .headerValues = message.headerValues});
  if (!overflowed) return;
  // WriteForm has read from the body by now, and the enclosure has to start at its first byte.
  message.body.Reset();
  EncloseText(writer, "Message_body.txt", message.body);
}

void EncloseFiles(WriteLKRemote& writer, const DesktopMessageParts& message) {
  if (message.parts->IsUsedUp()) return;
  message.parts->CollectEnclosures(writer, ContentMapping(message.mappingPath));
  // Parts that remain now are files that found no room. The last enclosure gives up its place to
  // the whole received message, which still contains them all.
  if (message.parts->IsUsedUp()) return;
  writer.DropLastEnclosure();
  const int64_t now = UnixSeconds();
  writer.AddEnclosure({.name = Str255(kMessageFileName), .creationTime = now, .modificationTime = now},
                      message.received, nullptr);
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
  // With the flag set no file is enclosed, though the header still is.
  const bool hasOnlyHeader = GetLargeMessageFlag();
  if (message.parts && !hasOnlyHeader) EncloseFiles(writer, message);
  writer.Finish();
  return writer.FinishHeaderRecord();
}

}  // namespace lark
