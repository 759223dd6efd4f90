/*
 * Converts one received message in up to three attempts. ConvertDecoded parses the header, decodes
 * the parts, picks a form and writes the result. If the writing fails, Convert empties the output
 * and tries again without the native copy, provided that other parts came beside it; otherwise
 * WriteUndecodableMessage stores the raw text. The attempts share their state through the members:
 * isWriting_ tells whether a failure may be answered by another attempt, and bodyCharset_ and
 * headerValues_ carry over what was learned.
 */
#include "convert/inbound/internet_to_larkspire.h"

#include <algorithm>
#include <memory>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/errors.h"
#include "convert/desktopmsg/notice_texts.h"
#include "convert/header/header_parser.h"
#include "convert/inbound/envelope_builder.h"
#include "convert/inbound/form_lookup.h"
#include "convert/inbound/message_composer.h"
#include "convert/mime/mail_part.h"

namespace lark {
namespace {

// The header of a message, its empty line included. It is read in several ways.
class ReceivedHeader {
 public:
  // Leaves the message at its body.
  explicit ReceivedHeader(FileStream& message) : message_(message), start_(message.Tell()) {
    SkipPastHeader(message);
    length_ = message.Tell() - start_;
  }

  // Each call gives a new stream over the same bytes, so the header can be parsed twice and
  // enclosed as well. The message has to outlive these streams.
  std::unique_ptr<ByteStream> Open(std::string linePrefix = {}) const {
    return std::make_unique<CRLFConverter>(message_.MakeSubStream(start_, length_), LineEnd::kCr,
                                           DotHandling::kRemove, std::move(linePrefix));
  }

 private:
  const FileStream& message_;
  const int64_t start_;
  int64_t length_;
};

// The charset that the header names. Mailers write us-ascii whatever the text is in, so it counts as none.
std::optional<uint8_t> DeclaredCharset(const MailHeader& header) {
  const std::string name = header.GetContentTypeParam("charset");
  const uint8_t charset = CharsetCodeFromName(name);
  if (name.empty() || charset == kCharsetUsAscii) return std::nullopt;
  return charset;
}

// A form names the header fields that it shows in the texts of its edit fields.
bool ShowsHeaderFields(const LKForm& form) {
  return std::ranges::any_of(form.Items(), [](const FormItem& item) {
    return item.type == FormItem::kEditText && !item.text.empty();
  });
}

}  // namespace

DirectoryRecord InternetToLarkspire::Convert() {
  try {
    return ConvertDecoded();
  } catch (const mac_error& error) {
    // A full disk is no fault of the message, which can be converted when there is room.
    if (!isWriting_ || IsFileFailure(error.number)) throw;
  } catch (...) {
    if (!isWriting_) throw;
  }
  // The failed attempt may have left a part of a message; the next one has to start at the
  // beginning of an empty file.
  output_.SetSize(0);
  output_.Seek(SeekFrom::kStart, 0);
  if (hasNativeCopy_ && !ignoresNativeCopy_) {  // it is damaged, but what came beside it is good
    // Set before the second call, so that there is no third. isWriting_ goes back to false because
    // the new attempt parses from the start, and the input is rewound because ConvertDecoded
    // begins where the input stands.
    ignoresNativeCopy_ = true;
    isWriting_ = false;
    input_.Reset();
    return Convert();
  }
  // A message that is understood so far can be stored undecoded at least.
  return WriteUndecodableMessage();
}

DirectoryRecord InternetToLarkspire::ConvertDecoded() {
  // Made while the input still stands at the start of the message, since the next line moves it to
  // the body.
  DoubledDotRemover received(input_.MakeSubStream(input_.Tell(), input_.Available()));
  const ReceivedHeader headerText(input_);
  const auto header = ParseMailHeader(headerText.Open(), HeaderMode::kFields);

  CMailPart parts;
  CurrentTextPart htmlPart;
  if (header->DescribesBody()) {
    parts.ReadContentParams(*header, input_, htmlPart, ignoresNativeCopy_);
  } else {
    // Without a description the body is one part in the charset that the header names, or else in
    // the default one.
    parts.DecodeLeaf(input_, DeclaredCharset(*header).value_or(defaultCharset_));
  }
  const uint8_t htmlCharset = htmlPart.CurrentPartCharset();
  const auto htmlText = htmlPart.TakeCurrentTextPartStream();

  BodyDocument body(parts, defaultCharset_);
  bodyCharset_ = body.Charset();
  // Such a message has nothing beside the native copy, so an attempt without it would have nothing
  // to show. Convert then goes straight to the undecoded text.
  const bool cameAlone = parts.depth == 0 && parts.Is("application", "larkspire");
  hasNativeCopy_ = body.NativeMessage() && !cameAlone;
  const MessageEnvelope envelope = BuildEnvelope(
      *header,
      {.isNative = body.NativeMessage() != nullptr, .isStyled = htmlText != nullptr || body.IsStyled()});
  const LKForm form = FormForMail(resourceFolder_, bodyCharset_);
  // The second parse is spared when no edit field has a text.
  if (ShowsHeaderFields(form))
    headerValues_ = MapHeaderFields(*ParseMailHeader(headerText.Open(), HeaderMode::kRaw), *header);

  const std::string mappingPath = resourceFolder_.Text() + "\\Content.map";

  // Comes before the body streams are opened, so that a failure in opening or reading them also
  // leads to another attempt.
  isWriting_ = true;
  const auto plainText = body.OpenPlainText();
  const auto styledText = body.IsStyled() ? body.OpenRtf() : nullptr;
  // The space before each line is part of the enclosed text: "From: a" is stored as " From: a".
  const auto enclosedHeader = headerText.Open(" ");
  return WriteDesktopMessage(output_, {.envelope = envelope,
                                       .charset = defaultCharset_,
                                       .form = form,
                                       .headerValues = headerValues_ ? &*headerValues_ : nullptr,
                                       .body = *plainText,
                                       .styledText = styledText.get(),
                                       .nativeMessage = body.NativeMessage(),
                                       .htmlText = htmlText.get(),
                                       .htmlCharset = htmlCharset,
                                       .headerText = enclosedHeader.get(),
                                       .parts = &parts,
                                       .mappingPath = mappingPath,
                                       .received = &received});
}

DirectoryRecord InternetToLarkspire::WriteUndecodableMessage() {
  // Starts at 0, wherever the failed attempt left the input.
  CRLFConverter text(input_.MakeSubStream(0, FileStream::kToEnd), LineEnd::kCr);

  CharsetString subject;
  subject.FromMacString(Str255(LoadNoticeText(kUndecodableSubject, bodyCharset_)), kCharsetUsAscii);
  // The subject is the only field, so the envelope has no sender from the message.
  MailHeader header;
  header.AddTextField(HeaderNodeKind::SubjectField, subject.Text());

  const LKForm form = FormForMail(resourceFolder_, bodyCharset_);
  return WriteDesktopMessage(output_, {.envelope = BuildEnvelope(header, {}),
                                       .charset = bodyCharset_,
                                       .form = form,
                                       .headerValues = headerValues_ ? &*headerValues_ : nullptr,
                                       .body = text});
}

}  // namespace lark
