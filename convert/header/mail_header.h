#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "convert/coders/charset_text.h"
#include "convert/core/conversion_params.h"
#include "convert/core/date_record.h"
#include "convert/core/memory_stream.h"
#include "convert/core/str255.h"
#include "convert/header/syntax_tree.h"

namespace lark {

// One address as a header holds it.
struct AddressParts {
  CharsetString displayName;
  Str255 localPart;
  Str255 domain;
  OutboundOptions options;  // only carried along
};

using HeaderAddress = AddressParts;
using HeaderAddressList = std::vector<AddressParts>;

// The text before the first '@', or all of it; and the text behind that '@'.
std::string_view LocalPartOf(std::string_view address);
std::string_view DomainPartOf(std::string_view address);

// How a body is coded for the way, as its Content-Transfer-Encoding field says.
enum class TransferEncoding : uint8_t {
  k7Bit = 1,
  k8Bit = 2,
  kBinary = 3,
  kBase64 = 4,
  kQuotedPrintable = 5,
  kUuencode = 6,
  kUnknown = 255,
};

// The header of a message or of a MIME entity: a tree whose root has one child per field, in the order in
// which the fields were parsed or added. ParseMailHeader makes one from text, the setters build one, Write
// gives its text.
//
// Fields are addressed by their position, counted from 1; 0 stands for "no such field". Reading from a field
// that isn't there, or that has another shape than asked for, throws mac_error -1. Plain strings are in the
// Macintosh set.
class MailHeader : public SyntaxTree {
 public:
  MailHeader() { SetRoot(NewNode(HeaderNodeKind::RootNode)); }

  size_t FieldCount() const { return ChildCount(Root()); }
  HeaderNodeKind FieldKind(size_t position) const { return NodeKind(FieldNode(position)); }
  size_t CountFields(HeaderNodeKind kind) const;
  // Position of the n-th field of that kind.
  size_t FindField(HeaderNodeKind kind, size_t n = 1) const;

  // Fields that hold one text, such as the subject. The text is valid as long as the header isn't changed.
  ConstCharsetText GetFieldText(size_t position) const;
  void AddTextField(HeaderNodeKind kind, ConstCharsetText text);

  // The addresses of all fields of that kind, those of groups included, but at most 200.
  static constexpr size_t kMaxAddresses = 200;
  HeaderAddressList GetAddressList(HeaderNodeKind kind) const;
  // Adds the addresses to the last field of that kind, or to a new one.
  void SetAddressList(HeaderNodeKind kind, const HeaderAddressList& addresses);

  // The year is as the field has it, maybe of two digits.
  DateRecord GetDate(size_t position) const;
  void SetDate(HeaderNodeKind kind, const DateRecord& date);

  struct ExtensionFieldView {
    std::string name;
    ConstCharsetText value;  // valid as long as the header isn't changed
  };
  ExtensionFieldView GetExtensionField(size_t position) const;
  void AddExtensionField(std::string_view name, ConstCharsetText value);

  struct MimeVersion {
    int16_t major = 0;
    int16_t minor = 0;
    bool operator==(const MimeVersion&) const = default;
  };
  // 0.0 without the field, 1.0 for one that can't be read.
  MimeVersion GetMimeVersion() const;
  // Whether the fields tell how the body is to be read. Many mailers describe it and forget the version.
  bool DescribesBody() const;
  void SetMimeVersion(int16_t major, int16_t minor);

  struct MediaType {
    std::string type;
    std::string subtype;
    bool operator==(const MediaType&) const = default;
  };
  // In lower case; both empty without the field.
  MediaType GetContentType() const;
  // Drops all parameters that the field had.
  void SetContentType(std::string_view type, std::string_view subtype);

  // Names match without regard to case; empty when there is no such parameter. Values keep their case and the
  // charset in which they were stored. That of a content type may come in pieces (boundary*0=a; boundary*1=b).
  std::string GetContentTypeParam(std::string_view name) const;
  std::string GetDispositionParam(std::string_view name) const;
  // Whether the sender wants the part to be a file of its own.
  bool IsAttachment() const;
  // The name that the content fields give to a file; empty when they don't. It may be an encoded word, or be
  // percent-encoded and split up (filename*0*=utf-8''na%C3%AF; filename*1=ve.txt). Text that doesn't tell its
  // charset stays as it came.
  std::string GetFileName() const;
  // Of at most 253 bytes, in a header that has a content type.
  void SetContentTypeParam(std::string_view name, std::string_view value, uint8_t charsetCode);

  TransferEncoding GetTransferEncoding() const;
  void SetTransferEncoding(TransferEncoding encoding);

  // The header as text with CR line ends, the empty line included.
  std::unique_ptr<ByteBuffer> Write();

 private:
  NodeId FieldNode(size_t position) const { return NthChild(Root(), position); }
  // The first field of the kind, made at the end when there is none.
  NodeId FirstFieldNode(HeaderNodeKind kind);
  NodeId NewChild(NodeId parent, HeaderNodeKind kind);
  NodeId ParameterNode(NodeId field, std::string_view name) const;
  ConstCharsetText ParamText(HeaderNodeKind kind, std::string_view name) const;
  std::string GetParam(HeaderNodeKind kind, std::string_view name) const;
  std::string GetMacParam(HeaderNodeKind kind, std::string_view name) const;
  std::string GetExtendedParam(HeaderNodeKind kind, const std::string& name) const;

  std::string NodeString(NodeId node) const;
  void SetNodeString(NodeId node, std::string_view macText);
  void AddTextNode(NodeId parent, std::string_view macText);

  // Readers of a date's parts, each given the part's node.
  long NodeNumber(NodeId node) const;
  int MonthNumber(NodeId node) const;  // 0 when it is none
  void NodeTime(NodeId node, int16_t& hours, int16_t& minutes, int16_t& seconds) const;
  int NodeZoneOffset(NodeId node) const;  // minutes east of UTC; 0 for an unknown zone

  void CollectAddresses(NodeId node, HeaderAddressList& addresses) const;
  void AddAddressNode(NodeId field, const AddressParts& address);
};

}  // namespace lark
