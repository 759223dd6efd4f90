/*
 * Turns a message envelope and the sending flags into the fields of a mail header.
 * WriteRfc822Header calls one helper after another, and a helper leaves its field out when the
 * envelope has nothing for it. The address fields must come first, because the receipt requests
 * read their address back from the header and not from the envelope. SetHeaderFieldFromText also
 * stands alone, for fields that come as text; the receipt and report fields go through it.
 */
#include "convert/outbound/rfc822_header.h"

#include <iterator>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/core/errors.h"

namespace lark {
namespace {

CharsetString AsciiText(std::string_view text) {
  CharsetString result;
  result.AssignText(text, kCharsetUsAscii);
  return result;
}

void AddAddresses(MailHeader& header, HeaderNodeKind kind, const AddressList& entries) {
  HeaderAddressList addresses;
  for (const AddressEntry& entry : entries) {
    // An entry with neither address nor name is dropped; one of the two is enough to keep it.
    if (entry.addressText.IsEmpty() && entry.displayName.Text().IsEmpty()) continue;
    HeaderAddress& address = addresses.emplace_back(entry);
    address.localPart = Str255(LocalPartOf(entry.addressText.View()));
    address.domain = Str255(DomainPartOf(entry.addressText.View()));
  }
  // A list that ends up empty sets nothing, so the header gets no field without addresses.
  if (!addresses.empty()) header.SetAddressList(kind, addresses);
}

// A subject that gets too long in its charset loses characters at its end.
void AddSubject(MailHeader& header, const Str255& subject, uint8_t charset) {
  CharsetString text;
  // Starts with the whole subject and allows one byte less each time the conversion throws. An
  // empty subject never enters the loop and gives no field.
  for (size_t length = subject.Length(); length > 0; --length) {
    try {
      text.FromMacString(TruncateStr255Dbcs(subject, charset, length), charset);
      return header.AddTextField(HeaderNodeKind::SubjectField, text.Text());
    } catch (const mac_error&) {
      continue;
    }
  }
}

std::string SenderDomain(const MessageEnvelope& envelope) {
  for (const AddressList* list : {&envelope.from, &envelope.sender}) {
    // The first list that has entries decides, even when its first address has no domain.
    if (!list->empty()) return std::string(DomainPartOf(list->front().addressText.View()));
  }
  return {};
}

// Empty when the message has no identifier that is good for the whole world, or none that a field can hold;
// the server then makes one.
std::string MessageIdText(const MessageEnvelope& envelope) {
  constexpr size_t kLongestFieldText = 253;
  const std::string& id = envelope.messageId;
  if (id.empty() || id.front() == '<') return id;
  if (id.find('@') != std::string::npos) return "<" + id + ">";
  const std::string domain = SenderDomain(envelope);
  const std::string whole = "<" + id + "@" + domain + ">";
  // The three added characters count too: an identifier of 73 and a domain of 200 characters make
  // 276, which is over the limit, so the result is empty.
  return domain.empty() || whole.size() > kLongestFieldText ? "" : whole;
}

void AddMessageId(MailHeader& header, const MessageEnvelope& envelope) {
  const std::string id = MessageIdText(envelope);
  if (id.empty()) return;
  // An unsend message carries the identifier in X-Unsend instead, so it gets no Message-ID here.
  const HeaderNodeKind kind =
      envelope.isUnsend ? HeaderNodeKind::XUnsendField : HeaderNodeKind::MessageIdField;
  header.AddTextField(kind, AsciiText(id).Text());
}

void AddPriority(MailHeader& header, int16_t priority) {
  constexpr std::string_view kXPriorities[] = {"5", "1", "2", "2", "3", "5"};
  // The stored priority is the index into the table, so 4 gives "3". Negative values have to be
  // stopped as well as those from 6 on; neither gets a field.
  if (priority < 0 || priority >= std::ssize(kXPriorities)) return;
  header.AddExtensionField("X-Priority", AsciiText(kXPriorities[priority]).Text());
}

// Where receipts go: to whoever sent the message. Empty when nobody did.
std::string ReceiptAddress(const MailHeader& header) {
  for (HeaderNodeKind kind :
       {HeaderNodeKind::SenderField, HeaderNodeKind::ResentFromField, HeaderNodeKind::FromField}) {
    const HeaderAddressList addresses = header.GetAddressList(kind);
    // The first field with addresses wins, and its last address is taken: with a Sender field,
    // From is not looked at.
    if (addresses.empty()) continue;
    return "<" + addresses.back().localPart.Text() + "@" + addresses.back().domain.Text() + ">";
  }
  return {};
}

void AddReceiptRequests(MailHeader& header, const MessageEnvelope& envelope, const OutboundFlags& flags) {
  const std::string address = ReceiptAddress(header);
  if (address.empty()) return;
  if (flags.deliveryStatusFlag) {
    SetHeaderFieldFromText(header, HeaderNodeKind::ReturnReceiptToField, address);
  }
  if (flags.dispositionNotificationFlag || envelope.receiptRequested) {
    SetHeaderFieldFromText(header, HeaderNodeKind::DispositionNotificationToField, address);
  }
}

HeaderAddress AddressFromText(std::string_view text) {
  const size_t bracket = text.find('<');
  std::string_view address = bracket == std::string_view::npos ? text : text.substr(bracket + 1);
  address = address.substr(0, address.find('>'));

  HeaderAddress result;
  result.displayName.FromMacString(Str255(text.substr(0, bracket)), kCharsetUsAscii);
  result.localPart = Str255(LocalPartOf(address));
  result.domain = Str255(address.find('@') == std::string_view::npos ? address : DomainPartOf(address));
  return result;
}

}  // namespace

void WriteRfc822Header(MailHeader& header, const MessageEnvelope& envelope, const OutboundFlags& flags,
                       uint8_t charset, std::string_view generator) {
  // A message that names only a sender gets that one in both From and Sender.
  AddAddresses(header, HeaderNodeKind::FromField, envelope.from.empty() ? envelope.sender : envelope.from);
  AddAddresses(header, HeaderNodeKind::SenderField, envelope.sender);
  AddAddresses(header, HeaderNodeKind::ReplyToField, envelope.replyTo);
  AddAddresses(header, HeaderNodeKind::ResentFromField, envelope.resentFrom);
  AddAddresses(header, HeaderNodeKind::ToField, envelope.to);
  AddAddresses(header, HeaderNodeKind::CcField, envelope.cc);
  header.SetDate(HeaderNodeKind::DateField, envelope.date);
  // The Date field is set in any case; hasDate only decides whether the same date is also written
  // as X-Delay-Delivery.
  if (envelope.hasDate) header.SetDate(HeaderNodeKind::XDelayDeliveryField, envelope.date);
  AddSubject(header, envelope.subject, charset);
  AddMessageId(header, envelope);
  AddPriority(header, envelope.priority);
  if (envelope.isReport) SetHeaderFieldFromText(header, HeaderNodeKind::DispositionField, "Displayed");
  AddReceiptRequests(header, envelope, flags);
  header.AddExtensionField("X-Mailer", AsciiText(generator).Text());
  header.SetMimeVersion(1, 0);
}

void SetHeaderFieldFromText(MailHeader& header, HeaderNodeKind kind, std::string_view text) {
  switch (kind) {
    case HeaderNodeKind::FromField:
    case HeaderNodeKind::SenderField:
    case HeaderNodeKind::ReplyToField:
    case HeaderNodeKind::BccField:
    case HeaderNodeKind::DispositionNotificationToField:
    case HeaderNodeKind::ResentFromField:
    case HeaderNodeKind::ResentSenderField:
    case HeaderNodeKind::ResentReplyToField:
    case HeaderNodeKind::ResentToField:
    case HeaderNodeKind::ResentCcField:
    case HeaderNodeKind::ResentBccField:
    case HeaderNodeKind::ApparentlyToField:
    case HeaderNodeKind::ReturnReceiptToField:
      return header.SetAddressList(kind, {AddressFromText(text)});
    case HeaderNodeKind::DispositionField:
      return header.AddTextField(kind, AsciiText(text).Text());
    default:
      // Kinds not listed, To and Cc among them, leave the header as it was.
      return;
  }
}

}  // namespace lark
