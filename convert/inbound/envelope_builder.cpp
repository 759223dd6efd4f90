/*
 * Turns a parsed mail header into the envelope of a stored message and into a table of values for
 * forms. BuildEnvelope reads date, addresses, subject and priority one after another, mostly
 * through Try, so that a failing field keeps its default and the rest goes on. Then it converts
 * Japanese texts, derives the short subject and fills in missing parties, in that order, because
 * each of these steps works on what the earlier ones left. MapHeaderFields goes over the raw
 * header instead and takes just the date from the parsed one.
 */
#include "convert/inbound/envelope_builder.h"

#include <array>

#include "convert/coders/charset_registry.h"
#include "convert/core/errors.h"
#include "convert/desktopmsg/notice_texts.h"

namespace lark {
namespace {

// How mail to an address is written: three of the marks that stored addresses carry.
struct AddressCodes {
  uint8_t format;
  uint8_t encoding;
  uint8_t platform;
};

constexpr AddressCodes kRecipientCodes{kFormatStylizedMime, kEncodingBase64, kPlatformCompatible};

// The first match decides. A header that doesn't describe its body, or a MIME version above 1,
// gives the plain text codes even if both traits are set, and a native body outranks a styled one.
AddressCodes SenderCodes(const MailHeader& header, BodyTraits body) {
  if (!header.DescribesBody() || header.GetMimeVersion().major > 1)
    return {kFormatText, kEncodingBinHex, kPlatformCustom};
  if (body.isNative) return {kFormatLarkspire, kEncodingBinHex, kPlatformLarkspire};
  if (body.isStyled) return {kFormatStylizedMime, kEncodingBase64, kPlatformCompatible};
  return {kFormatPlainMime, kEncodingBase64, kPlatformCustom};
}

// Runs one step. What a header says may be nonsense; then the message goes without it.
template <typename Step>
void Try(Step step) {
  // Other exceptions than mac_error pass to the caller. What a step assigned before it threw
  // stays, so steps assign their result last.
  try {
    step();
  } catch (const mac_error&) {
  }
}

AddressList ReadAddresses(const MailHeader& header, HeaderNodeKind kind, AddressCodes codes) {
  AddressList addresses;
  Try([&] {
    // The platform goes first here, unlike in AddressCodes. All three are bytes, so the compiler
    // wouldn't notice a swap.
    addresses =
        AppendAddressEntries(header.GetAddressList(kind), codes.platform, codes.format, codes.encoding);
  });
  return addresses;
}

void ReadCorrespondents(const MailHeader& header, BodyTraits body, MessageEnvelope& envelope) {
  const AddressCodes codes = SenderCodes(header, body);
  envelope.resentFrom = ReadAddresses(header, HeaderNodeKind::ResentFromField, codes);
  envelope.sender = ReadAddresses(header, HeaderNodeKind::SenderField, codes);
  envelope.from = ReadAddresses(header, HeaderNodeKind::FromField, codes);
  envelope.replyTo = ReadAddresses(header, HeaderNodeKind::ReplyToField, codes);
}

void ReadRecipients(const MailHeader& header, MessageEnvelope& envelope) {
  auto read = [&header](HeaderNodeKind kind) { return ReadAddresses(header, kind, kRecipientCodes); };
  envelope.dispositionNotificationTo = read(HeaderNodeKind::DispositionNotificationToField);
  envelope.to = read(HeaderNodeKind::ToField);
  // Also reached when a To field exists but gave no usable address.
  if (envelope.to.empty()) envelope.to = read(HeaderNodeKind::ApparentlyToField);
  envelope.cc = read(HeaderNodeKind::CcField);
}

// The highest digit from 1 to 5 that an X-Priority field holds; later fields overrule earlier ones.
int ReadPriority(const MailHeader& header) {
  constexpr int kNormal = 3;
  int priority = kNormal;
  // Field positions count from 1, so the last one is FieldCount() itself.
  for (size_t position = 1; position <= header.FieldCount(); ++position) {
    if (header.FieldKind(position) != HeaderNodeKind::ExtensionField) continue;
    Try([&] {
      auto [name, value] = header.GetExtensionField(position);
      // A part of the name is enough: X-Priority-Level counts, X-MSMail-Priority doesn't.
      if (name.find("x-priority") == std::string::npos) return;
      const Str255 text = value.ToMacString();
      // The digits rise, so the highest one found is assigned last: "15" gives 5. A value without
      // such a digit leaves the earlier priority alone.
      for (char digit = '1'; digit <= '5'; ++digit) {
        if (text.FindChar(static_cast<uint8_t>(digit)) != 0) priority = digit - '0';
      }
    });
  }
  return priority;
}

// The argument must lie from 0 to 5, as the index isn't checked. ReadPriority gives 1 to 5; both 3
// and 4 are stored as 4.
int16_t StoredPriority(int priority) {
  constexpr std::array<int16_t, 6> kStored = {0, 1, 2, 4, 4, 5};
  return kStored[static_cast<size_t>(priority)];
}

Str255 ShortSubject(const Str255& subject) {
  // Up to 27 bytes stay whole. From 28 on, 24 bytes and three dots remain, or 23 and the dots when
  // byte 24 would be the first half of a pair.
  constexpr size_t kMaximum = 27;
  constexpr std::string_view kEllipsis = "...";
  if (subject.Length() <= kMaximum) return subject;
  // Nobody says whether a subject is Japanese, so a pair is never split.
  Str255 start = TruncateStr255Dbcs(subject, kCharsetIso2022Jp, kMaximum - kEllipsis.size());
  start.Append(kEllipsis);
  return start;
}

void AddMissingParties(MessageEnvelope& envelope) {
  if (envelope.to.empty()) envelope.to.emplace_back();
  // One filled list out of the four is enough, so a message with just a Reply-To keeps an empty
  // from list.
  const bool hasSender = !envelope.from.empty() || !envelope.resentFrom.empty() || !envelope.sender.empty() ||
                         !envelope.replyTo.empty();
  if (hasSender) return;
  Str255 name;
  name.LoadResourceString(kUnknownSender);
  envelope.from.emplace_back().displayName.FromMacString(name, kCharsetUsAscii);
}

}  // namespace

MessageEnvelope BuildEnvelope(const MailHeader& header, BodyTraits body) {
  MessageEnvelope envelope;
  // Position 0 means that there is no such field.
  if (size_t position = header.FindField(HeaderNodeKind::DateField)) {
    Try([&] { envelope.date = header.GetDate(position); });
  }
  ReadCorrespondents(header, body, envelope);
  ReadRecipients(header, envelope);
  if (size_t position = header.FindField(HeaderNodeKind::SubjectField)) {
    Try([&] { envelope.subject = header.GetFieldText(position).ToMacString(); });
  }
  envelope.priority = StoredPriority(ReadPriority(header));
  Try([&] { envelope.ConvertJapaneseTexts(); });
  // Has to follow the Japanese conversion, or escape sequences would count towards the length and
  // could be cut apart.
  envelope.shortSubject = ShortSubject(envelope.subject);
  AddMissingParties(envelope);

  // Counts fields, not addresses: a request stands even if its address couldn't be read.
  envelope.receiptRequested = header.CountFields(HeaderNodeKind::DispositionNotificationToField) > 0;
  envelope.isReport = header.CountFields(HeaderNodeKind::DispositionField) > 0 ||
                      header.GetContentType() == MailHeader::MediaType{"multipart", "report"};
  return envelope;
}

HeaderValueTable MapHeaderFields(const MailHeader& rawHeader, const MailHeader& header) {
  constexpr std::string_view kDate = "date";
  HeaderValueTable values;
  for (size_t position = 1; position <= rawHeader.FieldCount(); ++position) {
    if (rawHeader.FieldKind(position) != HeaderNodeKind::ExtensionField) continue;
    Try([&] {
      auto [name, value] = rawHeader.GetExtensionField(position);
      // The raw date is passed over so that the uniform one below finds its place free; emplace
      // never replaces an entry. If that date can't be read, the table has none.
      if (name == kDate || value.TotalSize() >= CharsetString::kCapacity) return;
      values.emplace(name, value.ToMacString().View());
    });
  }
  if (size_t position = header.FindField(HeaderNodeKind::DateField)) {
    Try([&] { values.emplace(kDate, header.GetDate(position).ToText()); });
  }
  return values;
}

}  // namespace lark
