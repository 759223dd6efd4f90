#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// What a node of a MailHeader is. Every child of the root is one header field, and its kind says which.
enum class HeaderNodeKind : int16_t {
  TextNode = -1,  // a leaf whose text is a value
  RootNode = 1,

  // Fields with an address list: AddressNode and GroupNode children.
  FromField = 2,
  SenderField = 3,
  ReplyToField = 4,
  ToField = 5,
  CcField = 6,
  BccField = 7,
  DispositionNotificationToField = 8,
  ResentFromField = 12,
  ResentSenderField = 13,
  ResentReplyToField = 14,
  ResentToField = 15,
  ResentCcField = 16,
  ResentBccField = 17,
  ApparentlyToField = 35,
  ReturnReceiptToField = 40,

  // Fields with a list of names: WordNode children.
  NewsgroupsField = 9,
  FollowupToField = 10,
  DistributionField = 11,

  // Fields with one TextNode child that holds the whole value.
  MessageIdField = 18,
  ReferencesField = 19,
  PathField = 20,
  SubjectField = 23,
  ControlField = 24,
  DispositionField = 36,
  XUnsendField = 39,

  // Fields with one DateTimeNode child.
  DateField = 21,
  ExpiresField = 22,
  XDelayDeliveryField = 38,

  // Fields whose value is the node's own text; the content fields have ParameterNode children.
  MimeVersionField = 31,
  ContentTypeField = 32,
  ContentTransferEncodingField = 34,
  ContentDispositionField = 37,

  ExtensionField = 25,  // any other field: its own text is the field's name, its TextNode child the value

  GroupNode = 26,      // its text is the group's name, its children are the members
  AddressNode = 27,    // three TextNode children: display name, local part, domain
  WordNode = 28,       // one name of a list
  DateTimeNode = 30,   // five TextNode children: day, month, year, time of day, zone
  ParameterNode = 33,  // its text is the parameter's name, its TextNode child the value
};

// A node of a tree: its number in the order of creation, from 0.
using NodeId = int32_t;
inline constexpr NodeId kNoNode = -1;

// A tree of typed nodes, each with an optional text and an ordered list of children. It gives no meaning to
// kinds or texts. Nodes are never deleted before the tree. Headers come from strangers, so both the number of
// nodes and the bytes of text are bounded; beyond a bound the operation throws mac_error -1 and changes
// nothing.
class SyntaxTree {
 public:
  static constexpr size_t kMaxNodes = 0x40000;
  static constexpr size_t kMaxTextBytes = 0x100000;

  // The new node is attached nowhere.
  NodeId NewNode(HeaderNodeKind kind);

  void SetRoot(NodeId node) { root_ = node; }
  NodeId Root() const { return root_; }

  // Appends the child, with everything below it, as the parent's last.
  void AddChild(NodeId parent, NodeId child);
  // Takes the child out of the parent's children; the node itself stays in the tree.
  void RemoveChild(NodeId parent, NodeId child);
  size_t ChildCount(NodeId node) const { return At(node).children.size(); }
  // Children are counted from 1; kNoNode when there is no such child.
  NodeId NthChild(NodeId node, size_t n) const;

  HeaderNodeKind NodeKind(NodeId node) const { return At(node).kind; }

  // The node's text as charset runs, empty when it never got one. Valid until the node gets another text.
  std::string_view NodeText(NodeId node) const { return At(node).text; }
  void SetNodeText(NodeId node, std::string_view text);

 private:
  struct SyntaxNode {
    HeaderNodeKind kind;
    std::string text;
    std::vector<NodeId> children;
  };

  const SyntaxNode& At(NodeId node) const;
  SyntaxNode& At(NodeId node);

  std::deque<SyntaxNode> nodes_;  // a deque, so that texts stay in place while nodes are added
  NodeId root_ = kNoNode;
  size_t textBytes_ = 0;
};

}  // namespace lark
