#include "convert/header/mail_header.h"

#include "convert/coders/charset_registry.h"
#include "convert/core/errors.h"
#include "convert/header/header_writer.h"

namespace lark {

size_t MailHeader::CountFields(HeaderNodeKind kind) const {
  size_t count = 0;
  for (size_t position = 1; position <= FieldCount(); ++position) count += FieldKind(position) == kind;
  return count;
}

size_t MailHeader::FindField(HeaderNodeKind kind, size_t n) const {
  for (size_t position = 1; position <= FieldCount(); ++position) {
    if (FieldKind(position) == kind && --n == 0) return position;
  }
  return 0;
}

ConstCharsetText MailHeader::GetFieldText(size_t position) const {
  return ConstCharsetText(NodeText(NthChild(FieldNode(position), 1)));
}

void MailHeader::AddTextField(HeaderNodeKind kind, ConstCharsetText text) {
  NodeId field = NewNode(kind);
  SetNodeText(NewChild(field, HeaderNodeKind::TextNode), text.Packed());
  AddChild(Root(), field);
}

HeaderAddressList MailHeader::GetAddressList(HeaderNodeKind kind) const {
  HeaderAddressList addresses;
  for (size_t position = 1; position <= FieldCount(); ++position) {
    if (FieldKind(position) == kind) CollectAddresses(FieldNode(position), addresses);
  }
  return addresses;
}

void MailHeader::CollectAddresses(NodeId node, HeaderAddressList& addresses) const {
  for (size_t n = 1; n <= ChildCount(node) && addresses.size() < kMaxAddresses; ++n) {
    NodeId child = NthChild(node, n);
    if (NodeKind(child) == HeaderNodeKind::GroupNode) CollectAddresses(child, addresses);
    if (NodeKind(child) != HeaderNodeKind::AddressNode) continue;
    AddressParts address;
    address.displayName.Text().Assign(ConstCharsetText(NodeText(NthChild(child, 1))));
    address.localPart.AssignBytes(NodeString(NthChild(child, 2)));
    address.domain.AssignBytes(NodeString(NthChild(child, 3)));
    addresses.push_back(address);
  }
}

void MailHeader::SetAddressList(HeaderNodeKind kind, const HeaderAddressList& addresses) {
  size_t count = CountFields(kind);
  NodeId field = count > 0 ? FieldNode(FindField(kind, count)) : NewChild(Root(), kind);
  for (const AddressParts& address : addresses) AddAddressNode(field, address);
}

void MailHeader::AddAddressNode(NodeId field, const AddressParts& address) {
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
  text->PutByte('\r');
  return text;
}

NodeId MailHeader::NewChild(NodeId parent, HeaderNodeKind kind) {
  NodeId child = NewNode(kind);
  AddChild(parent, child);
  return child;
}

NodeId MailHeader::FirstFieldNode(HeaderNodeKind kind) {
  size_t position = FindField(kind);
  return position > 0 ? FieldNode(position) : NewChild(Root(), kind);
}

std::string MailHeader::NodeString(NodeId node) const {
  return ConstCharsetText(NodeText(node)).ToMacString().Text();
}

void MailHeader::SetNodeString(NodeId node, std::string_view macText) {
  CharsetString text;
  text.FromMacString(Str255(macText), kCharsetUsAscii);
  SetNodeText(node, text.Text().Packed());
}

void MailHeader::AddTextNode(NodeId parent, std::string_view macText) {
  SetNodeString(NewChild(parent, HeaderNodeKind::TextNode), macText);
}

}  // namespace lark
