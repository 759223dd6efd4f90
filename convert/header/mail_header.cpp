/*
 * Gives typed access to a header kept as a syntax tree whose top-level nodes are the fields.
 * Callers address fields by position, counted from 1, with 0 for a field that isn't there. The
 * getters turn node texts into addresses, dates and versions, and the setters build nodes in the
 * same child order, on which the header writer relies too. An unreadable day, month, year or time
 * raises an error, while an unknown zone or version falls back to a default. Write passes the
 * fields one by one to the header writer.
 */
#include "convert/header/mail_header.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <limits>
#include <optional>

#include "convert/coders/charset_registry.h"
#include "convert/core/errors.h"
#include "convert/header/header_writer.h"
#include "platform/text_tables.h"

namespace lark {

// The first at sign counts. Without one, find returns npos and the whole address is the local
// part.
std::string_view LocalPartOf(std::string_view address) { return address.substr(0, address.find('@')); }

std::string_view DomainPartOf(std::string_view address) {
  return address.substr(std::min(address.size(), LocalPartOf(address).size() + 1));
}

size_t MailHeader::CountFields(HeaderNodeKind kind) const {
  size_t count = 0;
  for (size_t position = 1; position <= FieldCount(); ++position) count += FieldKind(position) == kind;
  return count;
}

size_t MailHeader::FindField(HeaderNodeKind kind, size_t n) const {
  for (size_t position = 1; position <= FieldCount(); ++position) {
    // The count goes down only on a match, because the second condition isn't evaluated otherwise.
    // With n = 2 the second field of the kind is returned.
    if (FieldKind(position) == kind && --n == 0) return position;
  }
  return 0;
}

ConstCharsetText MailHeader::GetFieldText(size_t position) const {
  // Reads the first child, so it suits fields like Subject. A MIME version has its text in the
  // field node itself.
  return ConstCharsetText(NodeText(NthChild(FieldNode(position), 1)));
}

void MailHeader::AddTextField(HeaderNodeKind kind, ConstCharsetText text) {
  // Always a new field behind the others; an earlier one of the same kind stays.
  NodeId field = NewNode(kind);
  SetNodeText(NewChild(field, HeaderNodeKind::TextNode), text.Packed());
  AddChild(Root(), field);
}

HeaderAddressList MailHeader::GetAddressList(HeaderNodeKind kind) const {
  HeaderAddressList addresses;
  // Several fields of one kind are read as one list, in the order of the header.
  for (size_t position = 1; position <= FieldCount(); ++position) {
    if (FieldKind(position) == kind) CollectAddresses(FieldNode(position), addresses);
  }
  return addresses;
}

void MailHeader::CollectAddresses(NodeId node, HeaderAddressList& addresses) const {
  // The list is shared with the calls for nested groups, so the limit holds for the whole result
  // and not per group.
  for (size_t n = 1; n <= ChildCount(node) && addresses.size() < kMaxAddresses; ++n) {
    NodeId child = NthChild(node, n);
    // Groups are flattened: their members join the list and the group's name is dropped.
    if (NodeKind(child) == HeaderNodeKind::GroupNode) CollectAddresses(child, addresses);
    if (NodeKind(child) != HeaderNodeKind::AddressNode) continue;
    AddressParts address;
    // The display name keeps its charset runs; the other two parts are reduced to Mac strings.
    address.displayName.Text().Assign(ConstCharsetText(NodeText(NthChild(child, 1))));
    address.localPart.AssignBytes(NodeString(NthChild(child, 2)));
    address.domain.AssignBytes(NodeString(NthChild(child, 3)));
    addresses.push_back(address);
  }
}

void MailHeader::SetAddressList(HeaderNodeKind kind, const HeaderAddressList& addresses) {
  size_t count = CountFields(kind);
  // Addresses are added to the last field of the kind, behind those it already has. If there is
  // none, a field is made, even for an empty list.
  NodeId field = count > 0 ? FieldNode(FindField(kind, count)) : NewChild(Root(), kind);
  for (const AddressParts& address : addresses) AddAddressNode(field, address);
}

void MailHeader::AddAddressNode(NodeId field, const AddressParts& address) {
  // Name, local part and domain are read back by number. An empty name therefore still gets its
  // node, or the local part would move into its place.
  NodeId node = NewNode(HeaderNodeKind::AddressNode);
  SetNodeText(NewChild(node, HeaderNodeKind::TextNode), address.displayName.Text().Packed());
  AddTextNode(node, address.localPart.View());
  AddTextNode(node, address.domain.View());
  AddChild(field, node);
}

std::unique_ptr<ByteBuffer> MailHeader::Write() {
  auto text = std::make_unique<ByteBuffer>();
  for (size_t position = 1; position <= FieldCount(); ++position) {
    WriteHeaderField(*this, *text, FieldNode(position));
  }
  // The empty line that ends the header, written even when there are no fields.
  text->PutByte('\r');
  return text;
}

NodeId MailHeader::NewChild(NodeId parent, HeaderNodeKind kind) {
  NodeId child = NewNode(kind);
  AddChild(parent, child);
  return child;
}

NodeId MailHeader::FirstFieldNode(HeaderNodeKind kind) {
  // Position 0 means that no such field exists yet, so an empty one is added at the end.
  size_t position = FindField(kind);
  return position > 0 ? FieldNode(position) : NewChild(Root(), kind);
}

std::string MailHeader::NodeString(NodeId node) const {
  return ConstCharsetText(NodeText(node)).ToMacString().Text();
}

void MailHeader::SetNodeString(NodeId node, std::string_view macText) {
  CharsetString text;
  // The text passes through a Str255, which holds at most 255 bytes. This is meant for short parts
  // like names and numbers, and they are stored as ASCII whatever bytes they have.
  text.FromMacString(Str255(macText), kCharsetUsAscii);
  SetNodeText(node, text.Text().Packed());
}

void MailHeader::AddTextNode(NodeId parent, std::string_view macText) {
  SetNodeString(NewChild(parent, HeaderNodeKind::TextNode), macText);
}

namespace {

struct NamedZone {
  // Compared in upper case, so entries must be written that way. The hours count eastwards from
  // Greenwich.
  std::string_view name;
  int hours;
};
constexpr NamedZone kNamedZones[] = {{"UT", 0},   {"GMT", 0},  {"EST", -5}, {"EDT", -4},
                                     {"CST", -6}, {"CDT", -5}, {"MST", -7}, {"MDT", -6},
                                     {"PST", -8}, {"PDT", -7}, {"JST", 9}};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// True for an empty text, so callers that need a digit have to check for that themselves.
bool AreDigits(std::string_view text) { return std::all_of(text.begin(), text.end(), IsDigit); }

// Reads two characters unchecked; callers make sure first that both exist and are digits.
int TwoDigitNumber(std::string_view text, size_t offset) {
  return 10 * (text[offset] - '0') + (text[offset + 1] - '0');
}

std::string TwoDigits(int value) { return TwoDigitText(std::abs(value) % 100); }

// 1998 is split into 19 and 98. Thousands beyond the fourth digit are lost.
std::string FourDigits(int value) { return TwoDigits(value / 100) + TwoDigits(value); }

// Letters count the hours from 1, A to M westwards and N to Y eastwards, without J.
int MilitaryZoneHours(char letter) {
  if (letter >= 'A' && letter <= 'I') return -(letter - 'A' + 1);
  if (letter >= 'K' && letter <= 'M') return -(letter - 'K' + 10);
  if (letter >= 'N' && letter <= 'Y') return letter - 'N' + 1;
  return 0;
}

int16_t ToShort(long value) {
  using Limits = std::numeric_limits<int16_t>;
  // Checked before the cast, which would turn 40000 into -25536.
  if (value < Limits::min() || value > Limits::max()) ThrowMacError(kMacFailure);
  return static_cast<int16_t>(value);
}

// A whole number with an optional sign; none when the text is anything else.
std::optional<long> DecimalNumber(std::string_view text) {
  bool isNegative = text.starts_with('-');
  if (isNegative || text.starts_with('+')) text.remove_prefix(1);
  long value = 0;
  // Only one sign is taken off, so "+-5" fails here, as does a sign alone.
  if (text.empty() || !AreDigits(text)) return std::nullopt;
  // With digits alone, the error left to catch is a number too large for a long.
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc()) return std::nullopt;
  return isNegative ? -value : value;
}

}  // namespace

long MailHeader::NodeNumber(NodeId node) const {
  auto number = DecimalNumber(NodeString(node));
  if (!number) ThrowMacError(kMacFailure);
  return *number;
}

int MailHeader::MonthNumber(NodeId node) const {
  std::string text = NodeString(node);
  auto isSame = [&text](std::string_view month) {
    // The whole word must match, in either case. The result counts from 1, and 0 stands for an
    // unknown month, which GetDate turns into an error.
    return std::equal(text.begin(), text.end(), month.begin(), month.end(),
                      [](uint8_t a, uint8_t b) { return ToLower(a) == ToLower(b); });
  };
  auto month = std::find_if(kMonthNames.begin(), kMonthNames.end(), isSame);
  return month == kMonthNames.end() ? 0 : static_cast<int>(month - kMonthNames.begin()) + 1;
}

void MailHeader::NodeTime(NodeId node, int16_t& hours, int16_t& minutes, int16_t& seconds) const {
  std::string text = NodeString(node);
  // Puts a zero before a one-digit hour, so that the places below are fixed: "8:05" becomes
  // "08:05" and "8:05:30" becomes "08:05:30".
  if (text.size() == 4 || text.size() == 7) text.insert(0, 1, '0');
  bool hasSeconds = text.size() == 8;
  if (text.size() != 5 && !hasSeconds) ThrowMacError(kMacFailure);
  // Hours, minutes and seconds start at 0, 3 and 6. A time of five characters has no place 6, and
  // its seconds are 0.
  for (size_t place : {0, 3, 6}) {
    if (place < text.size() && !AreDigits(std::string_view(text).substr(place, 2)))
      ThrowMacError(kMacFailure);
  }
  hours = static_cast<int16_t>(TwoDigitNumber(text, 0));
  minutes = static_cast<int16_t>(TwoDigitNumber(text, 3));
  seconds = static_cast<int16_t>(hasSeconds ? TwoDigitNumber(text, 6) : 0);
}

int MailHeader::NodeZoneOffset(NodeId node) const {
  const std::string text = UpperCase(NodeString(node));
  if (text.size() == 1) return 60 * MilitaryZoneHours(text[0]);
  if (text.size() == 5 && (text[0] == '+' || text[0] == '-') && AreDigits(std::string_view(text).substr(1))) {
    // "-0530" gives 60 * 5 + 30 = 330 minutes, then -330 for its sign. "EST" comes from the table
    // as -300.
    int minutes = 60 * TwoDigitNumber(text, 1) + TwoDigitNumber(text, 3);
    return text[0] == '-' ? -minutes : minutes;
  }
  for (const NamedZone& zone : kNamedZones) {
    if (text == zone.name) return 60 * zone.hours;
  }
  // An unknown or missing zone is read as Greenwich time, so the date is still usable.
  return 0;
}

DateRecord MailHeader::GetDate(size_t position) const {
  // The children are day, month, year, time and zone, in that order.
  NodeId dateTime = NthChild(FieldNode(position), 1);
  DateRecord date;
  date.year = ToShort(NodeNumber(NthChild(dateTime, 3)));
  date.month = ToShort(MonthNumber(NthChild(dateTime, 2)));
  if (date.month == 0) ThrowMacError(kMacFailure);
  date.day = ToShort(NodeNumber(NthChild(dateTime, 1)));
  NodeTime(NthChild(dateTime, 4), date.hour, date.minute, date.second);
  date.zone = ToShort(NodeZoneOffset(NthChild(dateTime, 5)));
  // A result of 0 seconds marks a date that can't be used.
  const bool exists = date.ToSeconds() != 0;
  if (!exists) ThrowMacError(kMacFailure);
  return date;
}

void MailHeader::SetDate(HeaderNodeKind kind, const DateRecord& date) {
  bool isMonth = date.month >= 1 && date.month <= 12;
  // Two-digit years below 40 belong to this century and the others to the last: 5 becomes 2005, 98
  // becomes 1998. From 100 on the year is taken as it is.
  int century = date.year < 40 ? 2000 : date.year < 100 ? 1900 : 0;
  int zone = std::abs(date.zone);

  NodeId dateTime = NewChild(NewChild(Root(), kind), HeaderNodeKind::DateTimeNode);
  AddTextNode(dateTime, TwoDigits(date.day));
  // A month out of range leaves an empty node, so that the year stays the third child.
  AddTextNode(dateTime, isMonth ? kMonthNames[static_cast<size_t>(date.month - 1)] : std::string_view());
  AddTextNode(dateTime, FourDigits(date.year + century));
  AddTextNode(dateTime, TwoDigits(date.hour) + ":" + TwoDigits(date.minute) + ":" + TwoDigits(date.second));
  // The sign comes from the zone and the digits from its absolute value: -330 gives "-", "05" and
  // "30".
  AddTextNode(dateTime, (date.zone < 0 ? "-" : "+") + TwoDigits(zone / 60) + TwoDigits(zone % 60));
}

MailHeader::MimeVersion MailHeader::GetMimeVersion() const {
  size_t position = FindField(HeaderNodeKind::MimeVersionField);
  if (position == 0) return {};
  std::string text = NodeString(FieldNode(position));
  // Without a dot the whole text is the major version, and the minor part is empty and reads as 0.
  size_t dot = std::min(text.find('.'), text.size());
  long major = DecimalNumber(text.substr(0, dot)).value_or(1);
  // Text behind the number makes it unreadable, so "1.0 (x)" falls back to 0 here, which is the
  // right value anyway.
  long minor = DecimalNumber(text.substr(std::min(dot + 1, text.size()))).value_or(0);
  return {static_cast<int16_t>(major), static_cast<int16_t>(minor)};
}

void MailHeader::SetMimeVersion(int16_t major, int16_t minor) {
  // Overwrites the text of an existing field, so repeated calls leave one version.
  SetNodeString(FirstFieldNode(HeaderNodeKind::MimeVersionField),
                std::to_string(major) + "." + std::to_string(minor));
}

MailHeader::ExtensionFieldView MailHeader::GetExtensionField(size_t position) const {
  // The name is the text of the field node, the value that of its first child.
  return {NodeString(FieldNode(position)), GetFieldText(position)};
}

void MailHeader::AddExtensionField(std::string_view name, ConstCharsetText value) {
  CharsetString nameText;
  nameText.AssignText(name, kCharsetUsAscii);
  NodeId field = NewNode(HeaderNodeKind::ExtensionField);
  SetNodeText(field, nameText.Text().Packed());
  // The packed value goes in unchanged, with the charset of each run.
  SetNodeText(NewChild(field, HeaderNodeKind::TextNode), value.Packed());
  AddChild(Root(), field);
}

}  // namespace lark
