#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "convert/header/node_kinds.h"

namespace lark {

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
